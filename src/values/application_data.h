// The settings of the application. The kernel sends them as a small XML document when the process connects.
//
// The process has one record of these settings. It has no lock, because only the connect handler reads documents and copies the
// record.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace appdata {

struct TAPPDATA {
    bool StrongInequality = false;
    // The begin and the end of the day window.
    std::int32_t start_hour = 0;
    std::int32_t start_minute = 0;
    std::int32_t end_hour = 24;
    std::int32_t end_minute = 0;
    bool dynamGraph = true;
    // If `useServerTimeZone` is set, local time uses the two offsets below (`nrcalendar::Set_Local_Offsets`).
    bool useServerTimeZone = false;
    std::int32_t timeZoneOffset = 0;
    std::int32_t summerTimeOffset = 0;
    std::int32_t MandatoryColor = 0xFFFFFF;
    std::int32_t ConditionalColor = 0xFFFFFF;
    std::string Address; // of the technical support
    bool operator==(const TAPPDATA&) const = default;
};

// Reads the settings that the document contains; all others keep their values. The text is read as UTF-8, or as Windows-1250 if
// it is not valid UTF-8, whatever encoding the document declares. Reading stops at the first fault, which is reported on the
// console. Settings before the fault remain in effect.
void Read_Application_Data(std::string_view document);

TAPPDATA Get_Application_Data();

} // namespace appdata
