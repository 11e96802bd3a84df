// The time calculations of a replay. A value that was sent at the data time t is sent again at t + offset. The offset is a
// number of whole hours.
#pragma once

#include <chrono>

#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

using nrcalendar::TINTERVAL;
using nrcalendar::TTIME;

inline constexpr TINTERVAL hour = 3600;

// The start of the local hour that contains the time.
TTIME hour_start(TTIME time);

// The first time, not before `earliest`, that has the same minute, second and millisecond as `model`.
TTIME Hour_Position_Time(TTIME earliest, TTIME model);

// The offset that moves the data time `begin` into the hour that starts now. With `now_flag`, it moves `begin` into the hour
// that ends now.
TINTERVAL Replay_Offset(TTIME now, TTIME begin, bool now_flag);

// How long to wait until a value must be sent; 0 if its time has already come. Throws a range error if the wait does not fit
// into 32 bits.
std::chrono::milliseconds Wait_Time(TTIME data_time, TINTERVAL offset, TTIME now);

// Shifts the two times in the header of the value, its payload if that is an absolute time, and the same times in its elements.
// A time of 0.0 means "no time" and is not shifted.
void Shift_Value_Times(global::TUNIVAL& value, TINTERVAL offset);

} // namespace datarec
