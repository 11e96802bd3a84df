// A pseudo-terminal for a test. A minimal system may not provide one: `if (!terminal) GTEST_SKIP();`.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <string>

#include <fcntl.h>
#include <unistd.h>

#include "platform/descriptor.h"

class PseudoTerminal {
public:
    PseudoTerminal() {
        if (grantpt(screen_.number()) != 0 || unlockpt(screen_.number()) != 0) return;
        terminal_ = platform::Descriptor(::open(ptsname(screen_.number()), O_RDWR | O_NOCTTY));
    }

    explicit operator bool() const { return static_cast<bool>(terminal_); }
    // The side that the tested program uses as its terminal.
    const platform::Descriptor& descriptor() const { return terminal_; }
    // The text that has been written to the terminal since the last call.
    std::string shown() const {
        std::string text(1000, '\0');
        text.resize(static_cast<std::size_t>(std::max<ssize_t>(::read(screen_.number(), text.data(), text.size()), 0)));
        return text;
    }

private:
    platform::Descriptor screen_{posix_openpt(O_RDWR | O_NOCTTY)};
    platform::Descriptor terminal_;
};
