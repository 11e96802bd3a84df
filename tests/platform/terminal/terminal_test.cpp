#include "platform/terminal/terminal.h"

#include <gtest/gtest.h>

#include <csignal>
#include <cstdlib>
#include <string>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/wait.h>
#include <termios.h>
#include <unistd.h>

#include "platform/child_process.h"
#include "tests/support/pseudo_terminal.h"

TEST(Terminal, LetsNoFileTakeThePlaceOfAMissingStream) {
    const auto open_without_streams = [] {
        ::close(platform::standard_input);
        ::close(platform::standard_output);
        platform::replace_missing_streams();
        const int file = ::open("/dev/null", O_RDONLY);
        std::_Exit(file > 2 && platform::read_input(platform::standard_input, 1).empty() ? 0 : 1);
    };
    EXPECT_EXIT(open_without_streams(), testing::ExitedWithCode(0), "");
}

TEST(Terminal, GetsATitleWithoutControlCharacters) {
    const PseudoTerminal terminal;
    if (!terminal) GTEST_SKIP();
    ASSERT_TRUE(platform::is_terminal(terminal.descriptor().number()));
    platform::set_terminal_title(terminal.descriptor().number(), "K\a\033\u009Cotolňa\x7F 1\r\n");
    EXPECT_EQ(terminal.shown(), "\033]0;Kotolňa 1\a");
}

TEST(Terminal, RingsAndIsLeftOnlyWhereThereIsOne) {
    const PseudoTerminal terminal;
    if (!terminal) GTEST_SKIP();
    EXPECT_TRUE(platform::ring_bell(terminal.descriptor().number()));
    EXPECT_EQ(terminal.shown(), "\a");
    EXPECT_FALSE(platform::ring_bell(platform::Descriptor(::open("/dev/null", O_RDWR)).number()));

    const auto leave_twice = [own = terminal.descriptor().number()] {
        if (::setsid() < 0 || ::ioctl(own, TIOCSCTTY, 0) != 0) std::_Exit(2);
        std::_Exit(platform::leave_terminal() && !platform::leave_terminal() ? 0 : 1);
    };
    EXPECT_EXIT(leave_twice(), testing::ExitedWithCode(0), "");
}

TEST(Terminal, DoesNotStopAProcessThatUsesItFromTheBackground) {
    const PseudoTerminal terminal;
    if (!terminal) GTEST_SKIP();
    const auto act_as_shell = [own = terminal.descriptor().number()] {
        if (::setsid() < 0 || ::ioctl(own, TIOCSCTTY, 0) != 0) std::_Exit(2);
        termios settings{}; // as after `stty tostop`
        ::tcgetattr(own, &settings);
        settings.c_lflag |= TOSTOP;
        ::tcsetattr(own, TCSANOW, &settings);
        const pid_t job = ::fork();
        if (job == 0) {
            ::setpgid(0, 0);
            platform::survive_lost_readers();
            platform::write_output(own, "a line");
            std::_Exit(platform::read_input(own, 1).empty() ? 0 : 1);
        }
        int status = 0;
        ::waitpid(job, &status, WUNTRACED);
        if (WIFSTOPPED(status)) ::kill(job, SIGKILL);
        std::_Exit(WIFEXITED(status) ? WEXITSTATUS(status) : 3);
    };
    ASSERT_EXIT(act_as_shell(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(terminal.shown(), "a line");
}

TEST(Terminal, LeavesStartedProgramsTheirSignals) {
    platform::survive_lost_readers();
    std::string ignored;
    platform::ProgramStart start;
    start.words = {"sed", "-n", "s/^SigIgn://p", "/proc/self/status"};
    start.sinks[0] = [&](std::span<const std::uint8_t> bytes) { ignored.append(bytes.begin(), bytes.end()); };
    ASSERT_EQ(platform::ChildProcess(std::move(start)).wait(std::nullopt), 0);
    for (const int signal : {SIGPIPE, SIGTTIN, SIGTTOU, SIGXFSZ})
        EXPECT_EQ(std::stoull(ignored, nullptr, 16) >> (signal - 1) & 1, 0U) << signal;
}
