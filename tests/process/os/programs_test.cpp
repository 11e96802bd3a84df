#include "process/os/programs.h"

#include <gtest/gtest.h>

#include <csignal>
#include <thread>

#include <fcntl.h>
#include <sys/wait.h>

#include "tests/support/temporary_directory.h"

using controlledblob::CBLOB;
using os_services_exec::EXEC_STATUS;
using os_services_exec::Execute;
using os_services_exec::Execute_With_Timeout;
using os_services_windows::Process_Exists;
using os_services_windows::Wait_For_Process;

namespace {

std::string text_in(const CBLOB& blob) { return {reinterpret_cast<const char*>(blob.bytes().data()), blob.bytes().size()}; }

struct Captured {
    std::int32_t code;
    std::string output;
    std::string errors;
};
Captured run(const std::string& command_line, const std::string& directory = {}) {
    CBLOB output, errors;
    const std::int32_t code =
        Execute({.Command_Line = command_line, .Wait = true, .Directory = directory, .Output = &output, .Errors = &errors});
    return {code, text_in(output), text_in(errors)};
}

// Waits until an ended program has been removed from the process table.
void expect_collected(std::int32_t id) {
    while (Process_Exists(id)) std::this_thread::yield();
}

} // namespace

TEST(Exec, GivesOutputAndExitCode) {
    const TemporaryDirectory directory;
    directory.file("here", "");
    const struct {
        std::string command_line;
        Captured expected;
    } cases[]{
        {"sh -c \"echo out; echo err >&2; exit 7\"", {7, "out\n", "err\n"}},
        {"sh -c \"kill -9 $$\"", {137, "", ""}},
        {"printf \"%s|\" a\"b c\"d  \"\" 'e f'", {0, "ab cd||'e|f'|", ""}},
        {"cat", {0, "", ""}}, // the input is empty
        {"ls", {0, "here\n", ""}},
        {"/no/such/program", {2, "", ""}},
        {"", {2, "", ""}},
    };
    for (const auto& [command_line, expected] : cases) {
        const Captured result = run(command_line, directory.path());
        EXPECT_EQ(result.code, expected.code) << command_line;
        EXPECT_EQ(result.output, expected.output) << command_line;
        EXPECT_EQ(result.errors, expected.errors) << command_line;
    }
}

TEST(Exec, CapturesTenMegabytesFromEachOutput) {
    constexpr std::string_view line = "0123456789\n";
    const std::string write = "yes 0123456789 | head -c 11000000";
    const Captured result = run("sh -c \"" + write + "; " + write + " >&2; exit 3\"");
    EXPECT_EQ(result.code, 3);
    for (const std::string_view captured : {std::string_view(result.output), std::string_view(result.errors)}) {
        ASSERT_EQ(captured.size(), 11'000'000u);
        EXPECT_TRUE(captured.starts_with(line));
        EXPECT_TRUE(captured.substr(line.size()) == captured.substr(0, captured.size() - line.size())); // repeats the line
    }
}

TEST(Exec, DoesNotWaitForWhatTheProgramLeavesBehind) {
    const Captured result = run("sh -c \"sleep 60 & echo $!\"");
    const std::int32_t left = std::stoi(result.output);
    EXPECT_TRUE(Process_Exists(left));
    kill(left, SIGKILL);
}

TEST(Exec, GivesOnlyTheStandardStreams) {
    std::vector<platform::Descriptor> open_files;
    for (int i = 0; i < 50; ++i) open_files.emplace_back(::open("/dev/null", O_RDONLY)); // inheritable
    EXPECT_EQ(run("ls /proc/self/fd").output, "0\n1\n2\n3\n");                           // 3 is the directory that `ls` reads
}

TEST(Exec, CollectsAProgramThatNobodyWaitsFor) {
    const std::int32_t id = Execute({.Command_Line = "sleep 0.01", .Return_Process_Id = true});
    ASSERT_GT(id, 0);
    expect_collected(id);
    EXPECT_FALSE(Wait_For_Process(id));
    EXPECT_EQ(Execute({.Command_Line = "true"}), 0);
    EXPECT_EQ(Execute({.Command_Line = "/no/such/program"}), 2);
    EXPECT_EQ(Execute({.Command_Line = "/no/such/program", .Return_Process_Id = true}), 0);
}

TEST(Exec, EndsAProgramAfterTheTimeOut) {
    const auto finished = Execute_With_Timeout("sh -c \"exit 5\"", false, "", false, 60'000, true);
    EXPECT_EQ(finished.Status, EXEC_STATUS::EXEC_FINISHED);
    EXPECT_EQ(finished.Result, 5);

    const auto ended = Execute_With_Timeout("sleep 60", false, "", false, 50, true);
    EXPECT_EQ(ended.Status, EXEC_STATUS::EXEC_TIMED_OUT);
    EXPECT_EQ(ended.Result, -1);

    const auto going_on = Execute_With_Timeout("sleep 60", true, "", true, 1, false);
    EXPECT_EQ(going_on.Status, EXEC_STATUS::EXEC_TIMED_OUT);
    EXPECT_TRUE(Process_Exists(going_on.Result));
    kill(going_on.Result, SIGKILL);
    expect_collected(going_on.Result);

    EXPECT_EQ(Execute_With_Timeout("/no/such/program", false, "", false, 0, true).Status, EXEC_STATUS::EXEC_NOT_STARTED);
    EXPECT_THROW(Execute_With_Timeout("true", false, "", false, -1, true), errors::RANGE_ERROR);
    while (waitpid(-1, nullptr, WNOHANG) == 0) std::this_thread::yield();
    EXPECT_EQ(errno, ECHILD); // no zombie process is left
}

TEST(Exec, StartsWithGivenHandles) {
    const TemporaryDirectory directory;
    const platform::Descriptor input(::open(directory.file("in", "1\n").c_str(), O_RDONLY));
    const platform::Descriptor output(::open(directory.file("out", "").c_str(), O_WRONLY | O_APPEND));
    const auto started = os_services_windows::Start_Process_With_Handles({input.number(), -1, -1, output.number()},
                                                                         "sh -c \"cat; echo 2; echo 3 >&2\"");
    ASSERT_GT(started.Process_Id, 0);
    expect_collected(started.Process_Id);
    EXPECT_EQ(content_of(directory / "out"), "1\n2\n3\n");

    const auto refused = os_services_windows::Start_Process({"operator", "", "secret"}, "", "true", "", false);
    EXPECT_EQ(refused.Process_Id, 0);
    EXPECT_NE(refused.Error, 0);
}
