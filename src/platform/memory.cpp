#include "platform/memory.h"

#include <malloc.h>

namespace platform {

std::size_t usable_size(void* block) noexcept { return malloc_usable_size(block); }

void return_large_blocks() { mallopt(M_MMAP_THRESHOLD, 1 << 20); }

void return_free_memory() { malloc_trim(0); }

} // namespace platform
