// To which logs the lines about databases are written.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "quillon/state/column_list.h"
#include "quillon/state/db_log.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"

using namespace utility;

using Lines = std::vector<std::string>;

TEST(Logs, OfADatabaseAreItsOwnOrNamed) {
    ProcessLog log;
    Plant plant;
    const auto& database = plant.database;
    const auto con = plant.con(-1, 3);
    Db_Log_Database(*database, "first");
    Db_Trace(*con, "not wanted");
    con->debug = true;
    Db_Trace(*con, [] { return std::string("SQL_FETCH BEG"); });
    Performance_Warning(database.get(), *con, 6);
    ASSERT_TRUE(textlog::Open(database->log, 1, "app", "PLANT"));
    Db_Log(*con, "second");
    Performance_Warning(database.get(), *con, 6);
    Performance_Warning(nullptr, *con, 7);
    textlog::Close(database->log);

    EXPECT_EQ(log.lines(), (Lines{"Db PLANT first", "Db PLANT con 3:SQL_FETCH BEG",
                                  "con 3:performance warning: 6 requests (unknown database!)",
                                  "con 3:performance warning: 7 requests (unknown database!)"}));
    EXPECT_EQ(log.lines("PLANT"), (Lines{"second", "con 3:performance warning: 6 requests"}));
}

TEST(Logs, ReportInvalidColumnLists) {
    ProcessLog log;
    Parse_Column_List("keys", "PUMPS", 8, "1,2,9", BelowFirst::refuse);
    Parse_Column_List("optional indexes", "PUMPS", 8, "-1,2", BelowFirst::drop);
    Log_Columns_Updated("not null indexes", "PUMPS");
    EXPECT_EQ(log.lines(),
              (Lines{"Error: table PUMPS has invalid keys:1,2,9", "Info: not null indexes for PUMPS have been updated"}));
}
