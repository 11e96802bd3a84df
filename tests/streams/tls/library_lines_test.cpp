#include "streams/tls/library_lines.h"

#include <gtest/gtest.h>

#include "tests/support/written_lines.h"

TEST(LibraryLines, AreInUtf8AndTracedOnDemand) {
    const WrittenLines written;
    ssl::put_information("before");
    ssl::trace = true;
    ssl::put_information("\xE1");
    ssl::trace = false;
    ssl::put_error("no key");
    EXPECT_EQ(written.take(), (std::vector<std::string>{"I á", "E SSL Error:no key"}));
}
