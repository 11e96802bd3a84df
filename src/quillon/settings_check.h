// Checks the settings file when the program starts, and tells the operator what is wrong in it.
#pragma once

namespace start_list {

// Writes one warning for each mistake. The settings themselves stay as they are.
void warn_of_bad_settings();

} // namespace start_list
