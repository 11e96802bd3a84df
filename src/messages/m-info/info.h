// The one line that traces and error lines show of a message on its way.
//
// At first a line is the bare name of the message's class. After a message handler has failed for the first time, the server
// connection switches `Names_Only`, `Compact_Values` and `Compact_Watchdogs` off for the rest of the run, and lines say more:
//
//     OutMsg<tab>prio: 10 M.O.CERRCODERESP - Error: OBJECT_NOT_FOUND
//
// Only chosen fields are ever shown: passwords, connect strings and tokens stay out of logs. All operations may run on any
// thread at once.
#pragma once

#include <atomic>
#include <string>
#include <string_view>

#include "base/enumeration.h"
#include "messages/core/message.h"

namespace m::info {

// Received from the kernel or sent to it, the same on a local channel, and handed to dispatch.
ENUMERATION(TMSGDIRECTION, std::uint8_t, INMESSKNL, OUTMESSKNL, INMESSLOC, OUTMESSLOC, INMESSDISP)

inline constinit std::atomic<bool> Names_Only = true;        // no fields, no direction and no priority
inline constinit std::atomic<bool> Compact_Values = true;    // marks in place of values: "-" and "."
inline constinit std::atomic<bool> Compact_Watchdogs = true; // marks in place of watchdog messages: "/wi" and "/wo"
inline constinit std::atomic<bool> Mark_Local = true;        // `Local_Mark` behind the marks of local channels
inline constinit std::atomic<bool> Short_Directions = true;  // "OutMsg", not "OUTMESSKNL"
inline constexpr std::string_view Local_Mark = "l";

// A dictionary comes in many large messages. Of each direction the first one is shown, and all when a user has logged on; the
// others are only a ",".
inline constinit std::atomic<bool> Logon_Seen_Kernel = false;
inline constinit std::atomic<bool> Logon_Seen_Dispatch = false;
inline constinit std::atomic<bool> First_Dict_Kernel = true;
inline constinit std::atomic<bool> First_Dict_Dispatch = true;

// The line, with `extra` at its end. A message that is only a mark, or nothing, stands alone.
std::string Trace_Line(const CMESSAGE& message, TMSGDIRECTION direction, std::string_view extra);

// The class's name and the chosen fields, a mark, or nothing; "MsgInfo exception" for a message with a field that has no text.
std::string MsgInfo(const CMESSAGE& message, TMSGDIRECTION direction);

std::string_view Direction_Text(TMSGDIRECTION direction, bool local_action);
// Whether a message's text is that of an action on this process's own pictures.
bool Is_Local_Action(std::string_view text);
// The line of a text that stands for a message.
std::string Trace_Text(std::string_view text, TMSGDIRECTION direction, std::string_view extra);

} // namespace m::info
