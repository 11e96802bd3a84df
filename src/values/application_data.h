// The application's settings, which the kernel sends as a small XML document when the process connects.
//
// There is one record for the process. It has no lock: only the connect handler reads documents and takes copies.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace appdata {

struct TAPPDATA {
    bool StrongInequality = false;
    // The day window.
    std::int32_t start_hour = 0;
    std::int32_t start_minute = 0;
    std::int32_t end_hour = 24;
    std::int32_t end_minute = 0;
    bool dynamGraph = true;
    // With `useServerTimeZone`, local time follows the two offsets (`nrcalendar::Set_Local_Offsets`).
    bool useServerTimeZone = false;
    std::int32_t timeZoneOffset = 0;
    std::int32_t summerTimeOffset = 0;
    std::int32_t MandatoryColor = 0xFFFFFF;
    std::int32_t ConditionalColor = 0xFFFFFF;
    std::string Address; // of the support
    bool operator==(const TAPPDATA&) const = default;
};

// Takes over what the document has; everything else keeps its value. The document is UTF-8, or else Windows-1250, whatever it
// declares. The first fault ends the reading and is reported on the console; settings before it stay.
void Read_Application_Data(std::string_view document);

TAPPDATA Get_Application_Data();

} // namespace appdata
