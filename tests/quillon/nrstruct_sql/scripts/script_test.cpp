// The statements and procedure calls of scripts, with the scripted driver: what happens when a step fails.
#include <gtest/gtest.h>

#include <algorithm>

#include "console/monitors/database_trace.h"
#include "process/diagnostics/debug_categories.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/direct.h"
#include "tests/odbc/script.h"

// This namespace separates the names of value kinds from the same names of column kinds in the neighbouring files.
namespace script_test {

using namespace nrstruct_sql;
using global::TUNIVAL;
using enum global::TUNIVALKIND;
using Lines = std::vector<std::string>;

namespace {

bool prepare(Script& script, bool has_parameters) { return script.prepare("SELECT x", {INT, TXT}, has_parameters); }

// An operation, and the steps that must have succeeded before it.
struct Action {
    const char* name;
    void (*before)(Script& script);
    bool (*run)(Script& script);
    const char* description = "the request";
};
const Action preparing{"prepare", [](Script&) {}, [](Script& script) { return prepare(script, false); }};
const Action binding{"bind", [](Script& script) { prepare(script, true); },
                     [](Script& script) { return script.bind({value(INT, 1)}); }};
const Action fetching{"fetch", [](Script& script) { prepare(script, false); },
                      [](Script& script) { return script.fetch(5).success; }, "fetching"};
const Action calling{"call", [](Script&) {},
                     [](Script& script) {
                         TUNIVAL values = record_of({{value(INT, 1)}, {value(INT, 1)}});
                         return ExecProc("p(in ?)", values, script.connection, script.caller);
                     }};

} // namespace

// Each step fails in two ways: with an error on a working connection, and because the connection breaks.
TEST(Scripts, LeaveNothingBehindWhenAStepFails) {
    struct Case {
        const Action& action;
        const char* function;
        const char* last_error;
        bool asks_for_repair = false;
        const char* earlier_answer = nullptr; // an earlier answer for the same function
    };
    const Case cases[] = {
        {preparing, "SQLAllocHandle", "[PrepareSqlStmt] SqlAllocStmt", true},
        {preparing, "SQLSetStmtAttr", "[PrepareSqlStmt] SQLSetScrollOptions: SELECT x", false, "SUCCESS"}, // the timeout
        {preparing, "SQLPrepareW", "[PrepareSqlStmt] SQLPrepare: SELECT x", true},
        {preparing, "SQLExecute", "[PrepareSqlStmt] Execute: 'SELECT x',"},
        {binding, "SQLBindParameter", "[BindSqlStmt] SQLBindParameter, table column # 1: error in SQLBindParameter", false,
         "ERROR"}, // the first call tries 64-bit integers
        {binding, "SQLExecute", "[BindSqlStmt] Execute: ,"},
        {fetching, "SQLFetchScroll", "[FetchSqlStmt] SQLFetch"},
        {calling, "SQLAllocHandle", "[ExecProc] SqlAllocStmt", true},
        {calling, "SQLPrepareW", "[ExecProc] SqlPrepare: p(in ?)", true},
        {calling, "SQLExecute", "[ExecProc] SQLExecDirect: row # 1 p(in ?)"},
        {calling, "SQLMoreResults", "[ExecProc] SQLExecDirect: row # 1 p(in ?)"},
    };
    for (const Case& expected : cases) {
        for (const bool breaks : {false, true}) {
            SCOPED_TRACE(std::string(expected.action.name) + " " + expected.function + (breaks ? " breaks" : " fails"));
            const WrittenLines lines;
            const ScriptedDriver driver;
            Script script;
            if (&expected.action == &fetching) driver.add("answer SQLExecute SUCCESS\nrow 1|x\n");
            expected.action.before(script);
            driver.calls();
            if (expected.earlier_answer)
                driver.add("answer " + std::string(expected.function) + " " + expected.earlier_answer + "\n");
            driver.add("answer " + std::string(expected.function) + (breaks ? " DEAD" : " ERROR") + " HY000 -5 no luck\n");

            EXPECT_FALSE(expected.action.run(script));
            EXPECT_EQ(script.asked.size(), expected.asks_for_repair ? 1u : 0u);
            Lines reported = WrittenLines::take();
            if (breaks) std::erase(reported, "E Rollback failed: (08S01)the connection is dead ErrorCode= 0");
            EXPECT_EQ(reported, (Lines{"E *** Error in ", "E " + std::string(expected.last_error),
                                       "E " + std::string(expected.action.description), "E (HY000)no luck ErrorCode=-5"}));
            EXPECT_TRUE(script.connection.broken);
            EXPECT_EQ(driver.calls({"SQLEndTran COMMIT"}), Lines{});
            EXPECT_FALSE(script.fetch(1).success);
            script.statement.reset();
            EXPECT_TRUE(script.connection.statements.empty());

            EXPECT_TRUE(!breaks || script.open());
            expected.action.before(script);
            driver.add("answer SQLExecute SUCCESS\nrow 1|x\n");
            EXPECT_TRUE(expected.action.run(script));
        }
    }
}

// After a repair, the operation begins again with its first step, because the new connection does not know the earlier steps.
TEST(Scripts, BeginAgainAfterARepair) {
    for (const char* function : {"SQLAllocHandle", "SQLPrepareW"}) {
        const ScriptedDriver driver;
        Script script;
        script.repairs = 1;
        driver.add("answer " + std::string(function) + " DEAD\n");
        EXPECT_TRUE(calling.run(script));
        const Lines calls = driver.calls({"SQLConnectW", "SQLPrepareW", "SQLBindParameter", "SQLExecute", "SQLEndTran"});
        EXPECT_EQ(Lines(calls.end() - 5, calls.end()),
                  (Lines{"SQLPrepareW p(?)", "SQLBindParameter 1 direction 1 as -25 to 4(0,0)", "SQLExecute 1", "SQLExecute 1",
                         "SQLEndTran COMMIT"}));
    }
}

TEST(Scripts, BindAgainOnlyWhatHasChanged) {
    const ScriptedDriver driver;
    Script script;
    ASSERT_TRUE(prepare(script, true));
    const auto calls_for = [&](const TUNIVAL& values) {
        EXPECT_TRUE(BindSqlStmt(script.statement.get(), values, script.connection, script.caller));
        return driver.calls({"SQLBindParameter"}).size();
    };
    TUNIVAL values = record_of({{value(INT, 1), value(INT, 2)}});
    EXPECT_EQ(calls_for(values), 2u);
    EXPECT_EQ(calls_for(values), 0u);
    const auto calls_with = [&](const TUNIVAL& second) {
        Rec_Set_Element(values, second, 1, 2);
        return calls_for(values);
    };
    EXPECT_EQ(calls_with(null(TXT)), 0u); // whatever kind the NULL has
    EXPECT_EQ(calls_with(value("short")), 1u);
    EXPECT_EQ(calls_with(value(std::string(5000, 'x'))), 1u); // the text needs a larger buffer, which has another address
    EXPECT_EQ(calls_with(value("short")), 0u);
    EXPECT_EQ(calls_with(TUNIVAL(TXT, std::string(9000, 'x'))), 0u); // NULL keeps the buffer, as the driver may still use it
    EXPECT_EQ(calls_with(value("short")), 0u);
}

TEST(Scripts, AreRefusedWithWordsOfTheirOwn) {
    const WrittenLines lines;
    const ScriptedDriver driver;
    Script script;
    script.connection.last_error.clear();
    driver.calls();
    const auto refused = [&](bool success) {
        EXPECT_FALSE(success);
        EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70000);
        const Lines written = WrittenLines::take();
        EXPECT_TRUE(!written.empty() && written.back() == "E " + threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        return threadvalue_errormsg::SQLERROR_ATTRIBUTE;
    };
    EXPECT_EQ(refused(script.fetch(1).success),
              "Either SQL_PREPARE was unsuccessful or a call to SQL_BINDIN is required. FetchSqlStmt is aborting");
    EXPECT_EQ(refused(script.bind({value(INT, 1)})), "SQL_PREPARE was unsuccessful. BindSqlStmt is aborting");
    TUNIVAL number(INT);
    EXPECT_EQ(refused(ExecProc("p(?)", number, script.connection, script.caller)), "[ExecProc] the parameters are no record");
    EXPECT_EQ(driver.calls(), Lines{});

    ASSERT_TRUE(prepare(script, true));
    ASSERT_TRUE(script.bind({value(INT, 1), value(INT, 2)}));
    const Row three(3, value(INT, 1));
    EXPECT_EQ(refused(script.bind(three)),
              "[BindSqlStmt] number of parameters must equal in SQL_BINDIN for the same statements (previously 2 now 3)");
    EXPECT_TRUE(script.bind(three));
    TUNIVAL values = record_of({{value(INT, 1), value("\xFF")}});
    EXPECT_TRUE(
        refused(ExecProc("p(?, ?)", values, script.connection, script.caller)).starts_with("[ExecProc] row 1, parameter 2: "));

    CloseDatabase(script.connection, true);
    EXPECT_TRUE(script.open());
    driver.calls();
    refused(script.fetch(1).success); // its connection is closed
    refused(script.bind({value(INT, 1), value(INT, 2)}));
    EXPECT_EQ(driver.calls(), Lines{});
}

// When a commit would close the cursor, the commit is delayed until the next operation.
TEST(Scripts, CommitWithoutLosingTheirResult) {
    for (const int cursor : {SQL_CB_CLOSE, SQL_CB_PRESERVE}) {
        const ScriptedDriver driver("cursor " + std::to_string(cursor) + "\n");
        Script script;
        driver.add("answer SQLExecute SUCCESS\nrow 1|x\n");
        ASSERT_TRUE(prepare(script, false));
        EXPECT_EQ(driver.calls({"SQLEndTran"}), cursor == SQL_CB_CLOSE ? Lines{} : Lines{"SQLEndTran COMMIT"});
        EXPECT_EQ(script.connection.transaction.commit_pending, cursor == SQL_CB_CLOSE);
        EXPECT_EQ(Rec_Rows(script.fetch(5).rows), 1);
        driver.add("answer SQLExecute ERROR\n");
        const WrittenLines lines;
        EXPECT_FALSE(prepare(script, false));
        EXPECT_EQ(driver.calls({"SQLEndTran"}),
                  cursor == SQL_CB_CLOSE ? (Lines{"SQLEndTran COMMIT", "SQLEndTran ROLLBACK"}) : Lines{"SQLEndTran ROLLBACK"});
    }
}

TEST(Scripts, CanBeKeptFromChangingAnything) {
    const WrittenLines lines;
    WorkerAtWork worker("sqlite");
    ASSERT_TRUE(ExecDirect("CREATE TABLE IF NOT EXISTS kept (a INTEGER)", worker.connection, worker.caller).success);
    const auto prepare = [&](std::string_view text) {
        return PrepareSqlStmt({.text = text, .reading_only = true}, worker.connection, worker.caller);
    };
    EXPECT_TRUE(prepare("SELECT a FROM kept").statement);
    EXPECT_TRUE(prepare("INSERT INTO kept VALUES (1)").is_refused);
    EXPECT_EQ(ExecuteCommand("SELECT COUNT(*) FROM kept", worker.connection, worker.caller).value, 0);
    EXPECT_EQ(WrittenLines::take(), Lines{});
}

// When the driver has lost a row, or an error occurs between two rowsets, there is a gap in the result. Nothing after the gap
// may be read.
TEST(Scripts, ReadNothingBehindAGap) {
    const WrittenLines lines;
    const ScriptedDriver driver;
    Script script;
    driver.add("answer SQLExecute SUCCESS\nrow 1|x\nlost\nrow 3|x\n");
    ASSERT_TRUE(prepare(script, false));
    EXPECT_FALSE(script.fetch(1).success);
    EXPECT_FALSE(script.fetch(1).success);
    EXPECT_EQ(driver.calls({"SQLFetchScroll"}).size(), 1u);
}

TEST(Scripts, ReadOraclesRowsByItsOldCalls) {
    const ScriptedDriver driver("name Oracle\n");
    Script script;
    driver.add("answer SQLExecute SUCCESS\nrow -7|x\nrow 8|y\n");
    ASSERT_TRUE(prepare(script, false));
    const FetchedRows fetched = script.fetch(2);
    EXPECT_EQ(global::Rec_Get_Element(fetched.rows, 1, 1).integer(), -7);
    EXPECT_EQ(global::Rec_Get_Element(fetched.rows, 2, 1).integer(), 8);
    EXPECT_EQ(driver.calls({"SQLBindCol", "SQLExtended", "SQLFetch"}),
              (Lines{"SQLBindCol 1 as -16", "SQLBindCol 2 as -8", "SQLExtendedFetch 1 0"}));
}

TEST(Scripts, TraceTheirTextsAndTheirData) {
    const WrittenLines lines;
    const ScriptedDriver driver;
    Script script;
    qln_trace::Initialize();
    debuginfo::Set_By_Pattern("DBG.QUILLON", true, true);
    debuginfo::Set_By_Pattern("DBG.QUILLON.DATA", true, true);
    script.connection.debug = true;
    EXPECT_TRUE(calling.run(script));
    EXPECT_EQ(WrittenLines::take(), (Lines{"P ExecProc: p(in ?)", "P ExecProc in  1;", "P ExecProc no out data",
                                           "P ExecProc in  1;", "P ExecProc no out data", "P ExecProc end"}));
    ASSERT_TRUE(prepare(script, true));
    driver.add("answer SQLExecute SUCCESS\nrow 5|x\n");
    ASSERT_TRUE(script.bind({value(INT, 1)}));
    script.fetch(5);
    EXPECT_EQ(WrittenLines::take(),
              (Lines{"P PrepareSqlStmt BINDOUT: SELECT x", "P PrepareSqlStmt end", "P BindSqlStmt condition data: 1;",
                     "P FetchSqlStmt start", "P FetchSqlStmt data row 1: 5; 'x';", "P FetchSqlStmt end, fetched 1 rows"}));
    debuginfo::Set_By_Pattern("DBG.QUILLON.DATA", false, true);
    debuginfo::Set_By_Pattern("DBG.QUILLON", false, true);
}

} // namespace script_test
