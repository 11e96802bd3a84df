// The time formats of the field-communication processes: dates in UTC or at the fixed offset of the process, texts in UTC, and
// file times.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "values/nrcalendar/calendar.h"

namespace nrcalendar {

// A time that was made from date fields. If the fields were not a valid date, `valid` is false and the time is 0.0.
struct TVALID_TIME {
    TTIME time = 0.0;
    bool valid = false;
    bool operator==(const TVALID_TIME&) const = default;
};

namespace lnk {

using TLNKTIME = ClockTime;

inline constexpr TTIME Null_Time = -1.0;

// `Split` and `Time_Of` use UTC. The other two use the offset of the process without summer time.
TLNKTIME Split(TTIME time);
TLNKTIME Split_Local(TTIME time);
TVALID_TIME Time_Of(const TLNKTIME& fields);
TVALID_TIME Time_Of_Local(const TLNKTIME& fields);

// Convert between times and texts in UTC, with a picture (pictures.h). `Value` throws the errors that parsing.h describes.
std::string Image(TTIME time, std::string_view mask);
TTIME Value(std::string_view text, std::string_view mask);

// Convert a time to local time, and back. Local time is `fixed_hours` east of UTC or, without `fixed_hours`, the local time of
// the process with summer time.
TTIME To_Local(TTIME time, std::optional<std::int32_t> fixed_hours);
TTIME From_Local(TTIME reading, std::optional<std::int32_t> fixed_hours);

// File times are in units of 100 nanoseconds since 1601-01-01 UTC; 0 stands for `Null_Time`. Both throw a range error if the
// result does not fit into 64 bits.
std::int64_t To_File_Time(TTIME time);
TTIME From_File_Time(std::int64_t file_time);

} // namespace lnk

} // namespace nrcalendar
