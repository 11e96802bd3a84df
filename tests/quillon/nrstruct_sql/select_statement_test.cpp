#include "quillon/nrstruct_sql/select_statement.h"

#include <gtest/gtest.h>

#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/select_text.h"
#include "tests/odbc/script.h"
#include "tests/quillon/nrstruct_sql/structure_column.h"

using namespace nrstruct_sql;
using Lines = std::vector<std::string>;
using enum global::TCOLUMNKIND;

namespace {

using Structure = std::vector<sqlrec32::TSTRUCTITEMDATA>;
using Descriptions = std::vector<TCOLUMNDESCRIPT>;

const Structure structure{structure_column("A"), structure_column("B"), structure_column("C", TEXT)};
const Descriptions descriptions{
    {.sql_type = SQL_INTEGER, .size = 4, .found = true}, {}, {.sql_type = SQL_VARCHAR, .size = 10, .found = true}};

global::TUNIVAL integer(std::int32_t number) { return value(global::TUNIVALKIND::INT, number); }

// A browser that uses the scripted driver and keeps its last statement.
class Browser : public WorkerAtWork {
public:
    using WorkerAtWork::WorkerAtWork;

    bool prepare() {
        const std::vector<global::TUNIVAL> values(parameters.begin(), parameters.end());
        request.values = values;
        std::unique_ptr<TSELECTSTMT> made = PrepareSelectStmt(statement.get(), request, connection, caller);
        request.values = {};
        if (!made) return false;
        FreeSelectStmt(connection, std::exchange(statement, std::move(made)));
        return true;
    }

    bool repair(const Statement& failed) override {
        were_quiet.push_back(Quiet);
        return WorkerAtWork::repair(failed);
    }

    SelectRequest request{.table = R"("T")", .structure = structure, .descriptions = descriptions, .rowset_size = 20};
    std::vector<global::TUNIVAL> parameters;
    std::unique_ptr<TSELECTSTMT> statement;
    std::vector<bool> were_quiet; // for each repair: whether it wrote no messages
};

const std::string counted = "always SQLExecute SUCCESS\ncount 95\n";

} // namespace

TEST(SelectText, NamesWhatTheTableHas) {
    struct Case {
        std::string_view condition, order;
        std::string select, count;
    };
    const Case cases[] = {
        {"", "", "", ""},
        {"", "A", " ORDER BY A", ""},
        {"A=1", "A DESC", " WHERE A=1 ORDER BY A DESC", " WHERE A=1"},
        {"A=1 order\n by A", "", " WHERE A=1 order\n by A", " WHERE A=1"},
    };
    TDBCONNECTION connection;
    connection.quote_character = U'`';
    for (const Case& expected : cases) {
        EXPECT_EQ(Select_Text(connection, "`T`", structure, descriptions, expected.condition, expected.order),
                  "SELECT `A`,`C` FROM `T`" + expected.select);
        EXPECT_EQ(Count_Text(connection, "`T`", expected.condition), "SELECT COUNT(*) FROM `T`" + expected.count);
    }
}

// ODBC's numbers for cursor types: 0 forward-only, 1 keyset, 3 static. For concurrencies: 1 read-only, 2 lock, 3 row versions,
// 4 values.
TEST(PrepareSelect, AsksForTheCursorThatSuitsTheDatabase) {
    struct Case {
        const char* name;
        CursorWish wish;
        int type, concurrency;
    };
    const CursorWish none, forward{.forward_only = true, .lock = true}, lock{.lock = true}, reading{.read_only = true};
    const Case cases[] = {
        {"PostgreSQL", none, 3, 1},
        {"PostgreSQL", forward, 0, 1},
        {"PostgreSQL", lock, 0, 2},
        {"PostgreSQL", reading, 3, 1},
        {"MySQL", none, 0, 1},
        {"MariaDB", none, 1, 2},
        {"SQL Anywhere", none, 1, 2},
        {"SQL Anywhere", reading, 1, 1},
        {"Firebird", none, 1, 4},
        {"Firebird", reading, 1, 1},
        {"InterBase", none, 1, 2},
        {"Microsoft SQL Server", none, 1, 3},
        {"Microsoft SQL Server", reading, 1, 3},
        {"Oracle", lock, 0, 2},
        {"ACCESS", none, 1, 2},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.name);
        const ScriptedDriver driver("name " + std::string(expected.name) + "\n" + counted + "row 95\n");
        Browser browser;
        browser.request.cursor = expected.wish;
        ASSERT_TRUE(browser.prepare());
        EXPECT_EQ(driver.calls({"SQLSetStmtAttr 6", "SQLSetStmtAttr 7", "SQLSetStmtAttr 27"}),
                  (Lines{"SQLSetStmtAttr 6=" + std::to_string(expected.type),
                         "SQLSetStmtAttr 7=" + std::to_string(expected.concurrency), "SQLSetStmtAttr 27=20"}));
        EXPECT_EQ(browser.statement->next_page, expected.type == 0 ? 1 : 0);
        EXPECT_EQ(browser.statement->total_rows, 95);
    }
}

