// Creates the line that traces and error lines show for a message that is sent or received.
//
// At first, a line contains only the name of the message's class. After a message handler has failed for the first time, the
// server connection switches `Names_Only`, `Compact_Values` and `Compact_Watchdogs` off until the process ends. From then on,
// lines contain more:
//
//     OutMsg<tab>prio: 10 M.O.CERRCODERESP - Error: OBJECT_NOT_FOUND
//
// Only selected fields are ever shown, so that passwords, connect strings and tokens do not get into logs. Any thread may call
// any operation.
#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "base/enumeration.h"
#include "messages/core/message.h"

namespace m::info {

// Received from the kernel or sent to it; received or sent on a local channel; passed to the dispatcher.
ENUMERATION(TMSGDIRECTION, std::uint8_t, INMESSKNL, OUTMESSKNL, INMESSLOC, OUTMESSLOC, INMESSDISP)

inline constinit std::atomic<bool> Names_Only = true;        // no fields, no direction and no priority
inline constinit std::atomic<bool> Compact_Values = true;    // marks instead of values: "-" and "."
inline constinit std::atomic<bool> Compact_Watchdogs = true; // marks instead of watchdog messages: "/wi" and "/wo"
inline constinit std::atomic<bool> Mark_Local = true;        // `Local_Mark` after the marks of local channels
inline constinit std::atomic<bool> Short_Directions = true;  // "OutMsg", not "OUTMESSKNL"
inline constexpr std::string_view Local_Mark = "l";

// A dictionary is sent in many large messages. If a message has more than 99 entries, traces only show a "," for it. The
// exceptions are, for each direction, the first message of a dictionary, and all of them after a user has logged on.
inline constinit std::atomic<bool> Logon_Seen_Kernel = false;
inline constinit std::atomic<bool> Logon_Seen_Dispatch = false;
inline constinit std::atomic<bool> First_Dict_Kernel = true;
inline constinit std::atomic<bool> First_Dict_Dispatch = true;

// Returns the line, with `extra` at its end. If there is only a mark for the message, or nothing, the line contains only that.
std::string Trace_Line(const CMESSAGE& message, TMSGDIRECTION direction, std::string_view extra);

// Returns the class's name and the selected fields, or a mark, or nothing. Returns "MsgInfo exception" when a field of the
// message has no text form.
std::string MsgInfo(const CMESSAGE& message, TMSGDIRECTION direction);

std::string_view Direction_Text(TMSGDIRECTION direction, bool local_action);
// Returns whether a message's text describes an action on this process's own pictures.
bool Is_Local_Action(std::string_view text);
// Returns the line for a text that is shown instead of a message.
std::string Trace_Text(std::string_view text, TMSGDIRECTION direction, std::string_view extra);

} // namespace m::info
