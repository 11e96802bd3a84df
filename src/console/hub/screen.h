// The hub's lines on the screen. Guarded by the hub's lock.
#pragma once

#include <array>
#include <string>
#include <string_view>

#include "console/hub/header_block.h"
#include "console/hub/line.h"

namespace cono {

class Screen {
public:
    explicit Screen(const Header& header) : header_(header) {}

    bool enabled = false;
    std::string sender = "Norda"; // five characters that lead each line

    // A line or piece, with the header block before the first of all. Performance lines are never shown.
    void put(const Line& line);

    // What the hub itself has to say: a line that goes nowhere else.
    void warn(std::string_view text) const;
    // The same, followed by the exception that is being handled.
    void warn_of_exception(std::string_view text) const;

private:
    std::string begin_of(const Line& line) const;

    const Header& header_;
    bool header_shown_ = false;
    std::array<bool, 5> inside_line_{}; // by kind: a piece was shown, and not yet the end of its line
};

} // namespace cono
