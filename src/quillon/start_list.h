// The start of the program's units, in the one order in which they depend on each other.
#pragma once

namespace start_list {

// Called first of all, with what `main` was given, while there is no second thread.
void start_units(int argument_count, const char* const* arguments);

} // namespace start_list
