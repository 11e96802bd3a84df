// The text commands of the program `stand-in-kernel`, which all act on the connected process.
//
//     # a comment
//     await M.CCONNECTMESS
//     tell TaskPool::Task:StackSmallDynamic info
//     stop
//
// The commands of database_words.h and upkeep_words.h can be used, too.
#pragma once

#include <istream>
#include <string_view>

#include "tests/kernel/kernel.h"

namespace stand_in {

// Writes a line to the standard output in one piece, so that lines of other processes do not mix with it.
void show(std::string_view line);

// Called with each message from the process. Writes a line about the message if the command `messages` has been executed. After
// the command `flood` it never returns, so nothing more is read from the process.
void show_message(const m::CMESSAGE& message);

// Executes the lines one after the other. Throws std::runtime_error or std::logic_error when a command fails.
void run_commands(Kernel& kernel, std::istream& lines);

} // namespace stand_in
