// The commands that operators send with Hark, the system's command-line tool.
//
// The lists that a command prints go to the console and to the text log of the process. The answer to the command says only
// whether it has worked, and what is wrong with its arguments. Only the message-processing thread calls these functions, in
// every redundancy state.
#pragma once

#include "messages/m-vct/management_console.h"
#include "messages/m/commands.h"

namespace harkcmd {

// Executes a command. If its `TID` is 0, there is no answer, except for an empty line and after an exception.
void Handle_Command(const m::CCOMMANDMESS& request);

// Tells a management console the commands, with their syntax and what they do.
void Handle_Get_Supported(const m::vct::CGETSUPPORTEDCOMANDS& request);

} // namespace harkcmd
