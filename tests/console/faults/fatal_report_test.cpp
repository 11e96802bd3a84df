#include "console/faults/fatal_report.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <filesystem>
#include <new>
#include <vector>

#include <sys/resource.h>

#include "base/errors.h"
#include "foundation/text/command_line.h"
#include "platform/process_figures.h"
#include "platform/thread.h"
#include "process/identity/process_kind.h"
#include "process/threads/forced_end.h"
#include "tests/support/source_line.h"
#include "tests/support/test_settings.h"
#include "values/lines.h"

using errortolog::ERROR_KIND;

namespace {

// Settings that name the directory for the emergency file.
struct LogDirectory {
    TemporaryDirectory directory;
    TestSettings settings{std::string(TestSettings::installation) + "Log_Dir=\"" + directory.path() + "\"\n"};
    std::string emergency_file = directory / "SimpleWrite_ERROR";
};

volatile std::uintptr_t nowhere = 16; // volatile, so that the optimiser cannot see it

void raise_after_another() {
    errortolog::Record_Adjust_Exception("here", std::make_exception_ptr(errors::END_ERROR("met")));
    throw errors::RANGE_ERROR("too far");
}

void exhaust_memory() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    throw std::bad_alloc(); // because the sanitizers would end a process without memory themselves
#else
    const rlimit limit{std::size_t{1} << 28, std::size_t{1} << 28};
    setrlimit(RLIMIT_AS, &limit);
    while (true) nowhere = reinterpret_cast<std::uintptr_t>(new char[1000]); // the blocks are never released
#endif
}

constexpr int raising_line = __LINE__ + 1;
void go_too_far() { throw errors::RANGE_ERROR("too far"); }

struct Case {
    int line; // the source line to which the report leads; 0: none
    void (*fault)();
    int exit_code;
    const char* shown; // the text on the console
};
const Case cases[] = {
    {raising_line, &go_too_far, 2, "Error message: worker\nException name: RANGE_ERROR\nMessage: too far\n"},
    {__LINE__, [] { static_cast<void>(std::string().at(1)); }, 2, "Exception name: RANGE_ERROR\nMessage: basic_string::at"},
    {0, &raise_after_another, 2, "Message: too far\nExceptionInAdjustOccured: here;END_ERROR;met\n"},
    {0, &exhaust_memory, 11, "Exception name: STORAGE_ERROR\n"},
    {__LINE__, [] { *reinterpret_cast<volatile int*>(nowhere) = 1; }, 2, "Signal: SIGSEGV"},
    {raising_line, []() noexcept { go_too_far(); }, 1, "Exception name: RANGE_ERROR"},
};

void end_with(void (*fault)()) {
    errortolog::Initialize();
    gptask::Start();
    platform::Thread("worker", 0, fault).join();
}

} // namespace

TEST(FatalErrorDeathTest, EveryFaultLeavesItsReport) {
    testing::GTEST_FLAG(death_test_style) = "fast"; // the test reads the files that the process has written
    for (const Case& test : cases) {
        const LogDirectory log;
        EXPECT_EXIT(end_with(test.fault), testing::ExitedWithCode(test.exit_code), test.shown);
        const std::string report = content_of(log.emergency_file);
        EXPECT_NE(report.find(nrcommand_line::Command_Line()), std::string::npos) << report;
        const std::size_t calls = report.find("locations:");
        ASSERT_NE(calls, std::string::npos) << report;
        if (test.line == 0) continue;
        const std::string line = "fatal_report_test.cpp:" + std::to_string(test.line);
        EXPECT_NE(source_lines(report.substr(calls)).find(line), std::string::npos) << report;
    }
}

TEST(FatalErrorDeathTest, TheConsoleHasWhatTheEmergencyFileRefuses) {
    testing::GTEST_FLAG(death_test_style) = "fast";
    const LogDirectory log;
    std::filesystem::create_directory(log.emergency_file);
    EXPECT_EXIT(end_with(&go_too_far), testing::ExitedWithCode(1),
                " is about to terminate.\n.*emergency file.*\n.*Message: too far\n.*--- Process system info ---\n"
                ".*--- Symbolic traceback ---\n");
}

TEST(FatalErrorDeathTest, TheEmergencyFileDoesNotWaitForTheConsole) {
    testing::GTEST_FLAG(death_test_style) = "fast";
    const LogDirectory log;
    const auto stuck = [](std::string_view, cono::Line_Kind, bool, bool, const cono::LineOptions&) noexcept {
        platform::end_process(7);
    };
    EXPECT_EXIT((cono::set_line_writer(stuck), end_with(&go_too_far)), testing::ExitedWithCode(7), "");
    EXPECT_NE(content_of(log.emergency_file).find("Message: too far"), std::string::npos);
}

TEST(FatalErrorDeathTest, OnlyTheFirstOfTwoReports) {
    testing::GTEST_FLAG(death_test_style) = "fast";
    const LogDirectory log;
    EXPECT_EXIT(end_with([] {
                    const platform::Thread second("second", 0, &go_too_far);
                    go_too_far();
                }),
                testing::ExitedWithCode(2), "");
    const std::string report = content_of(log.emergency_file);
    const std::size_t first = report.find("Exception name");
    EXPECT_NE(first, std::string::npos);
    EXPECT_EQ(report.find("Exception name", first + 1), std::string::npos) << report;
}

TEST(ProcessHeader, DescribesTheProcess) {
    prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
    const std::string header = errortolog::Process_Header();
    const std::string stars(67, '*');
    EXPECT_TRUE(header.starts_with(stars + "\n" + stars + "\n** Process: Norda@QUILLON\n** Command Line: ")) << header;
    EXPECT_NE(header.find("\n** Version: V12.00.060-RELEASE\n** Release: A190308060-05\n** Platform: Windows 32bit\n"),
              std::string::npos)
        << header;
    EXPECT_NE(header.find("\n** Uptime: 0 days, 00:00\n** Clock: "), std::string::npos) << header;
}

TEST(ErrorKinds, HaveNamesAndTexts) {
    const std::pair<int, const char*> names[] = {
        {0, ""},    {1, "MAIN_THREAD_CRASH"}, {6, " 6"}, {7, "REPORT_ENGINE_ERROR"}, {11, "STORAGE_ERROR"}, {12, " 12"},
        {-1, "-1"},
    };
    for (const auto& [code, name] : names) EXPECT_EQ(errortolog::Error_Kind_Image(code), name);
    EXPECT_EQ(errortolog::Exit_Error_Text(0), "");
    EXPECT_EQ(errortolog::Exit_Error_Text(3), "Error  3 (KERNEL_ERROR)");
}
