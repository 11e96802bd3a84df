// Tells the operator at the start what the settings file does not say as it was meant.
#pragma once

namespace start_list {

// A warning for each mistake. What the settings answer stays as it is.
void warn_of_bad_settings();

} // namespace start_list
