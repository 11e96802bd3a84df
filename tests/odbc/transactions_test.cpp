// When a request has succeeded, other connections see its changes. When it has failed, nothing is changed.
#include <gtest/gtest.h>

#include "tests/odbc/script.h"

using namespace nrstruct_sql;
using enum global::TUNIVALKIND;

class Transactions : public testing::TestWithParam<Engine> {
protected:
    Transactions() {
        database_.client("CREATE TABLE t (a INTEGER PRIMARY KEY, b INTEGER); INSERT INTO t VALUES (1, 0), (2, 0);");
    }

    std::string rows() const { return database_.client("SELECT a, b FROM t ORDER BY a;"); }

    static bool insert(Script& script, const Table& keys) {
        global::TUNIVAL values = record_of(keys);
        return ExecProc("INSERT INTO t VALUES (in ?, 9)", values, script.connection, script.caller);
    }

    const TestDatabase database_{GetParam()};
};

TEST_P(Transactions, KeepWhatWasPreparedOrBound) {
    {
        Script script(database_);
        EXPECT_TRUE(script.prepare("UPDATE t SET b = 1 WHERE a = 1"));
        EXPECT_TRUE(script.prepare("UPDATE t SET b = #PAR# WHERE a = 2", {}, true));
        EXPECT_TRUE(script.bind({value(INT, 2)}));
        EXPECT_EQ(rows(), "1|1\n2|2\n");
        if (GetParam() == Engine::postgresql) {
            EXPECT_TRUE(script.prepare("INSERT INTO t VALUES (3, 3) RETURNING a", {INT}));
            EXPECT_EQ(shown(script.fetch(10).rows), expected({{value(INT, 3)}}));
        }
        CloseDatabase(script.connection, true);
    }
    EXPECT_EQ(rows(), GetParam() == Engine::postgresql ? "1|1\n2|2\n3|3\n" : "1|1\n2|2\n");
}

TEST_P(Transactions, TakeBackAllRowsOfAFailedCall) {
    const WrittenLines lines;
    Script script(database_);
    EXPECT_FALSE(insert(script, {{value(INT, 3)}, {value(INT, 4)}, {value(INT, 1)}}));
    EXPECT_TRUE(insert(script, {{value(INT, 5)}}));
    EXPECT_EQ(rows(), "1|0\n2|0\n5|9\n");
}

TEST_P(Transactions, AreTheClientsWithoutAutoCommit) {
    Script script(database_);
    script.connection.auto_commit = false;
    EXPECT_TRUE(insert(script, {{value(INT, 3)}}));
    EXPECT_TRUE(script.prepare("UPDATE t SET b = 1 WHERE a = 1"));
    EXPECT_TRUE(script.prepare("UPDATE t SET b = #PAR#", {}, true));
    EXPECT_TRUE(script.bind({value(INT, 7)}));
    EXPECT_EQ(rows(), "1|0\n2|0\n");
    Rollback(script.connection);
    EXPECT_EQ(rows(), "1|0\n2|0\n");
}

INSTANTIATE_TEST_SUITE_P(, Transactions, testing::ValuesIn(engines), engine_name);
