// Writes the lines of the hub to the screen. The lock of the hub protects this object.
#pragma once

#include <array>
#include <set>
#include <string>
#include <string_view>

#include "console/hub/header_block.h"
#include "console/hub/line.h"

namespace cono {

class Screen {
public:
    explicit Screen(const Header& header) : header_(header) {}

    bool enabled = false;
    std::string sender = "Norda"; // five characters at the start of each line

    // Writes a line or a part of a line, and the header block before the first one. Performance lines are never shown.
    void put(const Line& line);

    // Writes a message of the hub itself, which goes into no file. If the screen is off, as in a service, it goes to the
    // standard error output instead, but only once.
    void warn(std::string_view text) const;
    // Writes such a message, followed by the exception that is being handled.
    void warn_of_exception(std::string_view text) const;

private:
    std::string begin_of(const Line& line) const;

    const Header& header_;
    mutable std::set<std::string> warnings_; // those that were sent to the standard error output
    bool header_shown_ = false;
    std::array<bool, 5> inside_line_{}; // for each kind: a part of a line was shown, but not its end
};

} // namespace cono
