// Measures how long the program takes to answer a management console, with each transport to the kernel.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <string>
#include <vector>

#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/support/credentials.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

// The times in microseconds, sorted from the shortest to the longest.
std::vector<double> round_trips(stand_in::Way way, bool tls) {
    stand_in::Kernel kernel;
    kernel.open(way);
    const QuillonProcess quillon(kernel.options(), tls ? credentials::client_settings() : "");
    kernel.wait_for<m::CCONNECTMESS>();
    const auto object = find_object(kernel, "RTI::ClientTransactions");

    std::vector<double> times;
    for (int i = 0; i < 5000; ++i) {
        const auto start = std::chrono::steady_clock::now();
        command(kernel, object, "list");
        times.push_back(std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
    }
    std::ranges::sort(times);
    return times;
}

} // namespace

int main() {
    const TestSettings settings(credentials::server_settings());
    const WrittenLines unseen;
    std::printf("round trip of a run-time-information command, beside that of scrambled TCP/IP\n");
    double tcpip = 0;
    for (const stand_in::Way way : enumeration::values<stand_in::Way>()) {
        for (const bool tls : {false, true}) {
            const std::vector<double> times = round_trips(way, tls);
            const double median = times[times.size() / 2];
            if (tcpip == 0) tcpip = median;
            std::printf("%-14s %-9s median %6.1f µs (%.2f), 99%% below %7.1f µs\n",
                        std::string(enumeration::image(way)).c_str(), tls ? "TLS" : "scrambled", median, median / tcpip,
                        times[times.size() * 99 / 100]);
        }
    }
}