TEST(PrepareSelect, CountsWhereTheDriverDoesNot) {
    struct Case {
        const char* name;
        const char* count; // the row count that the driver reports
        Lines prepared;
    };
    const std::string select = R"(SQLPrepareW SELECT "A","C" FROM "T")", count = R"(SQLPrepareW SELECT COUNT(*) FROM "T")";
    const Case cases[] = {
        {"PostgreSQL", "95", {select}},
        {"PostgreSQL", "-1", {select, count}},
        {"SQLite", "0", {select, count}},
        {"ACCESS", "7", {count, select}},
    };
    for (const Case& expected : cases) {
        const ScriptedDriver driver("name " + std::string(expected.name) + "\nalways SQLExecute SUCCESS\ncount " +
                                    expected.count + "\nrow 95\n");
        Browser browser;
        ASSERT_TRUE(browser.prepare());
        EXPECT_EQ(driver.calls({"SQLPrepareW"}), expected.prepared);
        EXPECT_EQ(browser.statement->total_rows, 95);
    }
}

TEST(PrepareSelect, PreparesAgainOnlyWhatHasChanged) {
    const ScriptedDriver driver("always SQLExecute SUCCESS\ncount -1\nrow 5\n");
    Browser browser;
    browser.request.bind = true;
    browser.request.condition = " A > #PAR# ";
    const auto calls_with = [&](std::int32_t value) {
        driver.calls();
        browser.parameters = {integer(value)};
        EXPECT_TRUE(browser.prepare());
        return driver.calls({"SQLPrepareW", "SQLExecute"});
    };
    const auto executed = [](const std::string& value) { return Lines{"SQLExecute " + value, "SQLExecute " + value}; };
    const auto prepared = [](const std::string& value) {
        return Lines{R"(SQLPrepareW SELECT "A","C" FROM "T" WHERE A >   ?  )", "SQLExecute " + value,
                     R"(SQLPrepareW SELECT COUNT(*) FROM "T" WHERE A >   ?  )", "SQLExecute " + value};
    };
    EXPECT_EQ(calls_with(1), prepared("1"));
    EXPECT_EQ(calls_with(2), executed("2"));
    browser.request.rowset_size = 25;
    EXPECT_EQ(calls_with(2), prepared("2"));
    for (bool CursorWish::*const option : {&CursorWish::forward_only, &CursorWish::lock, &CursorWish::read_only}) {
        browser.request.cursor.*option = true;
        EXPECT_EQ(calls_with(3), prepared("3"));
        EXPECT_EQ(calls_with(4), executed("4"));
    }
    browser.open(); // a new connection, without prepared statements
    EXPECT_EQ(calls_with(5), prepared("5"));
    browser.request.bind = false; // the old values are used again
    EXPECT_EQ(calls_with(6), executed("5"));
}

// A text that is too long for its buffer gets a new one. Both statements, the SELECT and the COUNT, must use it.
TEST(PrepareSelect, ReadsNewValuesWhereverTheyLie) {
    const ScriptedDriver driver("always SQLExecute SUCCESS\ncount -1\nrow 5\n");
    Browser browser;
    browser.request.bind = true;
    browser.request.condition = "C = #PAR#";
    for (const std::string& text : {std::string("x"), std::string(9000, 'y'), std::string("z")}) {
        browser.parameters = {value(text)};
        ASSERT_TRUE(browser.prepare());
        EXPECT_EQ(driver.calls({"SQLExecute"}), (Lines{"SQLExecute " + text, "SQLExecute " + text}));
    }
}

TEST(PrepareSelect, TriesAgainWithoutALockAndReportsOnlyThen) {
    const WrittenLines lines;
    const ScriptedDriver driver(counted);
    Browser browser;
    driver.add("answer SQLExecute ERROR\n");
    ASSERT_TRUE(browser.prepare());
    EXPECT_EQ(driver.calls({"SQLSetStmtAttr 7", "SQLPrepareW", "SQLExecute"}),
              (Lines{"SQLSetStmtAttr 7=2", R"(SQLPrepareW SELECT "A","C" FROM "T")", "SQLExecute -> ERROR",
                     "SQLSetStmtAttr 7=1", R"(SQLPrepareW SELECT "A","C" FROM "T")", "SQLExecute"}));
    EXPECT_EQ(browser.were_quiet, std::vector{true});
    EXPECT_EQ(WrittenLines::take(), Lines{"W [PrepareSelectStmt]: trying to degradate scroll lock ..."});

    driver.add("answer SQLExecute ERROR\nanswer SQLExecute ERROR\n");
    EXPECT_FALSE(browser.prepare());
    EXPECT_EQ(browser.were_quiet, (std::vector{true, true, false}));
    EXPECT_FALSE(browser.Quiet);
}

