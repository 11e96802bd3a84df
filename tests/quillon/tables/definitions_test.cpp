// Structures and tables as the kernel defines them.
#include <gtest/gtest.h>

#include <ctime>

#include "quillon/state/databases.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/reports/table_triggers.h"
#include "tests/quillon/state/records.h"
#include "tests/quillon/tables/table.h"
#include "tests/support/written_lines.h"

using namespace utility;
using enum global::TCOLUMNKIND;
using Lines = std::vector<std::string>;
using Positions = std::vector<std::int32_t>;

namespace {

class Definitions : public testing::Test {
protected:
    Definitions() { databases().Insert({database_id, plant_.database}); }
    ~Definitions() override {
        periodic_deletes().Clear();
        tables().Clear();
        structures().Clear();
        databases().Clear();
    }

    static std::shared_ptr<const TTABLEDEFINITION> table() { return Find_Table(table_id)->definition.get(); }

    Lines refreshed_;
    const WrittenLines written_;
    ProcessLog log_;
    Plant plant_{"", database_id};
};

} // namespace

TEST_F(Definitions, GiveTablesTheirColumns) {
    struct Case {
        const char *keys, *optional, *not_null;
        Positions key_positions, optional_positions, not_null_positions;
        Lines log;
    };
    const Case cases[] = {
        {"2, 1", "3", "", {2, 1}, {3}, {}, {}},
        {"0", "", "0", {}, {}, {}, {}},
        {"1,9", "0,2", "3,-1", {}, {2}, {3}, {"Error: table Samples has invalid keys:1,9"}},
        {"1,0",
         "2,x",
         "4",
         {},
         {},
         {},
         {"Error: table Samples has invalid keys:1,0", "Error: table Samples has invalid optional indexes:2,x",
          "Error: table Samples has invalid not null indexes:4"}},
    };
    define_structure({{"A", INT}, {"B", INT}, {"C", INT}});
    for (const Case& expected : cases) {
        m::d::CDB_TABLEMSG message = table_message(expected.keys);
        message.table.optional_columns = krvu::sbutf8::BOUNDED_1000(expected.optional);
        message.table.not_null_columns = krvu::sbutf8::BOUNDED_1000(expected.not_null);
        Handle_Table_Msg(message);
        EXPECT_EQ(table()->key_columns, expected.key_positions);
        EXPECT_EQ(table()->optional_columns, expected.optional_positions);
        EXPECT_EQ(table()->not_null_columns, expected.not_null_positions);
        EXPECT_EQ(log_.lines(), expected.log);
    }
}

TEST_F(Definitions, FollowTheStructure) {
    Handle_Table_Msg(table_message("1,3"));
    EXPECT_EQ(log_.lines(), Lines{"Error: structure definition with HOBJ 2147483655 for table Samples not found!"});
    EXPECT_EQ(table()->key_columns, Positions{});
    const auto record = Find_Table(table_id);
    const TableTriggers triggers{table_id};

    define_structure({{"A", INT}, {"B", INT}, {"C", INT}});
    EXPECT_EQ(table()->key_columns, (Positions{1, 3}));
    EXPECT_EQ(log_.lines(), Lines{"Info: keys for Samples have been updated"});
    define_structure({{"A", INT}, {"B", INT}, {"C", INT}});
    EXPECT_EQ(log_.lines(), Lines{});
    define_structure({{"A", INT}});
    EXPECT_EQ(table()->key_columns, Positions{});
    EXPECT_EQ(log_.lines(), (Lines{"Error: table Samples has invalid keys:1,3", "Info: keys for Samples have been updated"}));
    for (const auto& [id, operation] : triggers.noticed())
        refreshed_.push_back(std::to_string(id) + " " + std::string(enumeration::image(operation)));
    EXPECT_EQ(refreshed_, Lines(3, "600 TAB_DB_REFRESH_TABLE"));
    EXPECT_EQ(Find_Table(table_id), record);
}

// After a change of kernels, a plant with thousands of tables has to wait until all structures have been defined again.
TEST_F(Definitions, OfAStructureDoNotGoThroughTheTablesOfOthers) {
    constexpr std::uint32_t count = 1500;
    const auto define_structures = [] {
        const std::clock_t start = std::clock();
        for (m::d::CSTRUCTMSG message; message.object.item.object_id < count; ++message.object.item.object_id)
            Handle_Struct_Msg(message);
        return std::clock() - start;
    };
    const std::clock_t without_tables = define_structures();
    for (std::uint32_t number = 0; number < count; ++number) {
        m::d::CDB_TABLEMSG message = table_message("");
        message.object.item.object_id = table_id + number;
        message.table.structure_id = number;
        Handle_Table_Msg(message);
    }
    EXPECT_LT(define_structures(), 20 * without_tables);

    // The triggers of other tables are told, too.
    const TableTriggers triggers{table_id, table_id + 1, table_id + count};
    triggers.noticed();
    define_structure({{"A", INT}});
    using enum calltabtrigger::TTABOPERATION;
    EXPECT_EQ(triggers.noticed(),
              (TableTriggers::Notices{{table_id, TAB_DB_REFRESH_TABLE}, {table_id + 1, TAB_DB_REFRESH_TABLE}}));
}

TEST_F(Definitions, RegisterTablesForThePeriodicDelete) {
    struct Case {
        std::int32_t depth, column;
        const char* time_column; // null: the table is not registered for the deletion of old rows
        const char* problem = nullptr;
    };
    const Case cases[] = {
        {12, 3, "C"},
        {12, 4, "D"},
        {0, 3, nullptr},
        {12, 0, nullptr},
        {12, 5, nullptr, "Error: table Samples has DB_DeepCol= 5 but structure definition with HOBJ 2147483655 has size of 4"},
        {12, -1, nullptr, "Error: table Samples has DB_DeepCol=-1 but structure definition with HOBJ 2147483655 has size of 4"},
        {-12, 3, nullptr, "Error: table Samples has time depth-12, no rows are deleted"},
        {12, 2, nullptr, "Error: table Samples has time-depth column B type TIMR, expecting Absolute time!"},
    };
    define_structure({{"A", INT}, {"B", TIMR}, {"C", TIMA}, {"D", HOBJ_TYPE}});
    for (const Case& expected : cases) {
        m::d::CDB_TABLEMSG message = table_message();
        message.table.time_depth = expected.depth;
        message.table.DB_DeepCol = expected.column;
        Handle_Table_Msg(message);
        const auto registered = periodic_deletes().Find(table_id);
        EXPECT_EQ(registered.has_value(), expected.time_column != nullptr);
        if (registered && expected.time_column) {
            EXPECT_EQ(registered->time_column, std::string_view(expected.time_column));
            EXPECT_EQ(registered->database, plant_.database);
            EXPECT_EQ(registered->definition, table());
        }
        const Lines problem = expected.problem ? Lines{expected.problem} : Lines{};
        const Lines errors = log_.lines("process_ERR"), info = log_.lines();
        EXPECT_TRUE(errors == problem || info == problem) << testing::PrintToString(errors) << testing::PrintToString(info);
    }
    EXPECT_EQ(WrittenLines::take(), Lines{"E " + std::string(std::end(cases)[-1].problem)}); // the alarm

    databases().Clear();
    m::d::CDB_TABLEMSG message = table_message();
    message.table.time_depth = 12;
    message.table.DB_DeepCol = 3;
    Handle_Table_Msg(message);
    EXPECT_TRUE(periodic_deletes().Is_Empty());
}
