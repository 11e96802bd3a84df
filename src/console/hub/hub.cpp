#include "console/hub/hub.h"

#include <exception>
#include <functional>
#include <optional>
#include <utility>

#include "console/faults/fatal_report.h"
#include "console/hub/header_block.h"
#include "console/hub/invalid_text.h"
#include "console/hub/screen.h"
#include "console/hub/screen_device.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf16.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/task_name.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/identity/process_kind.h"
#include "process/locks/locks.h"
#include "process/os/paths.h"

namespace cono {

namespace {

using E_MEMORY_ACCESS_ERROR = errors::Named<"CONO.KRNMP_THROWMEMORYEXCEPTION.E_MEMORY_ACCESS_ERROR">;

struct EarlyLine {
    std::string text;
    Line line; // without its text
    LineOptions options;
};
using PKGFILEPREBUFFER = dlist::DLIST<EarlyLine, "CONO.PKGFILEPREBUFFER">;

// `lock` protects all members.
struct Hub {
    synchro::TCRITICALSECTION lock{synchro::LockPlace::console_hub};
    bool Outputs_Initialised = false;
    bool File_Output_Enabled = true;

    PKGFILEPREBUFFER early_lines;
    PKGLSTLINES lines;
    std::int64_t buffered_bytes = 0;
    std::int32_t Buffer_Limit = 100'000;
    std::int64_t Next_Sequence = 1;
    Observer* observer = nullptr;

