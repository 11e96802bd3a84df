// Memory dumps of this process, written by the installation's dump tool, "procdump.exe" in its bin directory.
//
// The tool runs beside the process, watches it and writes a dump into "LOG/dumps" of the installation when it fails. What goes
// wrong here is a line on the console; the process goes on without dumps.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace processdumper {

enum class DumpKind : std::uint8_t { NORMAL, MEDIUM, FULL };

void Start_Watch(DumpKind kind);

// Starts the tool with these switches; False when it does not run.
bool Make_Dump(DumpKind kind, std::string_view switches, bool new_console);

// For joining words: with one blank in front, unless it has one or is empty.
std::string With_Blank(std::string_view text);

} // namespace processdumper
