#include "platform/memory.h"

#include <malloc.h>

namespace platform {

void return_large_blocks() { mallopt(M_MMAP_THRESHOLD, 1 << 20); }

} // namespace platform
