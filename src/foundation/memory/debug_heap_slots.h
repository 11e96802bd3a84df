// Connects the debug heap with the folders above it: function pointers that each side sets for the other.
#pragma once

#include <atomic>

namespace krnmp {

// Checks whether memory was written to after its release. The allocator sets this pointer when the debug heap is active.
inline std::atomic<void (*)(bool verbose)> overwrite_check = nullptr;

// Gets the report about a damaged block and ends the process. The console sets this pointer.
inline std::atomic<void (*)(const char* report)> report_finding = nullptr;

} // namespace krnmp

// Checks whether memory was written to after its release, and ends the process if so. Does nothing while the debug heap is not
// active.
inline void krnmp_checkOverWrite(bool verbose) {
    if (const auto check = krnmp::overwrite_check.load()) check(verbose);
}
