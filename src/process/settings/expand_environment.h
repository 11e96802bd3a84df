// References to environment variables in the paths of the settings.
#pragma once

#include <string>
#include <string_view>

namespace argset {

// Replaces every "%NAME%" by the variable's value. One without a value disappears and is reported as an installation error; a
// "%" without its partner ends the text. Never fails.
std::string Expand_Environment(std::string_view text);

} // namespace argset
