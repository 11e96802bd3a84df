// What the debug heap and the folders above it know of each other.
#pragma once

#include <atomic>

namespace krnmp {

// The look for memory that was written after its release. The allocator fills the slot when the debug heap is active.
inline std::atomic<void (*)(bool verbose)> overwrite_check = nullptr;

// Gets the report about a damaged block, and ends the process. The console fills the slot.
inline std::atomic<void (*)(const char* report)> report_finding = nullptr;

} // namespace krnmp

// Ends the process when it finds something; nothing while the debug heap is not active.
inline void krnmp_checkOverWrite(bool verbose) {
    if (const auto check = krnmp::overwrite_check.load()) check(verbose);
}
