#include "quillon/nrstruct_sql/connection.h"

#include <gtest/gtest.h>

#include <optional>

#include "process/arguments/arguments.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/direct.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"

using namespace nrstruct_sql;
using Lines = std::vector<std::string>;
using enum TDATABASEKIND;

namespace {

bool open(TDBCONNECTION& connection, bool no_report = false) {
    return OpenDatabase("scripted", connection, "user", "password", "opening", no_report);
}

} // namespace

TEST(Connection, EachKindIsRecognisedProbedAndKeptAliveInItsOwnWay) {
    struct Case {
        const char* name;
        TDATABASEKIND kind;
        std::string probe, keep_alive;
    };
    const std::string tables = "SQLTablesW", direct = "SQLExecDirectW ", usual = direct + "SELECT 0";
    const Case cases[] = {
        {"SQL Anywhere", SYBASE, direct + R"(SELECT * FROM "SYS"."DUMMY")", direct + "SELECT 1"},
        {"IBM Informix 12", INFORMIX, usual, direct + "SELECT CURRENT FROM systables WHERE tabid=1"},
        {"ACCESS", MSACCESS, usual, direct + "SELECT 1"},
        {"Oracle", ORACLE, direct + R"(SELECT * FROM "DUAL")", direct + "SELECT 1 FROM DUAL"},
        {"Microsoft SQL Server", MSSQL, usual, direct + "SELECT 1"},
        {"Firebird", FIREBIRD, usual, direct + "SELECT 1 FROM RDB$DATABASE"},
        {"InterBase", FIREBIRDGM, usual, direct + "SELECT 1 FROM RDB$DATABASE"},
        {"PARADOX", PARADOX, usual, ""},
        {"MySQL", MYSQL, usual, direct + "SELECT 1"},
        {"PostgreSQL", DB_PGSQL, usual, ""},
        {"oracle", UNKNOWN, usual, ""},
        {"MariaDB", UNKNOWN, usual, ""},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.name);
        const ScriptedDriver driver("name " + std::string(expected.name) + "\n");
        WorkerAtWork worker;
        EXPECT_EQ(worker.connection.kind, expected.kind);
        driver.calls();
        EXPECT_FALSE(IsConnectionBroken(worker.connection));
        EXPECT_EQ(driver.calls({tables, direct}), Lines{expected.probe});
        driver.add("answer SQLExecDirectW SUCCESS\nrow 1\n");
        Probe_Connection(worker.connection, worker.caller);
        EXPECT_EQ(driver.calls({tables, direct}), expected.keep_alive.empty() ? Lines{} : Lines{expected.keep_alive});
        EXPECT_FALSE(worker.connection.broken);
    }
}

TEST(Connection, IsBrokenOnlyIfTheServerDoesNotAnswer) {
    const struct {
        const char* script;
        bool is_broken;
        std::size_t questions;
    } cases[] = {
        {"", false, 1},
        {"answer SQLExecDirectW ERROR 42000 1 FROM is missing\n", false, 2},
        {"answer SQLExecDirectW ERROR 25P02 1 current transaction is aborted\n", false, 1},
        {"answer SQLExecDirectW ERROR 42000 1461 Can't create more than max_prepared_stmt_count statements\n", false, 1},
        {"answer SQLExecDirectW DEAD 08S01 1 gone\n", true, 2}};
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.script);
        const ScriptedDriver driver;
        WorkerAtWork worker;
        driver.calls();
        driver.add(expected.script);
        EXPECT_EQ(IsConnectionBroken(worker.connection), expected.is_broken);
        EXPECT_EQ(driver.calls({"SQLExecDirectW", "SQLTablesW"}).size(), expected.questions);
        EXPECT_FALSE(worker.connection.transaction.has_work);
    }
}

