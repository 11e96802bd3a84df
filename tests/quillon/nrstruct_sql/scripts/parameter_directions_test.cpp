#include "quillon/nrstruct_sql/scripts/parameter_directions.h"

#include <gtest/gtest.h>

#include <vector>

TEST(ProcParameters, AreTheWordsBeforeTheMarkers) {
    using enum procparameters::TDIRECTION;
    struct Case {
        std::string before, after;
        std::vector<procparameters::TDIRECTION> directions;
    };
    const Case cases[] = {
        {"call p(in ?,out ?,inout ?)", "call p(?,?,?)", {INPUT, OUTPUT, INPUT_OUTPUT}},
        {"call p( in ?, out ?, inout ?)", "call p(?,?,?)", {INPUT, OUTPUT, INPUT_OUTPUT}},
        {"? = call p(\u017E, in ?)", "? = call p(\u017E,?)", {INPUT_OUTPUT, INPUT}},
        {"in ?, (IN ?, (in  ?, (in?, begin ?", "in ?, (IN ?, (in  ?, (in?, begin ?", std::vector(5, INPUT_OUTPUT)},
        {"p(in ?, in ?)", "p(?,?)", {INPUT}}, // fewer directions than markers
        {"p(in ?)", "p(?)", {INPUT, OUTPUT}}, // more directions than markers
        {"p('in ?')", "p('in ?')", {INPUT_OUTPUT}},
        {"", "", {}},
    };
    for (const Case& expected : cases) {
        std::string text = expected.before;
        std::vector<procparameters::TDIRECTION> directions(expected.directions.size(), OUTPUT);
        procparameters::Parse(U'?', text, directions);
        EXPECT_EQ(text, expected.after);
        EXPECT_EQ(directions, expected.directions) << expected.before;
    }
}