// In each case, the connection breaks in one step.
TEST(PrepareSelect, LeavesNothingBehindOrBeginsAgainAfterARepair) {
    struct Case {
        std::string function;
        std::string last_error;
        std::size_t asked = 1;
        int position = 10;
    };
    const std::string select = R"(SELECT "A","C" FROM "T" WHERE A=  ?  )";
    const std::string count = R"(SELECT COUNT(*) FROM "T" WHERE A=  ?  )";
    const Case cases[] = {
        {"SQLAllocHandle", "[PrepareSelectStmt] MyAllocStmt"},
        {"SQLSetStmtAttr SUCCESS\nanswer SQLSetStmtAttr", "[PrepareSelectStmt] SqlSetScrollOptions", 0},
        {"SQLPrepareW", "[PrepareSelectStmt] SQLPrepare"},
        {"SQLBindParameter SUCCESS\nanswer SQLBindParameter ERROR\nanswer SQLBindParameter",
         "[PrepareSelectStmt] BindInParams: " + count, 0, 16},
        {"SQLExecute SUCCESS\nanswer SQLExecute", "[PrepareSelectStmt] SQLExecute: " + count, 1, 16},
        {"SQLFetch", "[PrepareSelectStmt]: SQLBindCol & SQLFetch: " + count, 0, 16},
        {"SQLBindCol SUCCESS\nanswer SQLBindCol SUCCESS\nanswer SQLBindCol",
         "[PrepareSelectStmt] SqlBindCol TEXT # 3: " + select, 1, 20},
    };
    for (const Case& expected : cases) {
        for (const int repairs : {0, 1}) {
            SCOPED_TRACE(expected.last_error + std::to_string(repairs));
            const WrittenLines lines;
            const ScriptedDriver driver("always SQLExecute SUCCESS\nrow 5\n");
            Browser browser;
            browser.request.bind = true;
            browser.request.condition = "A=#PAR#";
            browser.parameters = {integer(1)};
            browser.repairs = repairs;
            driver.add("answer " + expected.function + " DEAD HY000 3 lost\n");
            EXPECT_EQ(browser.prepare(), repairs == 1 && expected.asked == 1);
            EXPECT_EQ(browser.asked.size(), expected.asked);
            const Lines reported = WrittenLines::take();
            EXPECT_EQ(std::ranges::count(reported, "E *** Error in "), 1);
            EXPECT_EQ(std::ranges::count(reported, "E (HY000)lost ErrorCode= 3"), 1);
            if (browser.statement) continue;
            EXPECT_EQ(browser.connection.last_error, expected.last_error);
            EXPECT_EQ(browser.connection.position, D_PREPARESELECTSTMT(expected.position));
            EXPECT_TRUE(browser.connection.statements.empty());
        }
    }
}

TEST(PrepareSelect, GivesTheStatementsBackWhenAReuseFails) {
    const WrittenLines lines;
    const ScriptedDriver driver("always SQLExecute SUCCESS\nrow 5\n");
    Browser browser;
    browser.request.bind = true;
    browser.request.condition = "A=#PAR#";
    browser.parameters = {integer(1)};
    ASSERT_TRUE(browser.prepare());
    driver.add("answer SQLBindCol SUCCESS\nanswer SQLBindCol ERROR\nanswer SQLBindCol ERROR\n");
    EXPECT_FALSE(browser.prepare());
    EXPECT_EQ(browser.connection.statements.size(), 2u);
    // The old result cannot be read any more, so it cannot be mistaken for the new one.
    SQLULEN fetched = 0;
    EXPECT_EQ(sql_3x::utils::SQLExtendedFetch(false, browser.statement->select.statement.handle(), SQL_FETCH_FIRST, 1, fetched,
                                              nullptr),
              SQL_ERROR);
    driver.calls();
    EXPECT_TRUE(browser.prepare());
    EXPECT_EQ(driver.calls({"SQLPrepareW", "SQLExecute"}), (Lines{"SQLExecute 1", "SQLExecute 1"}));
}

