// The functions of `os_services` for this process and its computer (files_and_process.h).
#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <random>

#include "foundation/text/bounded_text.h"
#include "platform/faults/code_places.h"
#include "platform/process_figures.h"
#include "platform/service/restart.h"
#include "platform/terminal/terminal.h"
#include "process/os/files_and_process.h"

namespace os_services {

namespace {

// These texts are never destroyed, because threads can read them until the process ends.
krvu::sbutf8::BOUNDED_80& saved_host_name() {
    static auto& name = *new krvu::sbutf8::BOUNDED_80;
    return name;
}
std::string& saved_text() {
    static auto& text = *new std::string;
    return text;
}

double seconds(std::int64_t microseconds) { return static_cast<double>(microseconds / 1000) / 1000; }

} // namespace

void Terminate_Self(std::int32_t exit_code) { platform::end_process(exit_code); }

std::string Get_Self_File_Name() { return platform::own_path(); }

TSELF_BASE Get_Self_Base_Address() {
    const platform::ImageBase base = platform::executable_base();
    return {base.preferred, base.loaded};
}

TCPU_TIMES Get_Current_Process_Times() {
    const platform::CpuTimes times = platform::process_cpu_times();
    const int processors = platform::processors();
    return {seconds(times.kernel) / processors, seconds(times.user) / processors};
}

TCPU_TIMES Get_Current_Thread_Times() {
    const platform::CpuTimes times = platform::thread_cpu_times();
    return {seconds(times.kernel), seconds(times.user)};
}

std::int32_t Query_Number_Of_Processors() { return platform::usable_processors(); }

std::string Get_Saved_Text() { return saved_text(); }

void Set_Saved_Text(std::string_view text) { saved_text() = text; }

arguments::TLANGUAGE Get_OS_Language() {
    using enum arguments::TLANGUAGE;
    constexpr std::pair<std::string_view, arguments::TLANGUAGE> languages[]{{"sk", SK}, {"cs", CZ}, {"ru", RU}, {"kk", KZ},
                                                                            {"sr", RS}, {"hr", RS}, {"bs", RS}};
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value) continue;
        const std::string_view locale = value; // for example "sk_SK.UTF-8"
        const std::string_view own = locale.substr(0, locale.find_first_of("_.@"));
        for (const auto& [name, language] : languages) {
            if (own == name) return language;
        }
        break;
    }
    return EN;
}

std::string Get_Local_Host_Name(bool use_saved) {
    if (use_saved && !saved_host_name().empty()) return std::string(saved_host_name());
    const std::string name = platform::host_name();
    return name.empty() ? "localhost" : name;
}

void Set_Local_Host_Name(std::string_view name) { saved_host_name() = krvu::sbutf8::BOUNDED_80(name); }

bool System_Shutdown(std::string_view machine, std::string_view message, std::int32_t timeout_seconds, bool /*force*/,
                     bool reboot) {
    if (timeout_seconds < 0) throw errors::RANGE_ERROR("negative time-out");
    if (!platform::is_this_computer(machine)) return false;
    using platform::AfterShutdown;
    return platform::shut_down(std::chrono::ceil<std::chrono::minutes>(std::chrono::seconds(timeout_seconds)), message,
                               reboot ? AfterShutdown::restart : AfterShutdown::power_off);
}

bool Beep(std::uint32_t /*hertz*/, std::uint32_t /*milliseconds*/) { return platform::ring_bell(platform::standard_output); }

std::string New_Guid_Text() {
    std::random_device random;
    std::array<char, 33> text;
    std::snprintf(text.data(), text.size(), "%08X%08X%08X%08X", random(), random(), random(), random());
    return text.data();
}

void* Global_Alloc(std::uint32_t flags, std::size_t size) {
    constexpr std::uint32_t clear = 64;
    size = std::max<std::size_t>(size, 1);
    void* block = (flags & clear) != 0 ? std::calloc(size, 1) : std::malloc(size);
    if (!block) throw errors::STORAGE_ERROR("no memory block of " + std::to_string(size) + " bytes");
    return block;
}

void* Global_Lock(void* block) { return block; }

bool Global_Unlock(void*) { return false; }

void* Global_Free(void* block) {
    std::free(block);
    return nullptr;
}

} // namespace os_services
