// Measures a trace call whose category is switched off. Every request makes such calls in normal operation. The limit is 20 ns.
#include <chrono>
#include <cstdio>
#include <string>

#include "console/monitors/database_trace.h"

int main() {
    qln_trace::Initialize();
    constexpr int rounds = 100'000'000;
    const std::string table = "a table with a name of ordinary length";
    int made = 0;
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < rounds; ++round) {
        qln_trace::Trace_Sql(nullptr, true, [&] { return "ReadRecord: " + table + std::to_string(++made); });
    }
    const std::chrono::duration<double, std::nano> taken = std::chrono::steady_clock::now() - start;
    std::printf("Trace_Sql while it is off  %5.2f ns (%d lines)\n", taken.count() / rounds, made);
}
