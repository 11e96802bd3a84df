// Figures of processes and of the computer. What the system does not tell is 0 or empty.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace platform {

// --- this process

std::string own_path();
[[noreturn]] void end_process(int code); // at once: nothing is flushed or finished
void break_for_debugger();

struct CpuTimes {
    std::int64_t kernel = 0; // microseconds
    std::int64_t user = 0;
};
CpuTimes process_cpu_times();
CpuTimes thread_cpu_times(); // of the calling thread

// The bytes in use on the C heap.
std::uint64_t allocated_bytes();

enum class Priority : std::uint8_t { idle, normal, high, highest };
bool set_priority(Priority priority);
// Of the calling thread alone: threads that it starts begin without the change. `normal` is what the thread began with.
bool set_thread_priority(Priority priority);

// Whether less than a quarter of the descriptors is left that the system allows, by the number that the newest one has got.
bool descriptors_run_short(std::uint32_t newest);

// --- any process; an id that no process has gives 0

std::int32_t own_id();
std::uint32_t thread_count(std::int32_t process);
std::uint32_t descriptor_count(std::int32_t process);

struct ProcessMemory {
    std::uint64_t resident = 0; // bytes, like all that follow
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
std::int32_t usable_processors(); // those that this process may run on; at least 1

std::string host_name();
bool is_this_computer(std::string_view name); // also when it is empty

} // namespace platform
