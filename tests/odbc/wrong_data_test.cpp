// A value that the system cannot represent must cause an error that names the reason, and never a different value. The
// connection must stay usable.
#include <gtest/gtest.h>
#include <optional>

#include "process/threads/last_sql_error.h"
#include "tests/odbc/script.h"
#include "values/nrcalendar/odbc_times.h"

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

TEST_P(WrongData, OfAnotherTypeIsConvertedRightlyOrNotAtAll) {
    using enum Engine;
    const global::TUNIVAL error;
    const auto at = [](SQLUINTEGER milliseconds) {
        return value(TMA, nrcalendar::odbc::From_Timestamp({2024, 1, 2, 3, 4, 5, milliseconds * 1'000'000}));
    };
    const struct {
        std::optional<Engine> only;
        std::string type, stored;
        TUNIVALKIND kind;
        global::TUNIVAL read;
    } cases[] = {
        {{}, "REAL", "1234567", INT, value(INT, 1234567)},
        {{}, "DOUBLE PRECISION", "2.5e15", INT, error},
        {{}, "NUMERIC(10,3)", "-20.7", INT, value(INT, -20)},
        {{}, "NUMERIC(10,3)", "0.5", BO, error},
        {{}, "INTEGER", "20240102", TMA, error},
        {{}, "DATE", "'2024-01-02'", RE, error},
        {{}, "TIME", "'01:30:00'", TMR, value(TMR, 5400)},
        {{}, "CHAR(100)", "'1.5e3'", INT, value(INT, 1500)},
        {{}, "TEXT", "'12abc'", RE, error},
        {{}, "TEXT", "''", INT, null(INT)},
        {{}, "TEXT", "'2024-01-02 03:04:05'", TMA, at(0)},
        {{}, "TEXT", "'2024-01-02T05:34:05.678+02:30'", TMA, at(678)},
        {{}, "TEXT", "'2024-02-31 03:04:05'", TMA, error},
        {sqlite, "TIMESTAMP", "'2024-01-02 03:04:05.678'", TMA, at(678)},
        {sqlite, "INTEGER", "'abc'", INT, error},
        {postgresql, "INTERVAL", "'2 days -01:30:00.5'", TMR, value(TMR, 167399.5)},
        {postgresql, "INTERVAL", "'1 month'", TMR, error},
        {postgresql, "DATE", "'infinity'", TMA, error},
        {mariadb, "BIGINT UNSIGNED", "18446744073709551615", INT, error},
        {mariadb, "BIT(1)", "1", BO, value(BO, 1)},
        {mariadb, "BIT(1)", "1", RE, value(RE, 1)},
        {mariadb, "BIT(8)", "49", INT, error},
    };
    const WrittenLines lines;
    const TestDatabase database(GetParam());
    Script script(database);
    script.connection.utc = true;
    script.connection.utc_offset = 0;
    for (const auto& [only, type, stored, kind, read] : cases) {
        if (only && only != GetParam()) continue;
        SCOPED_TRACE(type + " " + stored);
        ASSERT_TRUE(script.prepare("CREATE TABLE t (x " + type + ")") &&
                    script.prepare("INSERT INTO t VALUES (" + stored + ")"));
        ASSERT_TRUE(script.prepare(GetParam() == sqlite ? "SELECT max(x) FROM t" : "SELECT x FROM t", {kind}));
        const FetchedRows fetched = script.fetch(1);
        EXPECT_EQ(fetched.success, read.kind() != NAN_);
        EXPECT_EQ(shown(fetched.rows), read.kind() == NAN_ ? expected({}) : expected({{read}}));
        ASSERT_TRUE(script.prepare("DROP TABLE t"));
    }
}

INSTANTIATE_TEST_SUITE_P(, WrongData, testing::ValuesIn(engines), engine_name);
