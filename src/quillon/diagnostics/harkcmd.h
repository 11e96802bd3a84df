// The commands that operators send with Hark, the system's command-line tool.
//
// What a command lists goes to the console and the text log of the process. Its answer says only whether it has worked, and
// what is wrong with its arguments. On the message-processing thread, in every redundancy state.
#pragma once

#include "messages/m-vct/management_console.h"
#include "messages/m/commands.h"

namespace harkcmd {

// A line with `TID` 0 is executed without an answer, unless it is empty or raises something.
void Handle_Command(const m::CCOMMANDMESS& request);

// Tells a management console the commands, with their syntax and what they do.
void Handle_Get_Supported(const m::vct::CGETSUPPORTEDCOMANDS& request);

} // namespace harkcmd
