#include "foundation/text/help_sources.h"

#include <gtest/gtest.h>

using namespace html_types;

TEST(HtmlTypes, KindsAndTheirNames) {
    EXPECT_EQ(Value("helpfilechm"), HELP_KIND::HelpFileChm);
    EXPECT_EQ(Value("HelpLocalAnyPath"), HELP_KIND{9});
    EXPECT_EQ(Value("HelpFile"), HELP_KIND::NoHelp);
    EXPECT_EQ(Value(""), HELP_KIND::NoHelp);
    EXPECT_EQ(enumeration::image(HELP_KIND{4}), "HelpWebServerConfluence");
}
