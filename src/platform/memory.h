// Settings and figures of the C heap.
#pragma once

#include <cstddef>

namespace platform {

// The usable size of a block of the C heap. It is at least the size that was requested.
std::size_t usable_size(void* block) noexcept;

// From now on, a large block is returned to the operating system as soon as it is freed. Without this call, every thread that
// has freed such a block keeps memory of this size for itself. To be called at start, before a second thread exists.
void return_large_blocks();

// Also returns the memory of small blocks that have been freed to the operating system. In a busy process, this takes a tenth
// of a second, and locks the heap of one thread after the other. So it must not be called for each session or small request.
void return_free_memory();

} // namespace platform
