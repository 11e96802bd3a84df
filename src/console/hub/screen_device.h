// The screen: the process's standard output, or a file in its place, and the lines that an operator types.
//
// Colours go only to a terminal; a file or a pipe gets the bytes alone. Lines end with CR LF. What cannot be written is lost,
// and nothing but `Redirect_Output` raises. The hub calls all that writes while it holds its lock; other callers hold it, too.
#pragma once

#include <string>
#include <string_view>

#include "values/lines.h"

namespace cono_platform {

using cono::Line_Kind;

// --- the current output

void Put_Line(std::string_view text, Line_Kind kind);
void Put(std::string_view text, Line_Kind kind);
void New_Line();
void Flush();

// From now on everything goes to this file, which loses what it held. When the file fails, the output returns to where it was.
// The errors of platform/files/byte_file.h for a file that cannot be opened.
void Redirect_Output(std::string_view file_name);
// Ends that; the file's last line gives the reason. Returns whether there was a file.
bool Restore_Output(std::string_view reason);

// --- the standard output, also while the output is redirected

void Write_Console(std::string_view text, Line_Kind kind);
void Console_Put_Line(std::string_view text, Line_Kind kind);
void Console_New_Line();

// The process has the terminal that it was started in; there is no other to open.
constexpr void Open_Console() {}

// --- the input; one thread reads it

// The next line with its end, or as much of it as has come. The empty text, after a second, when there is nothing to read.
std::string Read_Console();

} // namespace cono_platform
