// The table of the command-line options and their effects.
#pragma once

#include <string_view>

namespace argset {

// Applies the option in an argument. The argument begins with its prefix. Options that are not in the table are ignored,
// because they can belong to other kinds of processes. Throws if the value is not valid for the option.
void apply_option(std::string_view argument, bool Accept_Application_Option);

} // namespace argset
