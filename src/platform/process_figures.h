// Figures about processes and about the computer: processor time, memory, priorities, names. A figure that the operating system
// does not provide is 0 or empty.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// --- this process

std::string own_path();
[[noreturn]] void end_process(int code); // at once, without flushing files or calling destructors
void break_for_debugger();

struct CpuTimes {
    std::int64_t kernel = 0; // microseconds
    std::int64_t user = 0;
};
CpuTimes process_cpu_times();
CpuTimes thread_cpu_times(); // of the calling thread

// The number of bytes in use on the C heap.
std::uint64_t allocated_bytes();

enum class Priority : std::uint8_t { idle, normal, high, highest };
bool set_priority(Priority priority);
// Changes only the priority of the calling thread. New threads that it starts do not inherit the change. `normal` restores the
// priority that the thread had before the first change.
bool set_thread_priority(Priority priority);

// Whether this process may open only a few more descriptors: less than a quarter of its limit is left. `newest` is the number
// of the descriptor that was opened last.
bool descriptors_run_short(std::uint32_t newest);

// --- any process; the result is 0 when there is no process with this id

std::int32_t own_id();
std::uint32_t thread_count(std::int32_t process);
std::uint32_t descriptor_count(std::int32_t process);

struct ProcessMemory {
    std::uint64_t resident = 0; // bytes, like the other figures
    std::uint64_t peak_resident = 0;
    std::uint64_t private_bytes = 0; // in memory and swapped out
    std::uint64_t address_space = 0;
};
ProcessMemory process_memory(); // of this process

// --- the computer

struct SystemMemory {
    std::uint64_t total = 0;
    std::uint64_t available = 0;
    std::uint64_t total_swap = 0;
    std::uint64_t free_swap = 0;
};
SystemMemory system_memory();

std::int32_t processors();
std::int32_t usable_processors(); // the processors on which this process may run; at least 1

std::string host_name();
bool is_this_computer(std::string_view name); // also True for an empty name

} // namespace platform
