// The debug allocator's look for memory that was written after its release. The allocator fills the slot when it is active.
#pragma once

#include <atomic>

namespace krnmp {

inline std::atomic<void (*)(bool verbose)> overwrite_check = nullptr;

} // namespace krnmp

// Reports what it finds to the console; nothing while the debug allocator is not active.
inline void krnmp_checkOverWrite(bool verbose) {
    if (const auto check = krnmp::overwrite_check.load()) check(verbose);
}
