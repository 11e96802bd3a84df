// Scripts that set savepoints, go back to them or end transactions by themselves, with all kinds of requests. This must not
// harm the clients that share their database connection, and no commit may be reported for work that is lost. The tests read
// the table with the database's own client.
#include <string>

#include "tests/program/database_run.h"

using namespace std::string_literals;

namespace {

struct Savepoints : DatabaseRun, testing::WithParamInterface<Engine> {
    Savepoints() : DatabaseRun(GetParam()) {
        database.client("CREATE TABLE t (v INTEGER PRIMARY KEY); INSERT INTO t VALUES (1);");
        run("database PLANT " + database.data_source() + " NTC=1");
        run("structure ROW v:INT");
        run("table T PLANT ROW " + table("t"));
    }

    // Executes the statements in this order. After "!", a statement must be refused by the database.
    void execute(const std::string& road, std::initializer_list<std::string> statements) {
        for (const std::string& statement : statements) {
            const bool is_refused = statement[0] == '!';
            const std::string outcome = run(road + statement.substr(is_refused)).outcome;
            EXPECT_EQ(outcome.substr(0, is_refused ? 19 : 2), is_refused ? "TR_ERROR ODBC_ERROR" : "OK")
                << road << statement << ": " << outcome;
        }
    }
    std::string rows() const { return database.client("SELECT v FROM t ORDER BY v;"); }
    bool is(Engine engine) const { return database.engine() == engine; }
};
INSTANTIATE_TEST_SUITE_P(, Savepoints, testing::ValuesIn(engines), engine_name);

struct SavepointsOfSqlite : Savepoints {};
INSTANTIATE_TEST_SUITE_P(, SavepointsOfSqlite, testing::Values(Engine::sqlite), engine_name);

} // namespace

TEST_P(Savepoints, AWrongOneHarmsNoOtherClient) {
    expect({{"connect reader PLANT", "OK"},
            {"insert T (2), (3), (4), (5), (6), (7), (8)", "OK"},
            {"prepare reader INT SELECT v FROM t WHERE v > #PAR# ORDER BY v", "OK"},
            {"bind reader (0)", "OK"},
            {"connect c PLANT", "OK"}});
    int next_row = 0;
    for (const std::string road : {"execute c ", "select PLANT INT ", "prepare c INT "}) {
        execute(road, {"SAVEPOINT s", "!ROLLBACK TO SAVEPOINT s", "!RELEASE SAVEPOINT s"});
        if (is(Engine::postgresql))
            execute(road, {"!COMMIT PREPARED 'p'", "!ROLLBACK PREPARED 'p'", "!SAVEPOINT s; SELECT 1/0"});
        expect({{"fetch reader 1", "OK\n" + std::to_string(++next_row)}});
    }
    expect({{"bind reader (7)", "OK"}, {"fetch reader 2", "OK\n8"}});
}

TEST_P(SavepointsOfSqlite, ARowThatEndsTheTransactionHarmsNoOtherClient) {
    database.client("CREATE TRIGGER never BEFORE INSERT ON t WHEN NEW.v < 0 BEGIN SELECT RAISE(ROLLBACK, 'negative'); END;");
    expect({{"connect reader PLANT", "OK"},
            {"prepare reader INT SELECT v FROM t WHERE v = #PAR#", "OK"},
            {"connect c PLANT", "OK"}});
    for (const std::string road : {"execute c ", "select PLANT INT ", "prepare c INT "}) {
        execute(road, {"!INSERT OR ROLLBACK INTO t VALUES (1)", "!INSERT INTO t VALUES (-1)"});
        expect({{"bind reader (1)", "OK"}, {"fetch reader 2", "OK\n1"}});
    }
    EXPECT_NE(run("insert T (2), (-1)").outcome, "OK");
    expect({{"bind reader (1)", "OK"}, {"fetch reader 2", "OK\n1"}});
    EXPECT_EQ(rows(), "1\n");
}

// PostgreSQL loses the work before a wrong savepoint. The other databases keep it.
TEST_P(Savepoints, AWrongOneIsNoSilentLossOfATransaction) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    for (const std::string road : {"execute in ", "select PLANT@t INT ", "prepare in INT "}) {
        SCOPED_TRACE(road);
        for (const std::string wrong : {"!ROLLBACK TO SAVEPOINT wrong", "!RELEASE SAVEPOINT wrong"}) {
            execute(road, {wrong}); // there is no work that could be lost
            expect({{"insert T@t (2)", "OK"}, {"commit t", "OK"}});
            EXPECT_EQ(rows(), "1\n2\n");

            expect({{"delete T@t (2)", "OK"}});
            execute(road, {wrong});
            expect({{"insert T@t (3)", "OK"}});
            const std::string outcome = run("commit t").outcome;
            EXPECT_EQ(outcome == "OK", !is(Engine::postgresql)) << outcome;
            EXPECT_EQ(rows(), is(Engine::postgresql) ? "1\n2\n" : "1\n3\n");

            expect({{"delete T@t where v > 1", "OK"}});
            execute(road, {wrong});
            expect({{"rollback t", "OK"}, {"delete T@t where v > 1", "OK"}, {"commit t", "OK"}});
            EXPECT_EQ(rows(), "1\n");
        }
    }
}

TEST_P(Savepoints, HoldWhatCameBeforeThem) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"read T@t", "OK\n1"}, {"commit t", "OK"}});
    for (const std::string road : {"execute in ", "select PLANT@t INT ", "prepare in INT "}) {
        SCOPED_TRACE(road);
        execute(road, {"/* first */ SAVEPOINT s", "!INSERT INTO t VALUES (1)", "ROLLBACK TO SAVEPOINT s",
                       "INSERT INTO t VALUES (2)"});
        expect({{"commit t", "OK"}});
        EXPECT_EQ(rows(), "1\n2\n");

        execute(road, {"INSERT INTO t VALUES (3)", "!INSERT INTO t VALUES (3)", "SAVEPOINT a", "INSERT INTO t VALUES (4)",
                       "ROLLBACK TO SAVEPOINT a", "INSERT INTO t VALUES (5)", "RELEASE SAVEPOINT a",
                       "!INSERT INTO t VALUES (5)", "INSERT INTO t VALUES (6)"});
        expect({{"commit t", "OK"}});
        EXPECT_EQ(rows(), "1\n2\n3\n5\n6\n");
        execute(road, {"DELETE FROM t WHERE v > 1"});
        expect({{"commit t", "OK"}});
    }
}

// The script has no transaction that it could end.
TEST_P(Savepoints, TheNextClientIsServedAfterACommit) {
    expect({{"connect other PLANT", "OK"}, {"connect c PLANT", "OK"}});
    for (const std::string road : {"select PLANT INT ", "prepare c INT ", "execute c "}) {
        for (const std::string end : {"COMMIT", "ROLLBACK"}) {
            SCOPED_TRACE(road + end);
            execute(road, {end});
            if (is(Engine::postgresql)) // the driver gives the name of such a statement to a later one
                expect({{"select PLANT INT SELECT COUNT(*) FROM pg_prepared_statements", "OK\n0"}});
            for (int turn = 0; turn < 3; ++turn) {
                expect({{"prepare other INT SELECT v FROM t WHERE v = #PAR#", "OK"},
                        {"bind other (1)", "OK"},
                        {"fetch other 2", "OK\n1"},
                        {"select PLANT INT SELECT v FROM t", "OK\n1"},
                        {"read T", "OK\n1"}});
            }
            run("free other");
        }
    }
}
