// The console hub: writes all console and log lines of the process.
//
// All parts of the program write lines with `cono::Put_Line` (values/lines.h). The hub adds the time and writes each line to
// the screen, to the log, debug or performance file, and to the buffer for remote consoles. Any thread can use it at any time.
// Lines are never mixed with each other, and all targets receive them in the same order.
//
// Before the outputs are set up, the hub stores the last 101 lines. Later it writes them to the files and the buffer, and the
// warnings and errors among them also to the screen. The functions do not throw: if a line cannot be written, the fault is
// reported (`Screen::warn`), and the line is lost.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "console/hub/files.h"
#include "foundation/containers/linked_list.h"
#include "values/lines.h"
#include "values/nrcalendar/clock.h"

namespace cono {

// Called at the start of the program, before there are other threads. Registers the debug categories of the hub. From then on,
// the lines of the process go to the hub.
void Start_Up();

// --- the outputs

// Switches the screen on or off. The first call also sets up all outputs. In a service, the screen is always off.
void EnableScreen(bool on);
// For a process that ends before it has set up its outputs: does this now, so that the last lines still reach the log and the
// screen. Has no effect if the outputs are already set up.
void enable_missing_outputs();

// Sets up the outputs like `EnableScreen`, with more settings.
struct OutputSettings {
    bool screen = true;
    bool files = true;
    bool create_directories = true;
    std::string_view log_file_name{}; // file names without a directory; an empty one changes nothing
    std::string_view debug_file_name{};
    std::string_view perf_file_name{};
    std::string_view directory{}; // for all three files; if empty, the directories from the settings
};
void Init(const OutputSettings& settings);

void SetBufferSize(std::int32_t bytes);
void SetLogFileName(std::string_view name);
void SetDebugFileName(std::string_view name);
void SetPerfFileName(std::string_view name);
// Adds a text to all header blocks that are written after this call.
void SetCustomHeader(std::string_view text);

// The directory and the name of the file to which lines of this kind are written. Both are empty if this file is switched off,
// unless `regardless` is set.
std::string Directory_For(Line_Kind kind, bool regardless);
std::string File_Name_For(Line_Kind kind, bool regardless);

// Some kinds of processes first store the lines for their files. This writes the stored lines, and all later lines immediately.
void Release_File_Buffer(bool host_name_part_wanted);

// Returns the end of the log of the previous run, which is sent to the kernel. The text is empty if it has already been
// returned once.
std::string Previous_Log_Content();

// --- lines; see also `Put_Line` and `Put` in values/lines.h

void Put_Line_UTF32(std::u32string_view text, Line_Kind kind, const LineOptions& options = {});
void Put(std::u32string_view text, Line_Kind kind, const LineOptions& options = {});
void Put_Debug(std::string_view text, const LineOptions& options = {});
void New_Line(Line_Kind kind, const LineOptions& options = {}); // ends a line that was begun, otherwise writes an empty one
void Intern_Put(std::string_view text, Line_Kind kind, bool New_Line_Before, bool New_Line_After,
                const LineOptions& options) noexcept;

namespace Palette {
inline constexpr std::uint32_t white = 0xFFFFFF;
inline constexpr std::uint32_t yellow = 0x00FFFF;
inline constexpr std::uint32_t magenta = 0xFF00FF;
inline constexpr std::uint32_t red = 0x0000FF;
inline constexpr std::uint32_t cyan = 0xFFFF00;
inline constexpr std::uint32_t green = 0x00FF00;
inline constexpr std::uint32_t blue = 0xFF0000;
inline constexpr std::uint32_t black = 0x000000;
} // namespace Palette
constexpr std::uint32_t Colour_Value(std::uint32_t colour) { return colour & 0xFFFFFF; }

// --- remote consoles

struct Line_Record {
    std::int64_t sequence = 0; // starts at 1
    nrcalendar::TTIME time = 0.0;
    std::string text; // valid UTF-8
    Line_Kind kind{};
    std::uint32_t colour = Colour_Default;
    bool line_end = true;

    bool operator==(const Line_Record&) const = default;
};
using PKGLSTLINES = dlist::DLIST<Line_Record, "CONO.PKGLSTLINES">;

// Informs the unit that sends lines to remote consoles. `line` is called for each line that is added to the buffer, while the
// hub holds its lock.
class Observer {
public:
    virtual void outputs_ready() = 0;
    virtual void line(const Line_Record& record) = 0;

protected:
    ~Observer() = default;
};
void set_observer(Observer* observer); // call it before the outputs are set up; the observer must never be destroyed

// While a thread holds this lock, no lines are added to the buffer or removed. The lock is recursive.
void Lock();
void Unlock();
const PKGLSTLINES& line_buffer(); // the newest lines, oldest first; the caller holds the lock

// --- memory

// The memory check calls this when it finds a damaged block. Writes a fatal-error report and ends the process.
[[noreturn]] void KRNMP_THROWMEMORYEXCEPTION(const char* text);

} // namespace cono
