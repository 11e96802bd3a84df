#include "quillon/nrstruct_sql/statement.h"

#include <gtest/gtest.h>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"

using namespace nrstruct_sql;
using Lines = std::vector<std::string>;

// Drivers use the address of a freed handle again for the next statement. So a handle that is freed twice would free another
// statement.
TEST(Statement, OnlyItsOwnerFreesItAndOnlyOnce) {
    const ScriptedDriver driver;
    Statement moved;
    {
        WorkerAtWork worker;
        Statement first, second;
        ASSERT_EQ(MyAllocStmt(worker.connection, first), SQL_SUCCESS);
        moved = std::move(first);
        first.free();
        ASSERT_EQ(MyAllocStmt(worker.connection, second), SQL_SUCCESS);
        EXPECT_NE(moved.handle(), second.handle());
        driver.calls();
        second.free();
        second.free();
        EXPECT_EQ(driver.calls({"SQLFreeHandle"}), Lines{"SQLFreeHandle STMT"});
        EXPECT_EQ(worker.connection.statements, std::vector<Statement*>{&moved});
    }
    EXPECT_FALSE(moved); // its connection is closed
}

TEST(Statement, AFailedAllocationMarksTheConnection) {
    const ScriptedDriver driver;
    WorkerAtWork worker;
    Statement statement;
    driver.add("answer SQLAllocHandle ERROR\n");
    EXPECT_EQ(MyAllocStmt(worker.connection, statement), SQL_ERROR);
    EXPECT_TRUE(!statement && worker.connection.broken);
    EXPECT_EQ(worker.connection.last_error, "[MyAllocStmt] SqlAllocStmt");
}

// In each case, the connection breaks in one step. If it can be repaired, the operation begins again, and sets the scroll
// options again.
TEST(AllocAndPrepare, BeginsAgainAfterARepairAndReportsAFailureOnce) {
    struct Case {
        const char* function;
        const char* last_error;
    };
    const Case cases[] = {
        {"SQLAllocHandle", "[Test] SqlAllocStmt"},
        {"SQLPrepareW", "[Test] Prepare: SELECT   ?  "},
    };
    const global::TUNIVAL values(global::TUNIVALKIND::REC);
    const Preparation preparation{.operation = "Test",
                                  .text = "SELECT #PAR#",
                                  .key_mode = false,
                                  .rowset_size = 20,
                                  .values = values,
                                  .position = D_READRECORD(0)};
    const Lines whole{"SQLSetStmtAttr 0=0",  "SQLSetStmtAttr 6=0",   "SQLSetStmtAttr 7=1",
                      "SQLSetStmtAttr 9=20", "SQLSetStmtAttr 27=20", "SQLPrepareW SELECT   ?  "};
    for (const Case& expected : cases) {
        for (const int repairs : {0, 1}) {
            SCOPED_TRACE(expected.function + std::to_string(repairs));
            const WrittenLines lines;
            const ScriptedDriver driver;
            WorkerAtWork worker;
            worker.repairs = repairs;
            driver.add("answer " + std::string(expected.function) + " DEAD 08S01 3 lost\n");

            Statement statement;
            EXPECT_EQ(Alloc_And_Prepare(worker.connection, statement, preparation, worker.caller), repairs == 1);
            EXPECT_EQ(worker.asked.size(), 1u);
            EXPECT_EQ(WrittenLines::take(), (Lines{"E *** Error in ", "E " + std::string(expected.last_error), "E the request",
                                                   "E (08S01)lost ErrorCode= 3"}));
            if (repairs == 1) {
                Lines calls = driver.calls({"SQLSetStmtAttr", "SQLPrepareW"});
                calls.erase(calls.begin(), calls.end() - static_cast<std::ptrdiff_t>(std::min(calls.size(), whole.size())));
                EXPECT_EQ(calls, whole);
                EXPECT_EQ(statement.opening(), worker.connection.opening);
            }
        }
    }
}

TEST(ScrollOptions, BecomeAttributes) {
    struct Case {
        SQLLEN keyset;
        SQLUSMALLINT rowset;
        SQLRETURN result;
        Lines calls;
    };
    const Case cases[] = {
        {SQL_SCROLL_STATIC,
         5,
         SQL_SUCCESS,
         {"SQLSetStmtAttr 6=3", "SQLSetStmtAttr 7=2", "SQLSetStmtAttr 9=5", "SQLSetStmtAttr 27=5"}},
        {SQL_SCROLL_DYNAMIC,
         5,
         SQL_SUCCESS,
         {"SQLSetStmtAttr 6=2", "SQLSetStmtAttr 7=2", "SQLSetStmtAttr 9=5", "SQLSetStmtAttr 27=5"}},
        {10,
         5,
         SQL_SUCCESS,
         {"SQLSetStmtAttr 6=1", "SQLSetStmtAttr 7=2", "SQLSetStmtAttr 8=10", "SQLSetStmtAttr 9=5", "SQLSetStmtAttr 27=5"}},
        {5, 10, SQL_ERROR, {}},
        {-4, 5, SQL_ERROR, {}},
    };
    const ScriptedDriver driver;
    WorkerAtWork worker;
    for (const Case& expected : cases) {
        Statement statement;
        ASSERT_EQ(MyAllocStmt(worker.connection, statement), SQL_SUCCESS);
        driver.calls();
        EXPECT_EQ(sql_3x::utils::SQLSetScrollOptions(statement.handle(), SQL_CONCUR_LOCK, expected.keyset, expected.rowset),
                  expected.result);
        EXPECT_EQ(driver.calls(), expected.calls);
    }
}

TEST(Diagnostics, BecomeTheThreadsLastError) {
    using threadvalue::SQLERROR_ATTRIBUTE;
    const ScriptedDriver driver;
    WorkerAtWork worker;
    Statement statement;
    ASSERT_EQ(MyAllocStmt(worker.connection, statement), SQL_SUCCESS);
    const auto read_after = [&](const std::string& answer) {
        driver.add("answer SQLPrepareW ERROR " + answer + "\n");
        SQLPrepareW(statement.handle(), WideText("").data(), SQL_NTS);
        EXPECT_TRUE(Get_Diag_Text(worker.connection, statement));
        return threadvalue_errormsg::SQLERROR_ATTRIBUTE;
    };
    EXPECT_EQ(read_after("42000 -17 bad"), "(42000)bad ErrorCode=-17");
    EXPECT_EQ(SQLERROR_ATTRIBUTE, -17);
    EXPECT_EQ(read_after("HY000 0 " + std::string(600, 'x')), "(HY000)" + std::string(511, 'x') + " ErrorCode= 0");
    EXPECT_EQ(read_after(""), "ErrorCode= ??? - Get Error Failure");
    EXPECT_EQ(SQLERROR_ATTRIBUTE, SQL_NO_DATA);

    CloseDatabase(worker.connection, true);
    EXPECT_FALSE(Get_Diag_Text(worker.connection, statement));
    EXPECT_EQ(SQLERROR_ATTRIBUTE, SQL_NO_DATA);
    SQLERROR_ATTRIBUTE = 0;
    EXPECT_FALSE(Get_Diag_Text(worker.connection, statement));
    EXPECT_EQ(SQLERROR_ATTRIBUTE, 1);
    EXPECT_THROW(sql_3x::utils::Get_Error_Text(nullptr, nullptr, nullptr), errors::PROGRAM_ERROR);
}
