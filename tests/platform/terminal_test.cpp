#include "platform/terminal.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include <fcntl.h>
#include <unistd.h>

#include "tests/platform/pseudo_terminal.h"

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
