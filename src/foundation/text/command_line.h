// The command line of this process.
//
// `main` sets it once, before any thread starts. After that, it is only read. Arguments that are not valid UTF-8 are converted
// from Windows-1250.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace nrcommand_line {

// Stores the arguments of `main`.
void Initialize(int count, const char* const* arguments);

// The number of arguments, without the name of the program.
std::int32_t Argument_Count();

// Returns an argument; the first one has the number 1. Throws a range error when there is none with this number.
std::string Argument(std::int32_t number);

// Returns an argument, or the name of the program for the number 0. Returns an empty text for a number that does not exist.
std::string Raw_Argument(std::int32_t number);

// The name of the program as it was entered.
std::string Command_Name();

// The whole command line as one text, for logs and for the kernel's list of clients. The arguments are quoted, so that the text
// can be split into them again. Passwords are hidden (see `printable`).
std::string Command_Line();

// Returns an argument in the form that may be shown. In the option "AP", the password is replaced by "***". Other arguments are
// returned unchanged.
std::string printable(std::string_view argument);

} // namespace nrcommand_line
