#include "platform/faults/crash_signals.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>

#include "platform/thread.h"
#include "tests/support/source_line.h"
#include "tests/support/temporary_directory.h"

namespace {

// Volatile, so that the optimiser cannot see these values.
volatile std::uintptr_t nowhere = 16;
volatile bool endless = true;

int recurse(int level) {
    volatile char frame[1000] = {};
    return (endless ? recurse(level + 1) : 0) + frame[0];
}

struct Case {
    const char* signal;
    void (*fault)();
    int line;
};
const Case cases[] = {
    {"SIGSEGV", [] { *reinterpret_cast<volatile int*>(nowhere) = 1; }, __LINE__},
    {"SIGSEGV", [] { nowhere = reinterpret_cast<std::uintptr_t (*)()>(nowhere)(); }, __LINE__},
    {"SIGSEGV", [] { recurse(0); }, 0},
    {"SIGABRT", [] { abort(); }, 0},
};

} // namespace

TEST(CrashSignalsDeathTest, LeaveAReportThatNamesTheLine) {
    testing::GTEST_FLAG(death_test_style) = "fast"; // the test reads the files that the process has written
    const TemporaryDirectory directory;
    for (const Case& test : cases) {
        const std::string file = directory / std::to_string(&test - cases);
        EXPECT_EXIT(
            {
                platform::install_crash_signals("The program\n", file);
                platform::Thread("worker", 0, test.fault).join();
            },
            testing::ExitedWithCode(2), std::string("The program\n.*Signal: ") + test.signal + "\n.*Thread: worker\n");
        const std::string report = content_of(file);
        const std::size_t calls = report.find("locations: \n");
        ASSERT_NE(calls, std::string::npos) << report;
        if (test.line == 0) continue;
        const std::string line = "crash_signals_test.cpp:" + std::to_string(test.line);
        EXPECT_NE(source_lines(report.substr(calls)).find(line), std::string::npos) << report;
    }
}
