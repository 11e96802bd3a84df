// Reads the start arguments and stores their values in the settings of arguments.h.
//
// An argument consists of a prefix ("/", "-" or "\"), an option and its value: "/P:3119", "-Spc1,pc2". An argument that begins
// with "@" contains the name of the application. An invalid argument is reported in a warning line, and parsing continues with
// the next one.
#pragma once

#include <cstdint>
#include <string_view>

namespace argset {

// Parses all arguments of the process. Only the first call has an effect. The arguments come from the first line of
// "default.arg" in the current directory, from "connect_params" in the "client.properties" of the application, and from the
// command line. Later arguments override earlier ones. With `Accept_Application_Option`, the name of the application can also
// come from "/C", and "client.properties" is not read. Throws LENGTH_ERROR if the name of the application has more than 32
// bytes.
void Parse_Command_Line(bool Accept_Application_Option);

// Parses several arguments, separated by blanks. A part in double quotes belongs to one argument and keeps its quotes.
void Parse_Line(std::string_view line, bool Accept_Application_Option);
void Parse_Argument(std::string_view argument, bool Accept_Application_Option);

// Returns the integer at the start of the text (see integer_literal.h). Throws a range error if there is none.
std::int32_t Get_Integer(std::string_view text);

} // namespace argset
