// When a request has succeeded, other connections see its changes. When it has failed, nothing is changed.
#include <gtest/gtest.h>

#include "quillon/nrstruct_sql/direct.h"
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

struct TransactionsOfPostgresql : Transactions {};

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

// PostgreSQL's driver reports the commit of an aborted transaction as successful. When another statement fails in it, the
// driver rolls it back and begins a new one.
TEST_P(Transactions, AreNotCommittedWhenTheyWereAbortedUnnoticed) {
    const bool is_aborted = GetParam() == Engine::postgresql;
    for (const bool is_probed : {false, true}) {
        const WrittenLines lines;
        Script script(database_);
        script.connection.auto_commit = false;
        EXPECT_TRUE(insert(script, {{value(INT, 3)}}));
        Statement unnoticed;
        ASSERT_EQ(MyAllocStmt(script.connection, unnoticed), SQL_SUCCESS);
        EXPECT_EQ(SQLExecDirectW(unnoticed.handle(), WideText("ROLLBACK TO SAVEPOINT wrong").data(), SQL_NTS), SQL_ERROR);
        if (is_probed) {
            EXPECT_FALSE(IsConnectionBroken(script.connection));
            EXPECT_TRUE(insert(script, {{value(INT, 4)}}));
        }
        EXPECT_EQ(Commit(script.connection), !is_aborted);
        EXPECT_EQ(rows(), is_aborted ? "1|0\n2|0\n" : is_probed ? "1|0\n2|0\n3|9\n4|9\n" : "1|0\n2|0\n3|9\n");
        EXPECT_TRUE(insert(script, {{value(INT, 5)}}) && Commit(script.connection));
        EXPECT_NE(rows().find("5|9\n"), std::string::npos);
        database_.client("DELETE FROM t WHERE a > 2;");
    }
}

// When such a statement fails, PostgreSQL's driver rolls back the client's work, and the next statement begins another
// transaction. A cancelled statement does the same; here, a missing right and a syntax error take its place.
TEST_P(TransactionsOfPostgresql, AreNotCommittedWhenAStatementOfQuillonItselfHasLostTheirWork) {
    database_.client("REVOKE EXECUTE ON FUNCTION pg_catalog.statement_timestamp() FROM PUBLIC;");
    const WrittenLines lines;
    Script script(database_);
    script.connection.auto_commit = false;
    const auto is_committed_after = [&](const std::vector<std::string>& texts, bool fails_itself) {
        EXPECT_TRUE(insert(script, {{value(INT, 3)}}));
        for (const std::string& text : texts) EXPECT_TRUE(ExecDirect(text, script.connection, script.caller).success) << text;
        Statement unreported;
        EXPECT_EQ(MyAllocStmt(script.connection, unreported), SQL_SUCCESS);
        const SQLRETURN executed = unreported.execute(SqlText(fails_itself ? "SELEKT 1" : "SELECT 1"));
        EXPECT_EQ(executed, fails_itself ? SQL_ERROR : SQL_SUCCESS);
        EXPECT_TRUE(insert(script, {{value(INT, 4)}}));
        return Commit(script.connection);
    };
    EXPECT_FALSE(is_committed_after({}, true));
    // After the last text, Quillon asks whether the transaction is still the same one.
    EXPECT_FALSE(is_committed_after({"SET LOCAL ROLE pg_monitor", "SAVEPOINT a", "ROLLBACK TO SAVEPOINT a"}, false));
    EXPECT_EQ(rows(), "1|0\n2|0\n");
    EXPECT_TRUE(is_committed_after({"SAVEPOINT a", "ROLLBACK TO SAVEPOINT a"}, false));
    EXPECT_EQ(rows(), "1|0\n2|0\n3|9\n4|9\n");
}

// The statements for the trigger's remark are those of PostgreSQL.
TEST_P(TransactionsOfPostgresql, AreCommittedWithARemark) {
    database_.client("CREATE FUNCTION remark() RETURNS TRIGGER LANGUAGE plpgsql AS $$ BEGIN RAISE WARNING 'late'; RETURN NULL; "
                     "END $$; CREATE CONSTRAINT TRIGGER late AFTER INSERT ON t DEFERRABLE INITIALLY DEFERRED FOR EACH ROW "
                     "EXECUTE FUNCTION remark();");
    const WrittenLines lines;
    Script script(database_);
    EXPECT_TRUE(insert(script, {{value(INT, 3)}}));
    EXPECT_EQ(rows(), "1|0\n2|0\n3|9\n");
    EXPECT_FALSE(script.connection.broken);
}

INSTANTIATE_TEST_SUITE_P(, Transactions, testing::ValuesIn(engines), engine_name);
INSTANTIATE_TEST_SUITE_P(, TransactionsOfPostgresql, testing::Values(Engine::postgresql), engine_name);
