// The start arguments: from where they come, and what each one sets (see arguments.h).
//
// An argument is a prefix ("/", "-" or "\"), an option and its value: "/P:3119", "-Spc1,pc2". An argument that begins with "@"
// names the application. A mistake is a warning line, and parsing goes on behind it.
#pragma once

#include <cstdint>
#include <string_view>

namespace argset {

// Parses all arguments of the process, once. They come from the first line of "default.arg" in the current directory, from
// "connect_params" in the application's "client.properties", and from the command line; what comes later overrides. Kinds of
// processes that accept the application option take the application's name from "/C" and read no properties. A LENGTH_ERROR for
// an application name of more than 32 bytes.
void Parse_Command_Line(bool Accept_Application_Option);

// Several arguments; a part in double quotes stays in one argument and keeps its quotes.
void Parse_Line(std::string_view line, bool Accept_Application_Option);
void Parse_Argument(std::string_view argument, bool Accept_Application_Option);

// The integer that the text begins with (see integer_literal.h); a range error when there is none.
std::int32_t Get_Integer(std::string_view text);

} // namespace argset
