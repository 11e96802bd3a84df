// Where the lines about databases go.
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "quillon/records/column_list.h"
#include "quillon/records/db_log.h"
#include "tests/quillon/records/records.h"
#include "tests/test_settings.h"

using namespace utility;

namespace {

class Logs : public testing::Test {
protected:
    Logs() : settings_(std::string(TestSettings::installation) + "ApplDir=\"" + directory_.path() + "\"\n") {
        EXPECT_TRUE(textlog::Open(textlog::Default_Log(), 1, "app", "process"));
    }
    ~Logs() override { textlog::Close(textlog::Default_Log()); }

    // The lines of a log without their times.
    std::vector<std::string> lines(const std::string& log) const {
        constexpr std::size_t time = std::string_view("08:15:00.123 26.12 ").size();
        std::vector<std::string> result;
        std::string text = content_of(directory_ / ("app/trace/" + log + ".log"));
        for (std::size_t end; (end = text.find("\r\n")) != text.npos; text.erase(0, end + 2))
            result.push_back(text.substr(time, end - time));
        return result;
    }

    TemporaryDirectory directory_;
    TestSettings settings_;
};

using Lines = std::vector<std::string>;

} // namespace

TEST_F(Logs, OfADatabaseAreItsOwnOrNamed) {
    Plant plant;
    const auto& database = plant.database;
    const auto worker = plant.worker(-1, 3);
    Db_Log_Database(*database, "first");
    Db_Trace(*worker, "not wanted");
    worker->debug = true;
    Db_Trace(*worker, [] { return std::string("SQL_FETCH BEG"); });
    Performance_Warning(database.get(), *worker, 6);
    ASSERT_TRUE(textlog::Open(database->log, 1, "app", "PLANT"));
    Db_Log(*worker, "second");
    Performance_Warning(database.get(), *worker, 6);
    Performance_Warning(nullptr, *worker, 7);
    textlog::Close(database->log);

    EXPECT_EQ(lines("process"), (Lines{"Db PLANT first", "Db PLANT con 3:SQL_FETCH BEG",
                                       "con 3:performance warning: 6 requests (unknown database!)",
                                       "con 3:performance warning: 7 requests (unknown database!)"}));
    EXPECT_EQ(lines("PLANT"), (Lines{"second", "con 3:performance warning: 6 requests"}));
}

TEST_F(Logs, ReportInvalidColumnLists) {
    Parse_Column_List("keys", "PUMPS", 8, "1,2,9", BelowFirst::refuse);
    Parse_Column_List("optional indexes", "PUMPS", 8, "-1,2", BelowFirst::drop);
    Log_Columns_Updated("not null indexes", "PUMPS");
    EXPECT_EQ(lines("process"),
              (Lines{"Error: table PUMPS has invalid keys:1,2,9", "Info: not null indexes for PUMPS have been updated"}));
}
