// The time forms of the field-communication processes: dates in UTC or at the process's fixed offset, texts in UTC, file times.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// A time that may have come from fields that are no date; it is 0.0 then.
struct TVALID_TIME {
    TTIME time = 0.0;
    bool valid = false;
    bool operator==(const TVALID_TIME&) const = default;
};

namespace lnk {

using TLNKTIME = ClockTime;

inline constexpr TTIME Null_Time = -1.0;

// In UTC, and at the process's offset without summer time.
TLNKTIME Split(TTIME time);
TLNKTIME Split_Local(TTIME time);
TVALID_TIME Time_Of(const TLNKTIME& fields);
TVALID_TIME Time_Of_Local(const TLNKTIME& fields);

// By a picture, in UTC. `Value` fails as the parsing of times does.
std::string Image(TTIME time, std::string_view mask);
TTIME Value(std::string_view text, std::string_view mask);

// A time as the wall clock's reading, and back: so many hours east of UTC, or in the process's own zone with its summer time.
TTIME To_Local(TTIME time, std::optional<std::int32_t> fixed_hours);
TTIME From_Local(TTIME reading, std::optional<std::int32_t> fixed_hours);

// Units of 100 nanoseconds since 1601-01-01 UTC; 0 stands for `Null_Time`. A range error beyond 64 bits.
std::int64_t To_File_Time(TTIME time);
TTIME From_File_Time(std::int64_t file_time);

} // namespace lnk

} // namespace nrcalendar
