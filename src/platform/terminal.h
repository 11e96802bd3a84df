// The terminal that the process writes to.
#pragma once

#include <string_view>

namespace platform {

inline constexpr int standard_output = 1;

bool is_terminal(int descriptor);

// Shows a title on the terminal's window, without the control characters in it.
void set_terminal_title(int descriptor, std::string_view title);

} // namespace platform
