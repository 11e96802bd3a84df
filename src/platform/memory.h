// How the process treats its memory.
#pragma once

namespace platform {

// From now on a large block goes back to the system as soon as it is freed. Otherwise every thread that has once freed one
// keeps blocks of that size for itself. Called at start, while there is no second thread.
void return_large_blocks();

} // namespace platform
