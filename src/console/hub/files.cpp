#include "console/hub/files.h"

#include <algorithm>
#include <exception>
#include <initializer_list>
#include <system_error>
#include <utility>

#include "base/checked.h"
#include "foundation/text/numbers/image.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/identity/client_names.h"
#include "process/os/files_and_process.h"
#include "process/os/paths.h"
#include "process/settings/expand_environment.h"
#include "process/settings/settings.h"

namespace cono {

namespace {

using platform::ByteFile;
using prockind::TPROCESSKIND;

std::size_t place_of(Line_Kind kind) { return kind == Line_Kind::P ? 2 : kind == Line_Kind::D ? 1 : 0; }

bool is_one_of(TPROCESSKIND kind, std::initializer_list<int> numbers) {
    return std::ranges::find(numbers, static_cast<int>(kind)) != numbers.end();
}

std::string directory_from(std::string_view setting) {
    const std::string value = registrykey::Read_String(registrykey::Base_Key().append(setting), "");
    return filenameutils::With_Trailing_Backslash(argset::Expand_Environment(value));
}

} // namespace

bool hold_their_lines(TPROCESSKIND kind) { return is_one_of(kind, {2, 3, 5}); }

std::string Process_File_Stem(TPROCESSKIND kind, prockind::TPROCESSROLE role, std::string_view name, std::int32_t number) {
    std::string stem = prockind::Kind_Code(kind);
    if (prockind::Own_Role != prockind::TPROCESSROLE::PROCESNORMAL) stem += "_" + prockind::Role_Code(role);
    if (is_one_of(prockind::Own_Kind, {4, 28, 29, 36, 37})) {
        // Each computer has only one such process, so the file name does not contain its name.
    } else if (!name.empty()) {
        stem += "-" + filenameutils::As_File_Name(name);
    } else if (!hold_their_lines(prockind::Own_Kind)) {
        stem += "-SELF";
    } else if (Host_Name_Part_Wanted) {
        const krvu::sbutf8::BOUNDED_64 host(os_services::Get_Local_Host_Name(true), krvu::sbutf8::Truncation::Right);
        stem.append("-").append(uniqclientname::Make(host));
    }
    if (number > 0) stem += "-" + number::decimal(number);
    return stem;
}

Files::Texts Files::find_directories(bool create) {
    Texts directories{directory_from("Log_Dir"), directory_from("Debug_Dir"), directory_from("Perf_Dir")};
    for (std::string& directory : directories) {
        if (directory.empty()) {
            directory = filenameutils::Directory_Of(os_services::Get_Self_File_Name());
        } else if (create) {
            filenameutils::Create_Path(directory);
        }
    }
    return directories;
}

std::string own_file_stem() {
    return Process_File_Stem(prockind::Own_Kind, prockind::Own_Role, arguments::Workstation_Name.get(),
                             arguments::Workstation_Number);
}

Files::Texts Files::usual_names() {
    const std::string stem = own_file_stem();
    return {stem + ".log", stem + ".debug", stem + ".perf.debug"};
}

void Files::set_directories(const Texts& directories) {
    for (std::size_t i = 0; i < files_.size(); ++i) files_[i].directory = directories[i];
}

void Files::set_name(Line_Kind kind, std::string_view name) { file_of(kind).name = name; }

void Files::add_names(const Texts& names) {
    for (std::size_t i = 0; i < files_.size(); ++i) {
        if (files_[i].name.empty()) files_[i].name = names[i];
    }
}

bool Files::is_on(Line_Kind kind) {
    return debuginfo::Is_On(std::array{categories.file_log, categories.file_debug, categories.file_perf}[place_of(kind)]);
}

const Files::File& Files::file_of(Line_Kind kind) const { return files_[place_of(kind)]; }
Files::File& Files::file_of(Line_Kind kind) { return files_[place_of(kind)]; }

std::string Files::directory_for(Line_Kind kind, bool regardless) const {
    return regardless || is_on(kind) ? file_of(kind).directory : std::string();
}

std::string Files::name_for(Line_Kind kind, bool regardless) const {
    return directory_for(kind, regardless).empty() ? std::string() : file_of(kind).name;
}

// --- lines

void Files::put(const Line& line) {
    if (holding_) {
        Held_File_Lines_.push_back({std::string(line.text), line});
        return;
    }
    File& file = file_of(line.kind);
    if (!is_on(line.kind) || file.directory.empty()) return;
    const std::string lines = ended_lines(line);
    if (lines.empty()) return;
    if (&file == files_.data() && !std::exchange(Log_Written_, true))
        put_previous_log_away(LogPaths(file.directory, file.name), screen_);
    write(file, lines);
}

// Returns the text of all lines that `line` completes. The remaining text is stored until its line ends.
std::string Files::ended_lines(const Line& line) {
    std::string& pending = Pending_Text_[static_cast<std::size_t>(line.kind)];
    std::string lines;
    const auto end_line = [&] {
        lines.append(Time_Stamp_Image(line.time, true)).append({letter(line.kind), ' '}).append(pending).append(line_end);
        pending.clear();
    };
    if (line.New_Line_Before && pending.empty()) lines += line_end;
    if (line.New_Line_Before && !pending.empty()) end_line();
    pending += line.text;
    if (line.New_Line_After) end_line();
    return lines;
}

void Files::write(File& file, std::string_view lines) {
    ByteFile opened = open(file);
    if (!opened.is_open()) return;
    try {
        if (file.begins) opened.write(header_.block());
        opened.write(lines);
        opened.flush();
        file.begins = false;
    } catch (const std::exception&) {
        screen_.warn_of_exception("CONO::WARNING:FILE.PUT: ");
    }
    try {
        opened.close();
    } catch (const std::exception&) {
        screen_.warn_of_exception("CONO::WARNING:FILE.CLOSE: ");
    }
    try {
        check_size(file);
    } catch (const std::exception&) {
        screen_.warn("CONO::WARNING:FILE.ROLL: " + assertutils::information(assertutils::occurrence()));
    }
}

// Returns a closed file if it cannot be opened.
ByteFile Files::open(File& file) {
    const std::string path = filenameutils::To_Slashes(file.directory + file.name); // the form of the path in warnings
    try {
        return ByteFile(path, ByteFile::Mode::APPEND);
    } catch (const platform::NAME_ERROR&) {
        return create(file, path);
    } catch (const std::exception&) {
        screen_.warn_of_exception("CONO::WARNING:FILE.STAGE1: " + path + " ");
        return {};
    }
}

ByteFile Files::create(File& file, const std::string& path) {
    try {
        if (std::error_code error; create_directories && !filenameutils::Create_Path(file.directory, error)) {
            throw platform::DEVICE_ERROR("cannot create the directory " + filenameutils::To_Slashes(file.directory) + ": " +
                                         error.message());
        }
        ByteFile created(path, ByteFile::Mode::APPEND_OR_CREATE);
        file.begins = true;
        return created;
    } catch (const std::exception&) {
        screen_.warn_of_exception("CONO::WARNING:FILE.CREATE: " + path + " ");
        return {};
    }
}

void Files::check_size(File& file) {
    const auto now = std::chrono::steady_clock::now();
    if (file.last_size_check && now - *file.last_size_check < size_check_period.load()) return;
    const std::uint32_t setting = registrykey::Read_DWORD(registrykey::Base_Key() + "Max_Log_Size", 10);
    const std::int32_t limit = std::min(checked::to<std::int32_t>(setting), 1000);
    if (limit == 0) return; // no limit; the setting is read again after the next line
    const auto too_large = [limit](const std::string& path) {
        return os_services::Get_File_Time_Stamp(path).Size / 1'000'000 >= limit;
    };
    const LogPaths paths(file.directory, file.name);
    if (too_large(paths.current)) {
        for (const std::string& old : {paths.overflow, paths.history, paths.previous}) os_services::Delete_File(old);
        if (os_services::Rename_File(paths.current, paths.overflow)) file.begins = true;
    }
    if (too_large(paths.history)) {
        os_services::Delete_File(paths.overflow);
        os_services::Rename_File(paths.history, paths.overflow);
    }
    file.last_size_check = now;
}

void Files::release() {
    if (!std::exchange(holding_, false)) return;
    for (HeldLine& held : std::exchange(Held_File_Lines_, {})) {
        held.line.text = held.text;
        put(held.line);
    }
}

std::string Files::take_previous_log() {
    return cono::take_previous_log(LogPaths(files_[0].directory, files_[0].name), Log_Written_, screen_);
}

} // namespace cono