    Header header;
    Screen screen{header};
    Files files{screen, header};
};
Hub* hub = nullptr;

void Fatal_Internal_Exception(std::string_view operation) noexcept {
    try {
        const assertutils::Occurrence raised = assertutils::occurrence();
        const synchro::Guard guard(hub->lock);
        hub->screen.warn("CONO::FATAL INTERNAL EXCEPTION OCCURED. Message = " + std::string(operation));
        hub->screen.warn("          Exception name = " + raised.name);
        hub->screen.warn("       Exception message = " + raised.message);
        hub->screen.warn("   Exception Information = " + assertutils::information(raised));
        hub->screen.warn("                TaskName = " + std::string(std::string_view(taskname::Get())));
    } catch (...) {
        // There is no other way to report this.
    }
}

void guarded(std::string_view operation, const auto& action) noexcept {
    try {
        action();
    } catch (...) {
        Fatal_Internal_Exception(operation);
    }
}

// --- writing a line to its targets

// The text for remote consoles. Returns nothing if lines are not kept for them.
std::optional<std::string> buffered_text(std::string_view text) {
    if (!debuginfo::Is_On(categories.buffer)) return {};
    return krvu::sfutf8::From_UTF8_Or_Default(text.substr(0, text.find('\0')));
}

void buffer_line(const Line& line, std::string text, std::uint32_t colour) {
    hub->buffered_bytes += static_cast<std::int64_t>(text.size());
    hub->lines.Append({hub->Next_Sequence++, line.time, std::move(text), line.kind, colour, line.New_Line_After});
    if (hub->observer) hub->observer->line(hub->lines.Last_Element());
    while (!hub->lines.Is_Empty() && hub->buffered_bytes > hub->Buffer_Limit) {
        hub->buffered_bytes -= static_cast<std::int64_t>(hub->lines.Remove_First().text.size());
    }
}

void Put_Targets(Line line, std::optional<std::string> buffered, const LineOptions& options) {
    if (buffered) buffer_line(line, std::move(*buffered), options.colour);
    if (!options.To_File || !hub->File_Output_Enabled) return;
    hub->files.put(line);
    if (line.kind <= Line_Kind::E && debuginfo::Is_On(categories.file_debug_merge)) {
        line.kind = Line_Kind::D;
        hub->files.put(line);
    }
}

void keep_early_line(const Line& line, const LineOptions& options) {
    if (hub->early_lines.Length() > 100) hub->early_lines.Remove_First();
    hub->early_lines.Append({std::string(line.text), line, options});
}

void replay_early_lines() {
    while (!hub->early_lines.Is_Empty()) {
        EarlyLine early = hub->early_lines.Remove_First();
        early.line.text = early.text;
        const bool is_trouble = early.line.kind == Line_Kind::W || early.line.kind == Line_Kind::E;
        if (is_trouble && early.options.To_Screen) hub->screen.put(early.line);
        Put_Targets(early.line, buffered_text(early.text), early.options);
    }
}

// --- the set-up of the outputs

// The data that `prepare_outputs` collects before the lock of the hub is taken. This is necessary because an unknown variable
// in a path is reported in a line, and because switching a debug category takes another lock.
struct Findings {
    std::string process_lines;
    std::string sender;
    Files::Texts directories;
    Files::Texts names;
};

Findings prepare_outputs(bool files, bool create_directories) {
    debuginfo::Set(categories.screen_lead, true, false);
    debuginfo::Set(categories.buffer, true, false);
    krvu::sfutf8::set_error_hook(&Report_Invalid_UTF8);
    krvu::sfutf16::set_error_hook(&Report_Invalid_UTF16);
    Findings found;
    found.process_lines = process_lines(nrcalendar::Clock());
    found.sender = "NR" + prockind::Kind_Code(prockind::Own_Kind);
    if (files) {
        found.directories = Files::find_directories(create_directories);
        found.names = Files::usual_names();
    }
    return found;
}

void Set_Screen(bool on) {
    if (arguments::Service_Mode != 0) {
        hub->screen.enabled = false;
        return;
    }
    if (debuginfo::Is_On(categories.screen_console) || (on && !hub->screen.enabled)) cono_platform::Open_Console();
    hub->screen.enabled = on;
}

bool outputs_initialised() {
    const synchro::Guard guard(hub->lock);
    return hub->Outputs_Initialised;
}

// `adjust` is called before the first line is written, and can change the settings of the hub.
void Init_Outputs(const OutputSettings& settings, const std::function<void()>& adjust) {
    std::optional<Findings> found;
    if (!outputs_initialised()) found = prepare_outputs(settings.files, settings.create_directories);
    Observer* ready = nullptr;
    {
        const synchro::Guard guard(hub->lock);
        if (found && !hub->Outputs_Initialised) {
            hub->header.process = std::move(found->process_lines);
            hub->screen.sender = std::move(found->sender);
            hub->files.set_directories(found->directories);
            hub->files.add_names(found->names);
            ready = hub->observer;
        }
        Set_Screen(settings.screen);
        if (adjust) adjust();
        hub->Outputs_Initialised = true;
        replay_early_lines();
    }
    if (ready) ready->outputs_ready();
}

void set_file_name(std::string_view operation, Line_Kind kind, std::string_view name) {
    guarded(operation, [&] {
        const synchro::Guard guard(hub->lock);
        hub->files.set_name(kind, name);
    });
}

} // namespace

void Start_Up() {
    categories = {
        .file_log = debuginfo::Register("CONO.FILE.LOG"),
        .file_debug = debuginfo::Register("CONO.FILE.DEBUG"),
        .file_debug_merge = debuginfo::Register("CONO.FILE.DEBUG.MERGE"),
        .file_perf = debuginfo::Register("CONO.FILE.PERF"),
        .screen_timeinfo = debuginfo::Register("CONO.SCREEN.TIMEINFO"),
        .screen_lead = debuginfo::Register("CONO.SCREEN.LEAD"),
        .screen_console = debuginfo::Register("CONO.SCREEN.CONSOLE"),
        .buffer = debuginfo::Register("CONO.BUFFER"),
        .utf_exceptions = debuginfo::Register("RTM.UTFEXCEPTIONS"),
        .utf_errors = debuginfo::Register("DBG.UTF_ERRORS"),
    };
    delete std::exchange(hub, new Hub);
    debuginfo::Set(categories.utf_exceptions, false, true);
    debuginfo::Set(categories.utf_errors, true, false);
    set_line_writer(&Intern_Put);
}

void EnableScreen(bool on) {
    guarded("EnableScreen", [&] { Init_Outputs({.screen = on}, {}); });
}

void enable_missing_outputs() {
    if (hub && !outputs_initialised()) EnableScreen(true);
}

void Init(const OutputSettings& settings) {
    guarded("Init", [&] {
        Init_Outputs(settings, [&] {
            hub->File_Output_Enabled = settings.files;
            hub->files.create_directories = settings.create_directories;
            const auto rename = [](Line_Kind kind, std::string_view name) {
                if (!name.empty()) hub->files.set_name(kind, name);
            };
            rename(Line_Kind::I, settings.log_file_name);
            rename(Line_Kind::D, settings.debug_file_name);
            rename(Line_Kind::P, settings.perf_file_name);
            if (hold_their_lines(prockind::Own_Kind)) hub->files.hold();
            const std::string directory = filenameutils::With_Trailing_Backslash(settings.directory);
            if (!directory.empty()) hub->files.set_directories({directory, directory, directory});
        });
    });
}

void SetBufferSize(std::int32_t bytes) {
    guarded("SetBufferSize", [&] {
        const synchro::Guard guard(hub->lock);
        hub->Buffer_Limit = bytes;
    });
}

void SetLogFileName(std::string_view name) { set_file_name("SetLogFileName", Line_Kind::I, name); }
void SetDebugFileName(std::string_view name) { set_file_name("SetDebugFileName", Line_Kind::D, name); }
void SetPerfFileName(std::string_view name) { set_file_name("SetPerfFileName", Line_Kind::P, name); }

void SetCustomHeader(std::string_view text) {
    guarded("SetCustomHeader", [&] {
        std::string lines = custom_lines(text);
        const synchro::Guard guard(hub->lock);
        hub->header.custom = std::move(lines);
    });
}

std::string Directory_For(Line_Kind kind, bool regardless) {
    const synchro::Guard guard(hub->lock);
    return hub->files.directory_for(kind, regardless);
}

std::string File_Name_For(Line_Kind kind, bool regardless) {
    const synchro::Guard guard(hub->lock);
    return hub->files.name_for(kind, regardless);
}

void Release_File_Buffer(bool host_name_part_wanted) {
    guarded("Release_File_Buffer", [&] {
        Host_Name_Part_Wanted = host_name_part_wanted;
        const Files::Texts names = Files::usual_names();
        const synchro::Guard guard(hub->lock);
        if (!hub->files.holding()) return;
        hub->files.add_names(names);
        hub->files.release();
    });
}

std::string Previous_Log_Content() {
    std::string text;
    guarded("Previous_Log_Content", [&] {
        {
            const synchro::Guard guard(hub->lock);
            text = hub->files.take_previous_log();
        }
        // A log can contain invalid text. This was already reported when it was written.
        if (!krvu::sfutf8::Is_Valid(text)) text = krvu::sfutf8::From_Encoded(text, charencoding::ENCODING::WINDOWS_1250);
    });
    return text;
}

void Intern_Put(std::string_view text, Line_Kind kind, bool New_Line_Before, bool New_Line_After,
                const LineOptions& options) noexcept {
    guarded("Intern_Put", [&] {
        const Line line{text, kind, New_Line_Before, New_Line_After, nrcalendar::Clock()};
        // This must happen before the lock is taken: invalid text is reported in a separate line, which is written first.
        std::optional<std::string> buffered = buffered_text(text);
        const synchro::Guard guard(hub->lock);
        if (hub->Outputs_Initialised) {
            Put_Targets(line, std::move(buffered), options);
        } else {
            keep_early_line(line, options);
        }
        if (options.To_Screen) hub->screen.put(line);
    });
}

void Put_Line_UTF32(std::u32string_view text, Line_Kind kind, const LineOptions& options) {
    guarded("Put_Line_UTF32", [&] { Put_Line(krvu::sfutf8::From_UTF32(text), kind, options); });
}

void Put(std::u32string_view text, Line_Kind kind, const LineOptions& options) {
    guarded("Put", [&] { Put(krvu::sfutf8::From_UTF32(text), kind, options); });
}

void Put_Debug(std::string_view text, const LineOptions& options) { Put(text, Line_Kind::D, options); }

void New_Line(Line_Kind kind, const LineOptions& options) { Intern_Put({}, kind, true, false, options); }

void set_observer(Observer* observer) {
    const synchro::Guard guard(hub->lock);
    hub->observer = observer;
}

void Lock() { synchro::Enter(hub->lock); }
void Unlock() { synchro::Leave(hub->lock); }
const PKGLSTLINES& line_buffer() { return hub->lines; }

void KRNMP_THROWMEMORYEXCEPTION(const char* text) {
    Put_Line(krvu::sfutf8::From_Encoded(text, charencoding::Default_Encoding()), Line_Kind::E);
    try {
        throw E_MEMORY_ACCESS_ERROR("damaged memory");
    } catch (const std::exception&) {
        errortolog::ERROR_TO_LOG(errortolog::ERROR_KIND::THREAD_CRASH, std::current_exception(), {});
    }
}

} // namespace cono