TEST(Connection, QuotesIdentifiersAsTheDatabaseWantsThem) {
    struct Case {
        TDATABASEKIND kind;
        char32_t quote;
        std::string_view name, quoted;
    };
    const Case cases[] = {
        {MSSQL, U'"', "Table", R"("Table")"},
        {MSSQL, 0, "Table", "Table"},
        {MSSQL, U' ', "a b", "a b"},
        {MYSQL, U'`', "a`b", "`a``b`"},
        {ORACLE, U'"', "Žluť", R"("ŽLUŤ")"},
        {ORACLE, U'"', R"("Kept")", R"("Kept")"},
        {MSSQL, U'"', R"("own"."the ""table""")", R"("own"."the ""table""")"},
        {MSSQL, U'"', R"("x" where "y")", R"("""x"" where ""y""")"},
        {MSSQL, U'"', R"(")", R"("""")"},
        {DB_PGSQL, U'"', "Table", R"("Table")"},
    };
    TDBCONNECTION connection;
    for (const Case& expected : cases) {
        connection.kind = expected.kind;
        connection.quote_character = expected.quote;
        EXPECT_EQ(QuoteIdentifier(connection, expected.name), expected.quoted);
    }
    arguments::Quote_Identifiers = false;
    EXPECT_EQ(QuoteIdentifier(connection, "Table"), "Table");
    connection.kind = MSSQL;
    EXPECT_EQ(QuoteIdentifier(connection, "Table"), R"("Table")");
    arguments::Quote_Identifiers = true;

    connection.driver.takes_names_for_texts = true;
    EXPECT_EQ(QuoteIdentifier(connection, "a `b`"), "`a ``b```");
}

TEST(Connection, LogsInWithItsSettings) {
    const ScriptedDriver driver("name Oracle\ncursor 1\nquote `\n");
    TDBCONNECTION connection;
    connection.time_out = 3;
    connection.name = "Worker 'A'";
    arguments::Read_Only_Databases = true;
    EXPECT_TRUE(open(connection));
    arguments::Read_Only_Databases = false;

    EXPECT_EQ(driver.calls({"SQLConnectW", "SQLSetConnectAttr", "SQLExecDirectW", "SQLSetStmtAttr"}),
              (Lines{"SQLSetConnectAttr 103=3", "SQLConnectW scripted|user|password", "SQLSetConnectAttr 102=0",
                     "SQLSetConnectAttr 101=1", "SQLSetStmtAttr 0=3",
                     "SQLExecDirectW CALL DBMS_SESSION.SET_IDENTIFIER('Worker ''A''')"}));
    EXPECT_EQ(connection.cursor_commit_behavior, SQL_CB_CLOSE);
    EXPECT_EQ(connection.quote_character, U'`');
    EXPECT_EQ(std::string_view(connection.data_source), "scripted");
}

TEST(Connection, AFailedOpeningIsReportedOnceAndLeavesNothing) {
    const WrittenLines lines;
    const SentReports sent;
    const ScriptedDriver driver("always SQLConnectW ERROR 28000 1045 Access denied\n");
    TDBCONNECTION connection;
    connection.name = "A: ";

    EXPECT_FALSE(open(connection));
    EXPECT_EQ(WrittenLines::take(), (Lines{"E *** Error in A: ", "E A: [OpenDatabase] SqlConnect, DSN=scripted", "E A: opening",
                                           "E A: (28000)[unixODBC]Access denied ErrorCode= 1045"}));
    EXPECT_EQ(SentReports::take(), Lines{"log A: (28000)[unixODBC]Access denied ErrorCode= 1045"});
    EXPECT_TRUE(Is_Not_Open(connection) && connection.broken && IsConnectionBroken(connection));

    connection.broken = false;
    EXPECT_FALSE(open(connection, true));
    EXPECT_TRUE(Is_Not_Open(connection) && connection.broken);
    EXPECT_FALSE(OpenDatabase("scripted", connection, "\xFF", "", "", true));
    EXPECT_EQ(SentReports::take(), Lines{});
}

