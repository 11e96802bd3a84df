// Replaces references to environment variables in the paths of the settings.
#pragma once

#include <string>
#include <string_view>

namespace argset {

// Replaces every "%NAME%" by the value of the variable. If the variable has no value, the reference is removed and reported as
// an installation error. If a "%" has no second "%" after it, the result ends there. Never throws.
std::string Expand_Environment(std::string_view text);

} // namespace argset
