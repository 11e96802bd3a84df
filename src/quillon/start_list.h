// Starts the units of the program, in the one order in which they depend on each other.
#pragma once

namespace start_list {

// `main` calls this first of all, with its own arguments, while there is no second thread.
void start_units(int argument_count, const char* const* arguments);

} // namespace start_list
