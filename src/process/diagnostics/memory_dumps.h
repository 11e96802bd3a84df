// Memory dumps of this process. The dump tool of the installation writes them: "procdump.exe" in its bin directory.
//
// The tool is a separate process. It watches this process, and writes a dump to "LOG/dumps" of the installation if this process
// crashes. If the tool cannot be used, this is reported on the console, and the process continues without dumps.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace processdumper {

enum class DumpKind : std::uint8_t { NORMAL, MEDIUM, FULL };

void Start_Watch(DumpKind kind);

// Starts the tool with these switches. Returns false if it cannot be started.
bool Make_Dump(DumpKind kind, std::string_view switches, bool new_console);

// Adds a blank before the text, unless the text is empty or already begins with a blank.
std::string With_Blank(std::string_view text);

} // namespace processdumper
