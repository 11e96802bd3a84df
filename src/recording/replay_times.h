// The arithmetic of a replay. A value that was sent at data time t is sent again at t + offset, a whole number of hours later.
#pragma once

#include <chrono>

#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

using nrcalendar::TINTERVAL;
using nrcalendar::TTIME;

inline constexpr TINTERVAL hour = 3600;

// Of the local hour that the time lies in.
TTIME hour_start(TTIME time);

// The first moment from `earliest` on that has the minute, second and millisecond of `model`.
TTIME Hour_Position_Time(TTIME earliest, TTIME model);

// Brings the data time `begin` into the hour from now on; with `now_flag` into the hour up to now.
TINTERVAL Replay_Offset(TTIME now, TTIME begin, bool now_flag);

// 0 for what is due. A range error beyond 32 bits.
std::chrono::milliseconds Wait_Time(TTIME data_time, TINTERVAL offset, TTIME now);

// Its two times and an absolute time that it holds, and those of its elements. A time of 0.0 is none, and stays.
void Shift_Value_Times(global::TUNIVAL& value, TINTERVAL offset);

} // namespace datarec
