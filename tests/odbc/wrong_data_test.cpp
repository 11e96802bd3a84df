// What the system cannot hold is an error that says why, never another value, and the connection goes on.
#include <gtest/gtest.h>

#include "process/threadvalue.h"
#include "tests/odbc/script.h"

using namespace nrstruct_sql;
using global::TUNIVALKIND;
using enum TUNIVALKIND;

class WrongData : public testing::TestWithParam<Engine> {};

TEST_P(WrongData, IsAnErrorThatSaysWhereAndWhy) {
    struct Case {
        const char* expression;
        TUNIVALKIND kind;
        const char* reason;
    };
    const char* const time = GetParam() == Engine::sqlite    ? "'9999-12-31 00:00:00'"
                             : GetParam() == Engine::mariadb ? "CAST('9999-12-31 00:00:00' AS DATETIME)"
                                                             : "CAST('9999-12-31 00:00:00' AS TIMESTAMP)";
    const Case cases[] = {
        {"5000000000", INT, "integer beyond 32 bits: 5000000000"},
        {"3", BO, "no Boolean: 3"},
        {time, TMA, "time 9999-12-31 00:00:00: date outside the calendar"},
    };
    const TestDatabase database(GetParam());
    Script script(database);
    for (const Case& wrong : cases) {
        SCOPED_TRACE(wrong.expression);
        const WrittenLines lines;
        threadvalue::SQLERROR_ATTRIBUTE = 0;
        ASSERT_TRUE(script.prepare("SELECT 'good', 1", {TXT, INT}));
        EXPECT_EQ(shown(script.fetch(10).rows), expected({{value("good"), value(INT, 1)}}));

        ASSERT_TRUE(script.prepare("SELECT 'bad', " + std::string(wrong.expression), {TXT, wrong.kind}));
        EXPECT_FALSE(script.fetch(10).success);
        const std::string text = "[FetchSqlStmt] row 1, column 2: " + std::string(wrong.reason);
        EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70000);
        EXPECT_EQ(threadvalue_errormsg::SQLERROR_ATTRIBUTE, text);
        EXPECT_EQ(WrittenLines::take(), (std::vector<std::string>{"E *** Error in ", "E fetching", "E " + text}));
    }
}

INSTANTIATE_TEST_SUITE_P(, WrongData, testing::ValuesIn(engines), engine_name);
