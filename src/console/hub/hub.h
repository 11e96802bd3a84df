// The console hub: every line that the process writes leaves through it.
//
// Lines come from everywhere through `cono::Put_Line` (see values/lines.h). The hub stamps each with the time and hands it
// to the screen, to the log, debug or performance file, and to the buffer that remote consoles watch. Any thread may use it at
// any time. Each line stays whole, and all targets get the lines in one order.
//
// Until the outputs are set up, the last 101 lines wait; they then go to the files and the buffer, and the warnings and errors
// among them to the screen. No operation here raises: what fails inside is reported on the screen, and the line is lost.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "console/hub/files.h"
#include "foundation/containers/linked_list.h"
#include "values/lines.h"
#include "values/nrcalendar/clock.h"

namespace cono {

// Start of the unit, before other threads run: registers its categories and takes over the lines of the process.
void Start_Up();

// --- the outputs

// The first call sets up all outputs. In a service the screen stays off.
void EnableScreen(bool on);
// For a process that ends before it came to that: its last lines still reach the log and the screen. Does nothing later on.
void enable_missing_outputs();

// The same with what else a process may want.
struct OutputSettings {
    bool screen = true;
    bool files = true;
    bool create_directories = true;
    std::string_view log_file_name{}; // names without a directory; empty ones stay
    std::string_view debug_file_name{};
    std::string_view perf_file_name{};
    std::string_view directory{}; // for all three; empty: that of the settings
};
void Init(const OutputSettings& settings);

void SetBufferSize(std::int32_t bytes);
void SetLogFileName(std::string_view name);
void SetDebugFileName(std::string_view name);
void SetPerfFileName(std::string_view name);
// Shown in the header blocks that are still to come.
void SetCustomHeader(std::string_view text);

// Of the file that a kind of lines goes to; empty while nothing is written there, unless `regardless`.
std::string Directory_For(Line_Kind kind, bool regardless);
std::string File_Name_For(Line_Kind kind, bool regardless);

// Ends the waiting of file lines, for the kinds of processes that start with it.
void Release_File_Buffer(bool host_name_part_wanted);

// The end of the previous run's log for the kernel; empty when it has been given out.
std::string Previous_Log_Content();

// --- lines; whole ones and pieces also go through `Put_Line` and `Put` of values/lines.h

void Put_Line_UTF32(std::u32string_view text, Line_Kind kind, const LineOptions& options = {});
void Put(std::u32string_view text, Line_Kind kind, const LineOptions& options = {});
void Put_Debug(std::string_view text, const LineOptions& options = {});
void New_Line(Line_Kind kind, const LineOptions& options = {}); // ends the line begun, else leaves one empty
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
    std::int64_t sequence = 0; // from 1
    nrcalendar::TTIME time = 0.0;
    std::string text; // valid UTF-8
    Line_Kind kind{};
    std::uint32_t colour = Colour_Default;
    bool line_end = true;

    bool operator==(const Line_Record&) const = default;
};
using PKGLSTLINES = dlist::DLIST<Line_Record, "CONO.PKGLSTLINES">;

// Who serves them. `line` runs under the hub's lock, for each line that enters the buffer.
class Observer {
public:
    virtual void outputs_ready() = 0;
    virtual void line(const Line_Record& record) = 0;

protected:
    ~Observer() = default;
};
void set_observer(Observer* observer); // before the outputs are set up; it stays for ever

// While a thread holds the lock, no line is added or dropped. It may enter again.
void Lock();
void Unlock();
const PKGLSTLINES& line_buffer(); // the newest lines, oldest first; only under the lock

// --- memory

// What the memory check calls for a damaged block: the end of the process, with its report.
[[noreturn]] void KRNMP_THROWMEMORYEXCEPTION(const char* text);

} // namespace cono
