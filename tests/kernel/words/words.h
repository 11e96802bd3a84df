// The commands of the stand-in kernel's program: a word for each thing that it can do with the connected process.
//
//     # a comment
//     await M.CCONNECTMESS
//     tell TaskPool::Task:StackSmallDynamic info
//     stop
//
// The words of database_words.h and upkeep_words.h are among them.
#pragma once

#include <istream>
#include <string_view>

#include "tests/kernel/kernel.h"

namespace stand_in {

// Writes a line of this program, whole, whatever other processes write to the same place meanwhile.
void show(std::string_view line);

// Shows a message that has come, once the word `messages` has asked for it. After `flood` it never returns.
void show_message(const m::CMESSAGE& message);

// Executes the lines one after the other. What a line cannot do is a std::runtime_error or std::logic_error.
void run_commands(Kernel& kernel, std::istream& lines);

} // namespace stand_in
