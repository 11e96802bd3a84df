#include "process/diagnostics/processor_load.h"

#include <algorithm>
#include <utility>

#include "base/checked.h"
#include "platform/clock.h"
#include "process/os/files_and_process.h"

namespace cpuload {

namespace {

constinit Meter own(0);

} // namespace

std::int32_t Meter::measure(double cpu_seconds, std::int64_t now) {
    const double used = cpu_seconds - std::exchange(last_cpu_, cpu_seconds);
    const std::int64_t elapsed = now - std::exchange(last_time_, now);

    const auto scaled = checked::rounded<std::int32_t>(used * 10'000);
    const std::int64_t hundredths = (elapsed + 5'000'000) / 10'000'000;
    if (hundredths != 0) last_load_ = static_cast<std::int32_t>(scaled / hundredths);
    return std::clamp(last_load_, 0, 100);
}

void Initialize() { own = Meter(platform::steady_clock()); }

std::int32_t Measure() {
    const os_services::TCPU_TIMES times = os_services::Get_Current_Process_Times();
    return own.measure(times.Kernel_Seconds + times.User_Seconds, platform::steady_clock());
}

} // namespace cpuload