TEST(Connection, WhatFollowsTheLoginMayFail) {
    const WrittenLines lines;
    const ScriptedDriver driver("answer SQLSetConnectAttr ERROR HYC00 -1 no transactions\n"
                                "answer SQLSetConnectAttr ERROR HYC00 0 no modes\n"
                                "answer SQLGetInfoW ERROR HY000 5 no name\n");
    TDBCONNECTION connection;
    EXPECT_TRUE(open(connection));
    EXPECT_EQ(connection.kind, UNKNOWN);
    EXPECT_EQ(WrittenLines::take(), (Lines{"E *** Error in ", "E Error in SQLSetConnectAttr SQL_AUTOCOMMIT_OFF",
                                           "E (HYC00)no transactions ErrorCode=-1", "E *** Error in ",
                                           "E Error in SQLSetConnectAttr SQL_MODE_READ_WRITE", "E (HYC00)no modes ErrorCode= 0",
                                           "E *** Error in ", "E Error in GetSqlDriver", "E (HY000)no name ErrorCode= 5"}));
}

TEST(Connection, TransactionsEndAsTheDatabaseSays) {
    struct Case {
        const char* answer;
        bool done, broken, pending;
    };
    for (const Case& expected :
         {Case{"SUCCESS", true, false, false}, Case{"INFO", false, false, false}, Case{"ERROR", false, true, true}}) {
        for (const auto& end : {&Commit, &Try_Rollback}) {
            const ScriptedDriver driver("answer SQLEndTran " + std::string(expected.answer) + "\n");
            WorkerAtWork worker;
            worker.connection.transaction.commit_pending = true;
            EXPECT_EQ(end(worker.connection), expected.done);
            EXPECT_EQ(worker.connection.broken, expected.broken);
            EXPECT_EQ(worker.connection.transaction.commit_pending, expected.pending);
        }
    }
    TDBCONNECTION closed;
    EXPECT_FALSE(Commit(closed) || closed.broken);
}

TEST(Connection, ClosingRollsBackWhatItCannotCommit) {
    const std::string refuse = "answer SQLDisconnect ERROR 25000 1 incomplete transaction\n";
    struct Case {
        bool no_commit;
        std::string script;
        Lines calls, lines;
    };
    const Case cases[] = {
        {false, "", {"SQLEndTran COMMIT", "SQLDisconnect"}, {}},
        {true, "", {"SQLDisconnect"}, {}}, // the server rolls back
        {false,
         refuse + "answer SQLEndTran ERROR 40001 5 busy\n",
         {"SQLEndTran COMMIT -> ERROR", "SQLDisconnect -> ERROR", "SQLEndTran ROLLBACK", "SQLFreeHandle STMT", "SQLDisconnect"},
         {"E *** Error in ", "E [CloseDatabase] SQLTransact COMMIT, DSN=scripted", "E (40001)busy ErrorCode= 5"}},
        {true,
         refuse + "always SQLEndTran ERROR\n",
         {"SQLDisconnect -> ERROR", "SQLEndTran ROLLBACK -> ERROR", "SQLFreeHandle STMT", "SQLDisconnect"},
         {}},
    };
    for (const Case& expected : cases) {
        const WrittenLines lines;
        const ScriptedDriver driver;
        WorkerAtWork worker;
        Statement statement;
        ASSERT_EQ(MyAllocStmt(worker.connection, statement), SQL_SUCCESS);
        const std::uint64_t opening = worker.connection.opening;
        driver.calls();
        driver.add(expected.script);

        CloseDatabase(worker.connection, expected.no_commit, worker.caller);
        EXPECT_EQ(driver.calls({"SQLEndTran", "SQLFreeHandle STMT", "SQLDisconnect"}), expected.calls);
        EXPECT_EQ(WrittenLines::take(), expected.lines);
        EXPECT_TRUE(Is_Not_Open(worker.connection) && !worker.connection.connected);
        EXPECT_FALSE(statement);
        EXPECT_EQ(statement.opening(), opening);
        CloseDatabase(worker.connection, false);
        EXPECT_EQ(driver.calls(), Lines{});
    }
}

