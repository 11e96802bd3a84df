#include "platform/process_figures.h"

#include <array>
#include <charconv>
#include <climits>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string_view>

#include <malloc.h>
#include <sched.h>
#include <strings.h>
#include <sys/resource.h>
#include <unistd.h>

#include "platform/thread_niceness.h"

namespace platform {

namespace {

namespace fs = std::filesystem;

std::string system_path(std::int32_t process, std::string_view name) {
    return "/proc/" + std::to_string(process) + "/" + std::string(name);
}

// A file in /proc with one figure in each line, such as "VmRSS:     1234 kB".
class Figures {
public:
    explicit Figures(const std::string& path) {
        std::ifstream file(path);
        text_.append(std::istreambuf_iterator(file), {});
    }

    std::uint64_t operator[](std::string_view name) const {
        std::size_t at = text_.find("\n" + std::string(name) + ":");
        if (at == std::string::npos) return 0;
        at = text_.find_first_of("0123456789", at);
        std::uint64_t figure = 0;
        if (at != std::string::npos) std::from_chars(text_.data() + at, text_.data() + text_.size(), figure);
        return figure;
    }
    std::uint64_t bytes(std::string_view name) const { return (*this)[name] * 1024; }

private:
    std::string text_ = "\n";
};

std::int64_t microseconds(const timeval& time) { return std::int64_t{time.tv_sec} * 1'000'000 + time.tv_usec; }

CpuTimes cpu_times(int whose) {
    rusage usage{};
    if (getrusage(whose, &usage) != 0) return {};
    return {microseconds(usage.ru_stime), microseconds(usage.ru_utime)};
}

int niceness(Priority priority) {
    switch (priority) {
    case Priority::idle: return 19;
    case Priority::normal: return 0;
    case Priority::high: return -10;
    case Priority::highest: return -20;
    }
    return 0;
}

} // namespace

std::string own_path() {
    // If the executable has been replaced or deleted since the start, the system appends " (deleted)" to the path.
    constexpr std::string_view deleted = " (deleted)";
    std::error_code error;
    std::string path = fs::read_symlink("/proc/self/exe", error).string();
    if (path.ends_with(deleted) && !fs::exists(path, error)) path.resize(path.size() - deleted.size());
    return path;
}

void end_process(int code) { _exit(code); }

void break_for_debugger() { std::raise(SIGTRAP); }

CpuTimes process_cpu_times() { return cpu_times(RUSAGE_SELF); }

CpuTimes thread_cpu_times() { return cpu_times(RUSAGE_THREAD); }

std::uint64_t allocated_bytes() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

bool set_priority(Priority priority) {
    // Linux has a priority for each thread, so all threads are changed. New threads inherit the priority of the thread that
    // creates them.
    std::error_code error;
    bool set = true;
    for (fs::directory_iterator thread("/proc/self/task", error), end; !error && thread != end; thread.increment(error)) {
        const auto id = static_cast<id_t>(std::strtoul(thread->path().filename().c_str(), nullptr, 10));
        set = setpriority(PRIO_PROCESS, id, niceness(priority)) == 0 && set;
    }
    return set && !error;
}

bool set_thread_priority(Priority priority) {
    return change_own_niceness(priority == Priority::normal ? std::nullopt : std::optional(niceness(priority)));
}

// The system always assigns the lowest free descriptor number, so the newest number shows how many are in use.
bool descriptors_run_short(std::uint32_t newest) {
    rlimit limit{};
    return getrlimit(RLIMIT_NOFILE, &limit) == 0 && newest >= limit.rlim_cur / 4 * 3;
}

std::int32_t own_id() { return getpid(); }

std::uint32_t thread_count(std::int32_t process) {
    return static_cast<std::uint32_t>(Figures(system_path(process, "status"))["Threads"]);
}

std::uint32_t descriptor_count(std::int32_t process) {
    std::error_code error;
    std::uint32_t count = 0;
    for (fs::directory_iterator entry(system_path(process, "fd"), error), end; !error && entry != end; entry.increment(error)) {
        ++count;
    }
    return process == own_id() && count > 0 ? count - 1 : count; // not counting the descriptor that was open for this listing
}

ProcessMemory process_memory() {
    const Figures figures("/proc/self/status");
    return {figures.bytes("VmRSS"), figures.bytes("VmHWM"), figures.bytes("RssAnon") + figures.bytes("VmSwap"),
            figures.bytes("VmSize")};
}

SystemMemory system_memory() {
    const Figures figures("/proc/meminfo");
    return {figures.bytes("MemTotal"), figures.bytes("MemAvailable"), figures.bytes("SwapTotal"), figures.bytes("SwapFree")};
}

std::int32_t processors() { return static_cast<std::int32_t>(std::max(sysconf(_SC_NPROCESSORS_ONLN), 1L)); }

std::int32_t usable_processors() {
    cpu_set_t allowed;
    return sched_getaffinity(getpid(), sizeof allowed, &allowed) == 0 ? std::max(CPU_COUNT(&allowed), 1) : 1;
}

std::string host_name() {
    std::array<char, HOST_NAME_MAX + 1> name{};
    return gethostname(name.data(), name.size() - 1) == 0 ? name.data() : "";
}

bool is_this_computer(std::string_view name) {
    return name.empty() || strcasecmp(std::string(name).c_str(), host_name().c_str()) == 0;
}

} // namespace platform
