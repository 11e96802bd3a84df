// Records the messages that the process sends to the kernel. The recording has a begin and an end time, and one file for each
// hour.
//
// There is at most one recording at a time. It has no timer: the next message that is sent, or the next start or stop command,
// detects that an hour or the whole recording has ended. If a file cannot be written, the recording ends with an error line,
// but the messages are still sent.
#pragma once

#include <string>
#include <string_view>
#include <typeindex>
#include <vector>

#include "messages/core/message.h"
#include "values/nrcalendar/clock.h"

namespace datarec {

using nrcalendar::TTIME;

// Only messages of exactly these classes are recorded, not those of derived classes.
void Set_Recorded_Classes(std::vector<std::type_index> classes);

// Both return an empty text on success, otherwise an error message. A `begin` of 0.0 means now.
std::string Start_Recording(std::string_view directory, TTIME begin, TTIME end);
std::string Stop_Recording();

// `client::Send_Hook` calls this function for every sent message while a recording runs.
void Record_Sent_Message(const m::CMESSAGE& message) noexcept;

// These check the begin of a recording. They return an error message, or an empty text if the begin is valid. A begin up to two
// seconds in the past is allowed.
std::string begin_in_the_past(TTIME begin, TTIME now);
std::string begin_after_end(TTIME begin, TTIME end);

} // namespace datarec
