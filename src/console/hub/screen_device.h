// The screen: writes to the standard output of the process or to a file instead, and reads the lines that an operator enters.
//
// Colours are used only if the output is a terminal. Lines end with CR LF. If text cannot be written, it is lost. Only
// `Redirect_Output` throws. The hub holds its lock when it calls the functions that write, and all other callers must hold it
// too.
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

// Redirects all further output to this file; its old contents are deleted. If writing to the file fails, the output returns to
// the standard output. Throws the errors that platform/files/byte_file.h describes if the file cannot be opened.
void Redirect_Output(std::string_view file_name);
// Ends the redirection, and writes the reason as the last line of the file. Returns false if there was no redirection.
bool Restore_Output(std::string_view reason);

// --- the standard output, also while the output is redirected

void Write_Console(std::string_view text, Line_Kind kind);
void Console_Put_Line(std::string_view text, Line_Kind kind);
void Console_New_Line();

// Does nothing: the process uses the terminal in which it was started, and cannot open another one.
constexpr void Open_Console() {}

// --- the input; only one thread reads it

// Returns the next line with its end, or the part of it that has arrived. If there is nothing to read, returns an empty text
// after one second.
std::string Read_Console();

} // namespace cono_platform
