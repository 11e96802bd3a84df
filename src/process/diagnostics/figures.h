// Numbers about this process and its computer, for the client-information message and for the fatal-error report.
//
// A number that cannot be read is 0. Handles are the open file descriptors. There are no graphical objects on this platform.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>

namespace processsysinfo {

std::uint32_t Thread_Count(std::int32_t process_id); // 0 if there is no such process
std::uint32_t Own_Thread_Count();
std::uint32_t Own_Handle_Count();
std::uint32_t Own_GDI_Objects();
std::uint32_t Own_USER_Objects();

std::uint64_t Own_Private_Usage(); // bytes that belong to this process alone, in memory and swapped out
double Available_Virtual_Memory(); // bytes of address space that this process has left

// 24 lines like "ThreadCount: 12", each ending with LF.
std::string Info_Text();

// Another part of the program can add a text to the report by setting this function pointer. `Extra_Info_Text` returns its text
// and LF, or an empty text if the pointer is null.
using InfoProvider = std::string (*)();
inline std::atomic<InfoProvider> Extra_Info_Provider = nullptr;
std::string Extra_Info_Text();

} // namespace processsysinfo
