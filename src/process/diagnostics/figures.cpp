#include "process/diagnostics/figures.h"

#include <algorithm>
#include <string_view>

#include "foundation/memory/allocator.h"
#include "foundation/text/numbers/image.h"
#include "platform/process_figures.h"
#include "process/os/os_version.h"
#include "process/os/programs.h"

namespace processsysinfo {

namespace {

constexpr std::uint64_t address_space = std::uint64_t{1} << 47;

std::uint64_t free_address_space(const platform::ProcessMemory& memory) {
    return address_space - std::min(memory.address_space, address_space);
}

} // namespace

std::uint32_t Thread_Count(std::int32_t process_id) { return platform::thread_count(process_id); }
std::uint32_t Own_Thread_Count() { return Thread_Count(platform::own_id()); }
std::uint32_t Own_Handle_Count() { return os_services_exec::Get_Handle_Count(platform::own_id()); }
std::uint32_t Own_GDI_Objects() { return os_services_exec::Get_GDI_Objects(platform::own_id()); }
std::uint32_t Own_USER_Objects() { return os_services_exec::Get_USER_Objects(platform::own_id()); }

std::uint64_t Own_Private_Usage() { return platform::process_memory().private_bytes; }

double Available_Virtual_Memory() {
    const platform::ProcessMemory memory = platform::process_memory();
    return memory.address_space == 0 ? 0.0 : static_cast<double>(free_address_space(memory));
}

std::string Info_Text() {
    const platform::ProcessMemory own = platform::process_memory();
    const platform::SystemMemory system = platform::system_memory();
    const std::uint64_t load = system.total == 0 ? 0 : (system.total - system.available) * 100 / system.total;

    struct Line {
        std::string_view label;
        std::uint64_t figure;
    };
    const Line lines[]{
        {"GDI objects", Own_GDI_Objects()},
        {"USER objects", Own_USER_Objects()},
        {"HandleCount", Own_Handle_Count()},
        {"ThreadCount", Own_Thread_Count()},
        {"Allocated memory", allocator::Bytes_In_Use()},
        {"PageFaultCount", 0},
        {"PeakWorkingSetSize", own.peak_resident},
        {"WorkingSetSize", own.resident},
        {"QuotaPeakPagedPoolUsage", 0},
        {"QuotaPagedPoolUsage", 0},
        {"QuotaPeakNonPagedPoolUsage", 0},
        {"QuotaNonPagedPoolUsage", 0},
        {"PagefileUsage", own.private_bytes},
        {"PeakPagefileUsage", 0},
        {"PrivateUsage", own.private_bytes},
        {"dwMemoryLoad", load},
        {"ullTotalPhys", system.total},
        {"ullAvailPhys", system.available},
        {"ullTotalPageFile", system.total + system.total_swap},
        {"ullAvailPageFile", system.available + system.free_swap},
        {"ullTotalVirtual", address_space},
        {"ullAvailVirtual", free_address_space(own)},
        {"ullAvailExtendedVirtual", 0},
    };
    std::string text = "Windows version: " + std::string(enumeration::image(os_version::Get_OS_Version())) + "\n";
    for (const Line& line : lines) text.append(line.label).append(":").append(number::image(line.figure)).append("\n");
    return text;
}

std::string Extra_Info_Text() {
    const InfoProvider provider = Extra_Info_Provider;
    return provider ? provider() + "\n" : "";
}

} // namespace processsysinfo
