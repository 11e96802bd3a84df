// The statistics and log lines that requests leave after their execution.
#include "messages/m-db/requests.h"
#include "quillon/reports/durations.h"
#include "quillon/state/databases.h"
#include "tests/quillon/state/records.h"
#include "tests/support/written_lines.h"

#include <gtest/gtest.h>

using namespace utility;
using Lines = std::vector<std::string>;

namespace {

class Statistics : public testing::Test {
protected:
    Statistics() {
        databases().Insert({501, plant.database});
        TTABLEDEFINITION definition;
        definition.object.item.object_name = "PUMPS";
        definition.object.item.database_id = 501;
        table = std::make_shared<TTABLEDETAIL>(900U, definition);
        tables().Insert({900, table});
        con->comment = "report";
    }
    ~Statistics() override {
        databases().Clear();
        tables().Clear();
    }

    // The log lines for a request that has waited `waited` seconds and was executed for `executed` seconds.
    Lines log_of(std::unique_ptr<m::CMESSAGE> message, std::int64_t waited, std::int64_t executed) {
        constexpr std::int64_t second = 1'000'000'000;
        TMSGQUEUEEL request(std::move(message));
        request.table = table;
        const std::int64_t now = rt_util::Now();
        request.arrival = now - (waited + executed) * second;
        WrittenLines::take();
        Log_Query_Duration(*con, request, {}, now - executed * second);
        Lines result = WrittenLines::take();
        for (std::string& line : result) { // removes the milliseconds
            for (std::size_t at = 0; (at = line.find('.', at)) != line.npos; ++at) line.erase(at, 4);
        }
        return result;
    }
    static std::unique_ptr<m::CMESSAGE> closing() { return std::make_unique<m::db::CSQL_CLOSE>(); }

    const WrittenLines lines;
    Plant plant{"", 501};
    const std::shared_ptr<TCONDETAIL> con = plant.con(-1, 3);
    std::shared_ptr<TTABLEDETAIL> table;
};

} // namespace

TEST_F(Statistics, LogARequestThatTookTooLong) {
    EXPECT_EQ(log_of(closing(), 9, 9), Lines{});
    plant.database->execution_limit.seconds = 2;
    EXPECT_EQ(log_of(closing(), 9, 1), Lines{});
    EXPECT_EQ(log_of(closing(), 9, 3),
              Lines{"D Db PLANT con 3:Query execution duration 00:00:03 SQL_FREE Handle 0, Comment {}"});
    plant.database->total_limit.seconds = 5;
    EXPECT_EQ(log_of(closing(), 9, 3),
              Lines{"D Db PLANT con 3:Query total duration 00:00:12, execution 00:00:03 SQL_FREE Handle 0, Comment {}"});
    plant.database->total_limit.only_outside_transactions = true;
    plant.database->execution_limit.only_outside_transactions = true;
    con->auto_commit = false;
    EXPECT_EQ(log_of(closing(), 9, 3), Lines{});
}

TEST_F(Statistics, AreListedForDatabasesAndTheirTables) {
    const auto listing = [](std::string_view wanted, bool is_detailed, bool is_found) {
        WrittenLines::take();
        EXPECT_EQ(Time_Statistics(wanted, is_detailed), is_found);
        Lines result = WrittenLines::take();
        for (std::string& line : result) line.erase(0, 2);
        return result;
    };
    const std::string separator(67, '=');
    EXPECT_EQ(listing("*", true, true), (Lines{separator, separator}));
    plant.database->statistics.Record_Duration(TREQUESTKIND::SQL_SELECT, 1.5, "report");
    plant.database->statistics.Record_Duration(TREQUESTKIND::SQL_SELECT, 0.5, "other");
    table->statistics.Record_Duration(TREQUESTKIND::DB_CONTROL, 61, "import");
    const Lines database = {"->Db PLANT total time 000 00:00:02.000",
                            " Operation SQL_SELECT executions 2 total duration 000 00:00:02.000, average 000 00:00:01.000, "
                            "maximum 000 00:00:01.500 by report"};
    EXPECT_EQ(listing("pl*", false, true), (Lines{separator, database[0], database[1], separator}));
    const Lines detailed = listing("501", true, true);
    ASSERT_EQ(detailed.size(), 7U);
    EXPECT_EQ(detailed[0], "Showing statistics of database PLANT ()");
    EXPECT_EQ(detailed[4], "->Table PUMPS total time 000 00:01:01.000");
    EXPECT_EQ(listing("77", false, false),
              (Lines{"Database with HOBJ 77 not found!", separator, "No matching databases found.", separator}));
}

TEST_F(Statistics, CountForTheTableWhatWorksOnTables) {
    log_of(closing(), 0, 0);
    log_of(std::make_unique<m::db::CSQL_SELECTMSG>(), 0, 0);
    const auto executions = [](const auto& statistics, TREQUESTKIND kind) {
        return statistics.get()[enumeration::code(kind)].executions;
    };
    EXPECT_EQ(executions(table->statistics, TREQUESTKIND::SQL_FREE), 1);
    EXPECT_EQ(executions(plant.database->statistics, TREQUESTKIND::SQL_FREE), 1);
    EXPECT_EQ(executions(plant.database->statistics, TREQUESTKIND::SQL_SELECT), 1);
}
