#include "recording/replay_times.h"

#include <cstdint>
#include <variant>

#include "base/checked.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/days.h"

namespace datarec {

using global::TUNIVALKIND;
using nrcalendar::Less;

namespace {

TINTERVAL position_in_hour(TTIME time) { return time - hour_start(time); }

TTIME shifted(TTIME time, TINTERVAL offset) {
    return nrcalendar::Equal(time, 0.0) ? time : nrcalendar::Add_Rounded(time, offset);
}

void shift_header(global::ValueHeader& header, TINTERVAL offset) {
    header.time = shifted(header.time, offset);
    header.proc_alarm_time = shifted(header.proc_alarm_time, offset);
}

void shift_elements(global::TARR& array, TINTERVAL offset) {
    for (global::TUNIVALELEM& element : array.own_elements()) {
        shift_header(element, offset);
        if (element.kind() != TUNIVALKIND::TMA) continue;
        element = {TUNIVALKIND::TMA, shifted(std::get<double>(element.payload()), offset), element};
    }
}

} // namespace

TTIME hour_start(TTIME time) {
    return nrcalendar::Align_To_Period(time, 3600, 0, nrcalendar::Alignment::AtOrBefore, nrcalendar::Local_Offset());
}

// `Less` compares the positions in the hour by whole milliseconds. The exact numbers differ in their last bits, and that could
// shift the result by a whole hour.
TTIME Hour_Position_Time(TTIME earliest, TTIME model) {
    const TINTERVAL position = position_in_hour(model);
    return hour_start(earliest) + position + (Less(position, position_in_hour(earliest)) ? hour : 0);
}

TINTERVAL Replay_Offset(TTIME now, TTIME begin, bool now_flag) {
    const TINTERVAL between_hours = hour_start(now) - hour_start(begin);
    if (now_flag) return between_hours - (Less(position_in_hour(now), position_in_hour(begin)) ? hour : 0);
    return between_hours + (Less(position_in_hour(begin), position_in_hour(now)) ? hour : 0);
}

std::chrono::milliseconds Wait_Time(TTIME data_time, TINTERVAL offset, TTIME now) {
    const double wait = (nrcalendar::Add_Rounded(data_time, offset) - now) * 1000;
    return std::chrono::milliseconds(wait <= 0 ? 0 : checked::rounded<std::int32_t>(wait));
}

void Shift_Value_Times(global::TUNIVAL& value, TINTERVAL offset) {
    shift_header(value, offset);
    if (value.kind() == TUNIVALKIND::TMA) value.real() = shifted(value.real(), offset);
    if (value.kind() == TUNIVALKIND::ARR) shift_elements(value.array(), offset);
    if (value.kind() == TUNIVALKIND::REC) shift_elements(value.record().elements, offset);
}

} // namespace datarec
