#include "quillon/nrstruct_sql/direct.h"

#include <gtest/gtest.h>

#include "console/monitors/database_trace.h"
#include "process/diagnostics/debug_categories.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"

using namespace nrstruct_sql;
using Lines = std::vector<std::string>;

TEST(ExecDirect, TellsHowManyRowsHaveChanged) {
    const std::pair<std::string, std::int64_t> cases[] = {
        {"answer SQLExecDirectW SUCCESS\ncount 3\n", 3},
        {"answer SQLExecDirectW INFO 01000 0 remark\ncount 5000000000\n", 5'000'000'000},
        {"answer SQLExecDirectW NO_DATA\n", 0},
    };
    for (const auto& [script, rows] : cases) {
        const WrittenLines lines;
        const ScriptedDriver driver;
        WorkerAtWork worker;
        driver.calls();
        driver.add(script);
        const ExecDirectResult result = ExecDirect("UPDATE t", worker.connection, worker.caller);
        EXPECT_EQ(result.rows, rows);
        EXPECT_TRUE(result.success);
        EXPECT_EQ(worker.connection.position, D_EXECDIRECT(11));
        EXPECT_EQ(driver.calls({"SQLFreeHandle", "SQLEndTran"}), (Lines{"SQLFreeHandle STMT", "SQLEndTran COMMIT"}));
        EXPECT_EQ(WrittenLines::take(), Lines{});
    }
}

// The facts of a driver that is not available for tests: MariaDB's, with a MySQL server.
TEST(ExecDirect, LooksForNoFurtherResultWhereTheDriverExpectsTooMany) {
    const ScriptedDriver driver("name MySQL\ndriver libmaodbc.so\n");
    WorkerAtWork worker;
    driver.calls();
    EXPECT_TRUE(ExecDirect("UPDATE t", worker.connection, worker.caller).success);
    EXPECT_EQ(driver.calls({"SQLExec", "SQLMoreResults"}), Lines{"SQLExecute"});
}

// PostgreSQL's driver has not removed a statement from the server, and gives its name to each new one at the same address.
TEST(ExecDirect, ClosesASessionThatRefusesTheDriversOwnNames) {
    for (const bool is_the_drivers : {true, false}) {
        const WrittenLines lines;
        const ScriptedDriver driver("name PostgreSQL\ndriver psqlodbcw.so\n");
        WorkerAtWork worker;
        driver.add("answer SQLExecDirectW ERROR 42P05 1 prepared statement \"" +
                   std::string(is_the_drivers ? "_PLAN0x55e9127a75c0" : "p") + "\" already exists\n");
        EXPECT_FALSE(ExecDirect("UPDATE t", worker.connection, worker.caller).success);
        EXPECT_EQ(Is_Not_Open(worker.connection), is_the_drivers);
    }
}

// Each step fails in two ways: with an error on a working connection, and because the connection breaks.
TEST(ExecDirect, LeavesNothingBehindWhenAStepFails) {
    struct Case {
        const char* function;
        std::int64_t rows;
        const char* last_error;
        bool asks_for_repair;
        int position; // after an error on a working connection
    };
    const Case cases[] = {
        {"SQLAllocHandle", 0, "[ExecDirect] SqlAllocStmt", true, 1},
        {"SQLExecDirectW", 0, "[ExecDirect] SQLExecDirect: UPDATE t", false, 3},
        {"SQLRowCount", -1, "[ExecDirect] CountRecord: UPDATE t", false, 3},
    };
    for (const Case& expected : cases) {
        for (const bool breaks : {false, true}) {
            SCOPED_TRACE(std::string(expected.function) + (breaks ? " breaks" : " fails"));
            const WrittenLines lines;
            const SentReports sent;
            const ScriptedDriver driver;
            WorkerAtWork worker;
            worker.caller.debug_message = true;
            driver.add("answer " + std::string(expected.function) + (breaks ? " DEAD" : " ERROR") + " HY000 -5 no luck\n");

            const ExecDirectResult result = ExecDirect("UPDATE t", worker.connection, worker.caller);
            EXPECT_EQ(result.rows, expected.rows);
            EXPECT_FALSE(result.success);
            const Lines calls = driver.calls();
            EXPECT_EQ(std::ranges::count(calls, "SQLAllocHandle STMT"), std::ranges::count(calls, "SQLFreeHandle STMT"));
            EXPECT_EQ(worker.asked.size(), expected.asks_for_repair ? 1u : 0u);
            EXPECT_EQ(WrittenLines::take(), (Lines{"E *** Error in ", "E " + std::string(expected.last_error), "E the request",
                                                   "E (HY000)no luck ErrorCode=-5"}));
            EXPECT_EQ(SentReports::take().size(), 2u);
            EXPECT_TRUE(worker.connection.broken);
            EXPECT_EQ(worker.connection.connected, !breaks);
            EXPECT_EQ(worker.connection.position, D_EXECDIRECT(breaks ? 5 : expected.position));

            EXPECT_TRUE(!breaks || OpenDatabase("scripted", worker.connection, "", "", "", true));
            EXPECT_TRUE(ExecDirect("UPDATE t", worker.connection, worker.caller).success);
        }
    }
}

TEST(ExecDirect, AllocatesAgainAfterARepair) {
    const ScriptedDriver driver;
    WorkerAtWork worker;
    worker.repairs = 1;
    driver.add("answer SQLAllocHandle DEAD\n");
    EXPECT_TRUE(ExecDirect("UPDATE t", worker.connection, worker.caller).success);
    EXPECT_EQ(worker.asked, Lines{"[ExecDirect] SqlAllocStmt (connection)"});
    EXPECT_EQ(driver.calls({"SQLExecDirectW"}), Lines{"SQLExecDirectW UPDATE t"});
}

// For such a driver, a preparation costs another round trip.
TEST(ExecDirect, PreparesOnlyWhatCanCrashTheDriver) {
    const ScriptedDriver driver;
    WorkerAtWork worker;
    worker.connection.driver.crashes_in_direct_execution = true;
    for (const std::string text : {"SELECT f()", "(WITH a AS (SELECT f()) SELECT 1 FROM a)", "CALL p('%')", "CALL p(f())",
                                   "CALL p('\\', f())", "CALL p(NEXT VALUE FOR s)", "SHOW TABLES"}) {
        driver.calls();
        EXPECT_TRUE(ExecDirect(text, worker.connection, worker.caller).success);
        EXPECT_EQ(driver.calls({"SQLPrepareW", "SQLExec"}), (Lines{"SQLPrepareW " + text, "SQLExecute"}));
    }
    for (const std::string text : {"{CALL p(1, '(')}", "SHOW SESSION STATUS WHERE Variable_name RLIKE '(a|b)'"}) {
        ExecDirect(text, worker.connection, worker.caller);
        EXPECT_EQ(driver.calls({"SQLPrepareW", "SQLExec"}), Lines{"SQLExecDirectW " + text});
    }
}

TEST(ExecDirect, CommitsAndRollsBackItsOwnWorkOnly) {
    const ScriptedDriver driver;
    WorkerAtWork worker;
    const auto ends = [&](const std::string& script) {
        driver.calls();
        driver.add(script);
        ExecDirect("UPDATE t", worker.connection, worker.caller);
        return driver.calls({"SQLEndTran"});
    };
    const WrittenLines lines;
    EXPECT_EQ(ends("answer SQLEndTran ERROR\n"), (Lines{"SQLEndTran COMMIT -> ERROR", "SQLEndTran ROLLBACK"}));
    EXPECT_EQ(ends("answer SQLExecDirectW ERROR\n"), Lines{"SQLEndTran ROLLBACK"});
    worker.connection.transaction.commit_pending = true;
    EXPECT_EQ(ends("answer SQLExecDirectW ERROR\n"), (Lines{"SQLEndTran COMMIT", "SQLEndTran ROLLBACK"}));
    worker.connection.auto_commit = false;
    worker.connection.transaction.commit_pending = true;
    EXPECT_EQ(ends("answer SQLExecDirectW ERROR\n"), Lines{});
}

TEST(ExecuteCommand, FetchesOneInteger) {
    const WrittenLines lines;
    qln_trace::Initialize();
    debuginfo::Set_By_Pattern("DBG.QUILLON", true, true);
    WorkerAtWork worker("sqlite");
    worker.connection.debug = true;
    const auto value_of = [&](std::string_view text) {
        const ExecuteCommandResult result = ExecuteCommand(text, worker.connection, worker.caller);
        return std::pair(result.success, result.value);
    };
    EXPECT_EQ(value_of("SELECT 5000000000"), std::pair(true, std::int64_t{5'000'000'000}));
    EXPECT_EQ(value_of("SELECT NULL"), std::pair(true, std::int64_t{0}));
    WrittenLines::take();
    EXPECT_EQ(value_of("SELECT 1"), std::pair(true, std::int64_t{1}));
    EXPECT_EQ(WrittenLines::take(), (Lines{"P ExecuteCommand: SELECT 1", "P ExecuteCommand end, result 1"}));
    EXPECT_EQ(value_of("SELECT 1 WHERE 1 = 2"), std::pair(false, std::int64_t{0}));
    EXPECT_EQ(value_of("SELEKT"), std::pair(false, std::int64_t{0}));
    EXPECT_EQ(worker.connection.last_error, "[ExecuteCommand]: SELEKT");
    EXPECT_TRUE(Exec_Direct_Once(worker.connection, "SELECT 1"));
    EXPECT_FALSE(Exec_Direct_Once(worker.connection, "SELEKT"));
    debuginfo::Set_By_Pattern("DBG.QUILLON", false, true);
}

// Oracle's driver does not support 64-bit integers.
TEST(ExecuteCommand, FetchesANarrowIntegerWhereTheDriverNeedsIt) {
    for (const std::string script : {"name Oracle\n", "answer SQLBindCol ERROR\n"}) {
        const ScriptedDriver driver(script);
        WorkerAtWork worker;
        driver.add("answer SQLExecDirectW SUCCESS\nrow -7\n");
        EXPECT_EQ(ExecuteCommand("SELECT x", worker.connection, worker.caller).value, -7);
    }
}

TEST(ParMarkers, BecomeParameterMarkersOfTheSameLength) {
    const std::pair<std::string_view, std::pair<std::string_view, int>> cases[] = {
        {"a=#PAR# AND b=#PAR#", {"a=  ?   AND b=  ?  ", 2}}, {"#PAR##PAR#", {"  ?    ?  ", 2}}, {"'#PAR#'", {"'  ?  '", 1}},
        {"#par# #PAR PAR#", {"#par# #PAR PAR#", 0}},         {"##PAR##", {"#  ?  #", 1}},       {"", {"", 0}}};
    for (const auto& [before, expected] : cases) {
        std::string text(before);
        EXPECT_EQ(Replace_Par_Markers(text), expected.second);
        EXPECT_EQ(text, expected.first);
    }
}
