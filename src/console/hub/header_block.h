// The header block: a box of text at the start of a log file and of the output on the screen. It says which process writes
// there, and how this process was started.
#pragma once

#include <string>
#include <string_view>

#include "values/nrcalendar/clock.h"

namespace cono {

// Both return lines of the box, with their line ends. `process_lines` describes the process and its program file.
// `custom_lines` contains a text that the process can add; a new line begins after each LF and after 110 characters.
std::string process_lines(nrcalendar::TTIME started);
std::string custom_lines(std::string_view text);

struct Header {
    std::string process;
    std::string custom;

    std::string block() const;
};

} // namespace cono
