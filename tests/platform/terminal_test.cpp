#include "platform/terminal.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdlib>

#include <fcntl.h>

#include "platform/descriptor.h"

TEST(Terminal, GetsATitleWithoutControlCharacters) {
    const platform::Descriptor reader(posix_openpt(O_RDWR | O_NOCTTY));
    ASSERT_EQ(grantpt(reader.number()), 0);
    ASSERT_EQ(unlockpt(reader.number()), 0);
    const platform::Descriptor terminal(::open(ptsname(reader.number()), O_RDWR | O_NOCTTY));
    ASSERT_TRUE(platform::is_terminal(terminal.number()));

    platform::set_terminal_title(terminal.number(), "K\a\033\u009Cotolňa\x7F 1\r\n");
    std::array<char, 100> text{};
    const ssize_t length = read(reader.number(), text.data(), text.size());
    EXPECT_EQ(std::string_view(text.data(), static_cast<std::size_t>(std::max<ssize_t>(length, 0))), "\033]0;Kotolňa 1\a");
}
