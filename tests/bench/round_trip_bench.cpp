// How long the program takes to answer a management console, through the kernel over loopback.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/test_settings.h"

int main() {
    const TestSettings settings;
    stand_in::Kernel kernel;
    const QuillonProcess quillon(kernel.options());
    kernel.wait_for<m::CCONNECTMESS>();
    const auto object = find_object(kernel, "RTI::ClientTransactions");

    std::vector<double> milliseconds;
    for (int i = 0; i < 5000; ++i) {
        const auto start = std::chrono::steady_clock::now();
        command(kernel, object, "list");
        milliseconds.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::ranges::sort(milliseconds);
    std::printf("round trip of a run-time-information command: median %.3f ms, 99%% below %.3f ms\n",
                milliseconds[milliseconds.size() / 2], milliseconds[milliseconds.size() * 99 / 100]);
}
