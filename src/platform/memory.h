// How the process treats its memory.
#pragma once

#include <cstddef>

namespace platform {

// Of a block of the C heap: at least what was asked for.
std::size_t usable_size(void* block) noexcept;

// From now on a large block goes back to the system as soon as it is freed. Otherwise every thread that has once freed one
// keeps blocks of that size for itself. Called at start, while there is no second thread.
void return_large_blocks();

// Gives the system back the small blocks, too, that have been freed so far. Takes milliseconds.
void return_free_memory();

} // namespace platform