TEST(PrepareSelect, RefusesWhatCannotBeAsked) {
    const WrittenLines lines;
    const ScriptedDriver driver(counted);
    Browser browser;
    ASSERT_TRUE(browser.prepare());
    driver.calls();
    browser.request.rowset_size = 0;
    EXPECT_FALSE(browser.prepare());
    browser.request.bind = true;
    browser.request.condition = "A=#PAR# OR A=#PAR#";
    browser.parameters = {integer(1)};
    EXPECT_FALSE(browser.prepare());
    EXPECT_EQ(browser.connection.last_error,
              R"([PrepareSelectStmt] BindInParams: SELECT "A","C" FROM "T" WHERE A=  ?   OR A=  ?  )");
    EXPECT_EQ(driver.calls(), Lines{});
    EXPECT_TRUE(browser.statement->select.statement);
}

// When a commit closes all cursors, freeing an earlier statement must not commit, as the new statement would lose its rows.
TEST(FreeSelect, CommitsUnlessThatClosesAnotherCursor) {
    for (const int behaviour : {SQL_CB_CLOSE, SQL_CB_PRESERVE}) {
        const ScriptedDriver driver("cursor " + std::to_string(behaviour) + "\n" + counted);
        Browser browser;
        ASSERT_TRUE(browser.prepare());
        driver.calls();
        ASSERT_TRUE(browser.prepare());
        EXPECT_EQ(driver.calls({"SQLEndTran"}).size(), behaviour == SQL_CB_PRESERVE ? 1u : 0u);
        FreeSelectStmt(browser.connection, std::move(browser.statement));
        EXPECT_EQ(driver.calls({"SQLEndTran", "SQLFreeHandle"}), (Lines{"SQLFreeHandle STMT", "SQLEndTran COMMIT"}));
    }
}

// --- on real databases

class SelectOf : public testing::TestWithParam<Engine> {};

TEST_P(SelectOf, GivesItsTotalAndAnyPage) {
    const TestDatabase database(GetParam());
    std::string text = "CREATE TABLE t (a INTEGER PRIMARY KEY, c VARCHAR(10)); INSERT INTO t VALUES (0, 'x')";
    for (int number = 1; number <= 95; ++number)
        text += ", (" + std::to_string(number) + ", 'č" + std::to_string(number) + "')";
    database.client(text + ";");

    Browser browser(database.data_source());
    const Structure columns{structure_column("a"), structure_column("missing"), structure_column("c", TEXT)};
    const auto catalogue = GetColumnDescript(browser.connection, "", "t", columns, false, browser.caller);
    ASSERT_TRUE(catalogue);
    const std::string table = Qualified_Table_Name(browser.connection, "", "t");
    browser.request = {.table = table,
                       .structure = columns,
                       .descriptions = catalogue->descriptions,
                       .condition = "a >= #PAR#",
                       .order = "a",
                       .bind = true,
                       .rowset_size = 10};
    const auto page = [&](SQLLEN first_row) {
        TSELECTSTMT& statement = *browser.statement;
        SQLULEN fetched = 0;
        const SQLRETURN result = sql_3x::utils::SQLExtendedFetch(false, statement.select.statement.handle(), SQL_FETCH_ABSOLUTE,
                                                                 first_row, fetched, statement.row_statuses.data());
        EXPECT_TRUE(SQL_SUCCEEDED(result));
        Lines rows;
        for (std::int32_t row = 1; row <= static_cast<std::int32_t>(fetched); ++row) {
            EXPECT_TRUE(statement.buffers[1].row(row).is_null());
            rows.push_back(std::to_string(statement.buffers[0].row(row).integer()) + " " +
                           statement.buffers[2].row(row).text());
        }
        return rows;
    };
    const auto rows = [](int first, int last) {
        Lines expected;
        for (int number = first; number <= last; ++number)
            expected.push_back(std::to_string(number) + " č" + std::to_string(number));
        return expected;
    };

    browser.parameters = {integer(1)};
    ASSERT_TRUE(browser.prepare());
    EXPECT_EQ(browser.statement->total_rows, 95);
    EXPECT_EQ(page(41), rows(41, 50));
    EXPECT_EQ(page(91), rows(91, 95));
    EXPECT_EQ(page(1), rows(1, 10));

    const SQLHSTMT handle = browser.statement->select.statement.handle();
    browser.parameters = {integer(51)};
    ASSERT_TRUE(browser.prepare());
    EXPECT_EQ(browser.statement->select.statement.handle(), handle);
    EXPECT_EQ(browser.statement->total_rows, 45);
    EXPECT_EQ(page(11), rows(61, 70));
    browser.parameters = {integer(96)};
    ASSERT_TRUE(browser.prepare());
    EXPECT_EQ(browser.statement->total_rows, 0);
    EXPECT_EQ(browser.asked, Lines{}); // the driver accepts the first kind of cursor that is requested
}

INSTANTIATE_TEST_SUITE_P(, SelectOf, testing::ValuesIn(engines), engine_name);
