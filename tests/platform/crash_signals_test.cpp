#include "platform/crash_signals.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/thread.h"
#include "tests/platform/source_line.h"

namespace {

// The process that dies and the one that looks at what it left share the directory through the environment.
std::filesystem::path shared_directory() {
    constexpr const char* variable = "CRASH_SIGNALS_TEST";
    if (const char* existing = getenv(variable)) return existing;
    std::string name = testing::TempDir() + "crash_signals_XXXXXX";
    setenv(variable, mkdtemp(name.data()), 1);
    return name;
}

// Out of the optimiser's sight.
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
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const std::filesystem::path directory = shared_directory();
    for (const Case& test : cases) {
        const std::filesystem::path file = directory / std::to_string(&test - cases);
        EXPECT_EXIT(
            {
                platform::install_crash_signals("The program\n", file);
                platform::Thread("worker", 0, test.fault).join();
            },
            testing::ExitedWithCode(2), std::string("The program\n.*Signal: ") + test.signal + "\n.*Thread: worker\n");
        std::ifstream stream(file);
        const std::string report(std::istreambuf_iterator<char>(stream), {});
        const std::size_t calls = report.find("locations: \n");
        ASSERT_NE(calls, std::string::npos) << report;
        if (test.line == 0) continue;
        // A jump to nowhere has its caller behind the place itself.
        const std::size_t call = std::max(calls, report.rfind(" 0x00000010") + 1);
        const std::string line = "crash_signals_test.cpp:" + std::to_string(test.line);
        EXPECT_NE(source_line(report.substr(call)).find(line), std::string::npos) << report;
    }
    std::filesystem::remove_all(directory);
}
