#include "values/nrcalendar/field_times.h"

#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

namespace nrcalendar::lnk {

namespace {

constexpr std::int64_t file_time_of_epoch = 117'075'456'000'000'000;

double fixed_offset(std::int32_t hours) {
    constexpr std::int32_t most = 2'562'047; // more hours in nanoseconds do not fit into 64 bits
    if (hours < -most || hours > most) checked::fail("offset outside its range");
    return hours * 3600.0;
}

} // namespace

TLNKTIME Split(TTIME time) { return clock_time(Split_UTC(time)); }

TLNKTIME Split_Local(TTIME time) { return Split(time + Local_Offset()); }

TVALID_TIME Time_Of(const TLNKTIME& fields) {
    try {
        return {time_of_utc_clock(fields), true};
    } catch (const errors::Failure&) {
        return {};
    }
}

TVALID_TIME Time_Of_Local(const TLNKTIME& fields) {
    TVALID_TIME result = Time_Of(fields);
    if (result.valid) result.time -= Local_Offset();
    return result;
}

std::string Image(TTIME time, std::string_view mask) { return clock_image(Split(time), mask); }

TTIME Value(std::string_view text, std::string_view mask) {
    return time_of_utc_clock(Scan_Fields(text, mask, Local_Offset()).reading);
}

TTIME To_Local(TTIME time, std::optional<std::int32_t> fixed_hours) {
    return fixed_hours ? time + fixed_offset(*fixed_hours) : nrcalendar::To_Local(time, Local_Offset());
}

TTIME From_Local(TTIME reading, std::optional<std::int32_t> fixed_hours) {
    return fixed_hours ? reading - fixed_offset(*fixed_hours) : nrcalendar::From_Local(reading, Local_Offset());
}

std::int64_t To_File_Time(TTIME time) {
    if (Equal(time, Null_Time)) return 0;
    return checked::add(checked::rounded<std::int64_t>(static_cast<long double>(time) * 1e7L), file_time_of_epoch);
}

TTIME From_File_Time(std::int64_t file_time) {
    return static_cast<double>(checked::subtract(file_time, file_time_of_epoch)) / 1e7;
}

} // namespace nrcalendar::lnk
