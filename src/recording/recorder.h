// Records the messages that the process sends to the kernel into hourly files, from a begin to an end time.
//
// There is at most one recording at a time. Nothing watches the clock for it: the next message, start or stop finds that an
// hour or the recording has ended. A file that fails ends the recording, with an error line; messages are sent all the same.
#pragma once

#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "messages/core/message.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

using nrcalendar::TTIME;

// Exactly these, not their descendants.
void Set_Recorded_Classes(std::vector<std::type_index> classes);

// The answers are empty on success. A begin of 0.0 is now.
std::string Start_Recording(std::string_view directory, TTIME begin, TTIME end);
std::string Stop_Recording();

// The send hook while a recording runs. It is called under the lock of the connection slot.
void Record_Sent_Message(const m::CMESSAGE& message) noexcept;

// What is wrong with the begin of a recording, or nothing. It may lie two seconds in the past.
std::string begin_in_the_past(TTIME begin, TTIME now);
std::string begin_after_end(TTIME begin, TTIME end);

} // namespace datarec
