// The table of options.
#pragma once

#include <string_view>

namespace argset {

// Does what the option of an argument says; the argument begins with its prefix. Options that this table does not have are
// those of other kinds of processes, or none, and do nothing. Raises for a value that the option does not take.
void apply_option(std::string_view argument, bool Accept_Application_Option);

} // namespace argset
