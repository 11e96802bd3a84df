// The header block: a box that says which process began a log file or wrote on the screen, and how it was started.
#pragma once

#include <string>
#include <string_view>

#include "values/nrcalendar/clock.h"

namespace cono {

// Lines of the box, each with its end: about the process and its program file, and a text that its owner adds. That text is
// parted at each LF and after 110 characters.
std::string process_lines(nrcalendar::TTIME started);
std::string custom_lines(std::string_view text);

struct Header {
    std::string process;
    std::string custom;

    std::string block() const;
};

} // namespace cono
