// Sends recorded values to the kernel again, with their recorded spacing and shifted by whole hours (replay_times.h).
//
// One thread, which the first start makes, does one replay after the other. What it finds in the files goes to the console:
// nothing in them ends it.
#pragma once

#include <string>
#include <string_view>

#include "values/nrcalendar/clock.h"

namespace datarec {

// The answers are empty on success.
//
// `begin` is a data time; with 0.0 the replay begins at once, at the first data that have the present minute. With `now_flag`
// it first sends the last value of each object up to the present minute. With `loop_flag` it begins again at the end.
std::string Start_Replay(std::string_view directory, nrcalendar::TTIME begin, bool now_flag, bool loop_flag);
// Takes effect when the replay waits the next time.
std::string Stop_Replay();

} // namespace datarec
