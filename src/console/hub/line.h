// A line inside the hub, and the texts that the hub writes before it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "values/lines.h"
#include "values/nrcalendar/clock.h"

namespace cono {

// A complete line, or a part of one.
struct Line {
    std::string_view text;
    Line_Kind kind;
    bool New_Line_Before;
    bool New_Line_After;
    nrcalendar::TTIME time;
};

inline constexpr std::string_view line_end = "\r\n";

constexpr char letter(Line_Kind kind) { return "IWEDP"[static_cast<std::size_t>(kind)]; }

// "[2026-12-15 10:20:30.125]" in local time.
std::string Time_Stamp_Image(nrcalendar::TTIME time, bool with_milliseconds);

// The debug categories that switch the outputs of the hub. Before the hub starts they are 0, which means "off".
struct Categories {
    std::int32_t file_log;         // kinds I, W and E go to the log file,
    std::int32_t file_debug;       // kind D to the debug file,
    std::int32_t file_debug_merge; // and kinds I, W and E also go to the debug file
    std::int32_t file_perf;        // kind P goes to the performance file
    std::int32_t screen_timeinfo;  // screen lines begin with the time,
    std::int32_t screen_lead;      // and with "%NRQLN-I-"
    std::int32_t screen_console;   // switching the screen on always opens a console
    std::int32_t buffer;           // lines are kept for remote consoles
    std::int32_t utf_exceptions;   // invalid text throws an exception with the full report,
    std::int32_t utf_errors;       // or is reported in an error line
};
extern Categories categories;

} // namespace cono
