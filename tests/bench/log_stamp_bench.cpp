// Measures the time stamp of a log line: reading the clock and formatting the local time. The limit is 1 us for both together.
#include <chrono>
#include <cstdio>
#include <string>

#include "values/nrcalendar/pictures.h"

namespace {

template <class Call>
void measure(const char* name, Call call) {
    constexpr int rounds = 2'000'000;
    std::size_t checksum = 0;
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < rounds; ++round) checksum += call();
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    std::printf("%-28s %6.0f ns (%zu)\n", name, taken.count() / rounds, checksum);
}

} // namespace

int main() {
    using namespace nrcalendar;
    InitLocalTimeOffset();
    constexpr std::string_view mask = "[rrrr-mm-dd hh:mi:ss.mss]";
    const TTIME now = Clock();
    std::puts(Image(now, mask, Local_Offset()).c_str());
    measure("clock", [] { return static_cast<std::size_t>(Clock()); });
    measure("text", [&] { return Image(now, mask, Local_Offset()).size(); });
    measure("stamp", [&] { return Image(Clock(), mask, Local_Offset()).size(); });
}
