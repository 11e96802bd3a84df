// The process's command line.
//
// Set once by `main` before any thread starts, only read afterwards. What is not valid UTF-8 has been read as
// Windows-1250.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace nrcommand_line {

// Takes what `main` was given.
void Initialize(int count, const char* const* arguments);

// The number of arguments behind the program's name.
std::int32_t Argument_Count();

// An argument, from 1; a range error when there is none.
std::string Argument(std::int32_t number);

// The same with 0 for the program's name, and the empty text for an argument that does not exist.
std::string Raw_Argument(std::int32_t number);

// The program's name as it was typed.
std::string Command_Name();

// The whole command line in one text, for logs and for the kernel's list of clients: quoted so that splitting it gives the
// arguments back, each in its printable form.
std::string Command_Line();

// An argument as messages may show it: "***" in the place of the password behind "AP", otherwise the argument itself.
std::string printable(std::string_view argument);

} // namespace nrcommand_line
