// Sends recorded values to the kernel again. The intervals between the values are the recorded ones, and all times are shifted
// by a number of whole hours (replay_times.h).
//
// One thread executes all replays, one after the other. The first start command creates it. Faults in the files are reported on
// the console and never end the thread.
#pragma once

#include <string>
#include <string_view>

#include "values/nrcalendar/clock.h"

namespace datarec {

// Returns an empty text on success, otherwise an error message.
//
// `begin` is a time in the recorded data. If it is 0.0, the replay begins immediately, with the first data that have the
// current minute and second within their hour. With `now_flag`, the replay first sends the last value that each object had at
// the current minute and second. With `loop_flag`, it starts again when it reaches the end.
std::string Start_Replay(std::string_view directory, nrcalendar::TTIME begin, bool now_flag, bool loop_flag);
// The replay stops when it next waits for the time of a value. Returns an empty text on success, otherwise an error message.
std::string Stop_Replay();

} // namespace datarec
