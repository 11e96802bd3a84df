#include "process/texts/transaction_kinds.h"

#include <gtest/gtest.h>

#include <thread>

#include "base/errors.h"
#include "process/threads/last_sql_error.h"

TEST(TransactionImage, EveryKind) {
    const std::string images[] = {"",       " B(7)",   " BNC(7)", " BCO(7)", " AO(7)",
                                  " AR(7)", " COO(7)", " COB(7)", " CRO(7)", " CRB(7)"};
    for (std::uint8_t kind = 0; kind < 10; ++kind) EXPECT_EQ(transstore::Image_State(kind, 7), images[kind]);
    EXPECT_EQ(transstore::Image_State(1, 4294967295u), " B(4294967295)");
    EXPECT_THROW(transstore::Image_State(10, 0), errors::RANGE_ERROR);
}

TEST(SqlErrorSlot, BelongsToTheThread) {
    threadvalue_errormsg::Set_SQL_Error(0, "first");
    std::thread([] {
        EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, 0);
        threadvalue_errormsg::Set_SQL_Error(255, "other");
        EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70255);
    }).join();
    EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70000);
    EXPECT_EQ(threadvalue_errormsg::SQLERROR_ATTRIBUTE, "first");
}
