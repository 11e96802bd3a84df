#include "messages/records/log_filter.h"

#include <gtest/gtest.h>

using namespace filterproc;

namespace {

sqlrec32::TLOGREC entry() {
    sqlrec32::TLOGREC entry;
    entry.text_2 = "tank7";
    entry.text_5 = "first";
    entry.text_6 = "pump 3";
    entry.text_7 = "short one";
    entry.text_8 = "short two";
    entry.text_9 = "long text";
    return entry;
}

bool passes(const TFILTER& filter, const sqlrec32::TLOGREC& log_entry = entry()) {
    return Matches(log_entry, filter, Compile(filter));
}

TFILTER parsed(std::string_view text) {
    TFILTER filter;
    Parse(filter, text);
    return filter;
}

} // namespace

TEST(Filterproc, TextOfTheFirstTwoConditions) {
    using enum TMODE;
    struct Case {
        std::string_view text, first;
        TMODE first_mode;
        std::string_view second;
        TMODE second_mode;
        std::string_view built;
    };
    const Case cases[] = {
        {"", "", UNUSED, "", UNUSED, "*"},
        {"Tank*", "Tank*", AND, "", UNUSED, "Tank*"},
        {"Tank* OR", "Tank*", AND, "", UNUSED, "Tank*"},
        {"Tank* OR Pump*", "Tank*", OR, "Pump*", OR, "Tank* OR Pump*"},
        {"Tank* AND Pump* OR x", "Tank*", AND, "Pump*", AND, "Tank* AND Pump*"},
        {"* AND Pump*", "", UNUSED, "Pump*", AND, "* AND Pump*"},
        {"* OR Pump*", "", UNUSED, "Pump*", AND, "* AND Pump*"},
        {"Tank* OR *", "Tank*", AND, "", UNUSED, "Tank*"},
        {"Tank* and Pump*", "", UNUSED, "", UNUSED, "*"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.text);
        TFILTER filter = parsed("old OR old");
        filter.patterns[2] = "kept";
        Parse(filter, c.text);
        EXPECT_EQ(filter.patterns[0], c.first);
        EXPECT_EQ(filter.modes[0], c.first_mode);
        EXPECT_EQ(filter.patterns[1], c.second);
        EXPECT_EQ(filter.modes[1], c.second_mode);
        EXPECT_EQ(filter.patterns[2], "kept");
        EXPECT_EQ(Build(filter), c.built);
    }
}

TEST(Filterproc, EachConditionLooksAtItsText) {
    const std::string_view texts[] = {"tank7", "pump 3", "first", "short one", "short two", "long text"};
    for (std::size_t i = 0; i < std::size(texts); ++i) {
        TFILTER filter;
        filter.modes[i] = TMODE::AND;
        filter.patterns[i] = texts[i];
        EXPECT_TRUE(passes(filter)) << i;
        filter.patterns[i] = "!^" + std::string(texts[i]) + "$";
        EXPECT_TRUE(passes(filter)) << i;
        filter.patterns[i] = "!(";
        EXPECT_FALSE(passes(filter)) << i;
        EXPECT_TRUE(Is_Active(filter)) << i;
    }
}

TEST(Filterproc, ConditionsTogether) {
    EXPECT_TRUE(passes(parsed("TANK* OR x")));
    EXPECT_TRUE(passes(parsed("x OR Pump*")));
    EXPECT_FALSE(passes(parsed("x OR y")));
    EXPECT_FALSE(passes(parsed("Tank* AND y")));

    TFILTER mixed = parsed("x OR pump*");
    mixed.modes[2] = TMODE::AND;
    mixed.patterns[2] = "fir?t";
    EXPECT_TRUE(passes(mixed));
    mixed.patterns[2] = "second";
    EXPECT_FALSE(passes(mixed));
}

TEST(Filterproc, Switches) {
    TFILTER filter;
    EXPECT_FALSE(Is_Active(filter));
    EXPECT_TRUE(passes(filter));

    sqlrec32::TLOGREC error = entry();
    error.severity = sqlrec32::TLOGSEVERITY::ERROR;
    error.log_type = sqlrec32::TLOGTYPE::LNK_LOG;
    filter.log_types[3] = false;
    EXPECT_TRUE(Is_Active(filter));
    EXPECT_FALSE(passes(filter, error));
    Parse(filter, "x AND y");
    filter.override_word = 1;
    EXPECT_TRUE(passes(filter, error));
    filter.severities[4] = false;
    EXPECT_FALSE(passes(filter, error));

    // An entry from a peer may contain unknown codes.
    sqlrec32::TLOGREC odd = entry();
    odd.severity = static_cast<sqlrec32::TLOGSEVERITY>(5);
    EXPECT_FALSE(passes({}, odd));
    odd = entry();
    odd.log_type = static_cast<sqlrec32::TLOGTYPE>(10);
    EXPECT_FALSE(passes({}, odd));
}