// SQLite's driver refuses to disconnect while a statement or a transaction is open, and the file would stay locked.
TEST(Connection, SqliteClosesWithAStatementAndATransactionOpen) {
    for (const bool no_commit : {false, true}) {
        Statement left;
        {
            WorkerAtWork first("sqlite");
            EXPECT_EQ(first.connection.kind, UNKNOWN);
            EXPECT_TRUE(ExecDirect("DROP TABLE IF EXISTS t", first.connection, first.caller).success);
            EXPECT_TRUE(ExecDirect("CREATE TABLE t (a INTEGER)", first.connection, first.caller).success);
            EXPECT_EQ(ExecDirect("INSERT INTO t VALUES (1), (2)", first.connection, first.caller).rows, 2);

            first.connection.auto_commit = false;
            EXPECT_TRUE(ExecDirect("DELETE FROM t WHERE a = 2", first.connection, first.caller).success);
            ASSERT_EQ(MyAllocStmt(first.connection, left), SQL_SUCCESS);
            ASSERT_EQ(left.execute(SqlText("SELECT a FROM t")), SQL_SUCCESS);
            ASSERT_EQ(SQLFetch(left.handle()), SQL_SUCCESS);
            CloseDatabase(first.connection, no_commit);
            EXPECT_FALSE(left);
        }
        WorkerAtWork second("sqlite");
        EXPECT_EQ(ExecuteCommand("SELECT COUNT(*) FROM t", second.connection, second.caller).value, no_commit ? 2 : 1);
        EXPECT_TRUE(ExecDirect("DELETE FROM t", second.connection, second.caller).success);
    }
}

// After a failed rollback, it is not known what the next commit would store.
TEST(Connection, IsBrokenAfterAFailedRollbackWhateverItsProbeSays) {
    const WrittenLines lines;
    const ScriptedDriver driver("answer SQLEndTran ERROR HY000 1 no transaction\n");
    WorkerAtWork worker;
    threadvalue_errormsg::SQLERROR_ATTRIBUTE.clear();
    EXPECT_FALSE(Try_Rollback(worker.connection));
    EXPECT_EQ(threadvalue_errormsg::SQLERROR_ATTRIBUTE, "(HY000)no transaction ErrorCode= 1"); // for the answer
    EXPECT_EQ(WrittenLines::take(), std::vector<std::string>{"E Rollback failed: (HY000)no transaction ErrorCode= 1"});
    EXPECT_TRUE(IsConnectionBroken(worker.connection));
    EXPECT_FALSE(Commit(worker.connection));
    EXPECT_EQ(driver.calls({"SQLEndTran COMMIT"}), std::vector<std::string>{});
    ASSERT_TRUE(worker.open());
    EXPECT_FALSE(IsConnectionBroken(worker.connection));
}

// This must work with every locale in which the process was started.
TEST(Connection, TextsReachADriverWithoutWideFunctionsAsTheyAre) {
    for (const char* const name : {"C", "\xFF"}) {
        setenv("LC_ALL", name, 1);
        setenv("PGCLIENTENCODING", name, 1);
        Initialize();
        EXPECT_STREQ(getenv("PGCLIENTENCODING"), "UTF8");
        EXPECT_STREQ(getenv("LC_ALL"), "C.UTF-8");
    }
    WorkerAtWork worker("sqlite");
    EXPECT_TRUE(ExecDirect("CREATE TABLE IF NOT EXISTS \u017Dilina (a INTEGER)", worker.connection, worker.caller).success);
    const std::string text = "SELECT unicode(name) FROM sqlite_master WHERE name = '\u017Dilina'";
    EXPECT_EQ(ExecuteCommand(text, worker.connection, worker.caller).value, 0x17D);
}
