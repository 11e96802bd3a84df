#include "quillon/state/definitions.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "base/errors.h"
#include "tests/quillon/state/records.h"

using namespace utility;

namespace {

constexpr std::uint32_t table_id = 300, structure_id = 200;

// Both functions store the number of columns in more than one place, so that a test can recognise a mixture of two definitions.
TTABLEDEFINITION table_with(std::size_t columns) {
    TTABLEDEFINITION definition;
    definition.object.item.object_name = krvu::sbutf8::BOUNDED_64("TABLE_" + std::to_string(columns));
    definition.table.structure_id = structure_id;
    definition.table.DB_DeepCol = static_cast<std::int32_t>(columns);
    definition.key_columns.assign(columns, 1);
    return definition;
}
std::shared_ptr<const CSTRUCTTYPDETAIL> structure_with(std::size_t columns) {
    auto structure = std::make_shared<CSTRUCTTYPDETAIL>();
    structure->id = structure_id;
    structure->columns.resize(columns);
    return structure;
}

// Reads the columns as a worker does before it uses the table.
std::shared_ptr<const TTABLECOLUMNS> read_columns(TTABLEDETAIL& table) {
    const synchro::Guard guard(table.catalogue_lock);
    if (auto current = table.current_columns()) return current;
    auto columns = std::make_shared<TTABLECOLUMNS>();
    columns->table = table.definition.get();
    columns->structure = Find_Structure(structure_id);
    columns->descriptions.resize(columns->structure->columns.size());
    table.columns.set(columns);
    return columns;
}

} // namespace

TEST(Definitions, ChangeWhileWorkersReadThem) {
    const auto table = std::make_shared<TTABLEDETAIL>(table_id, table_with(1));
    tables().Insert({table_id, table});
    structures().Insert({structure_id, structure_with(1)});

    std::atomic<bool> done = false;
    std::atomic<int> mixed = 0;
    std::vector<std::jthread> readers;
    std::vector<std::atomic<int>> readings(4);
    for (std::atomic<int>& count : readings) {
        readers.emplace_back([&] {
            while (!done) {
                const auto definition = Find_Table(table_id)->definition.get();
                const std::size_t columns = definition->key_columns.size();
                if (definition->name() != "TABLE_" + std::to_string(columns)) ++mixed;
                const auto read = read_columns(*table);
                if (read->descriptions.size() != read->structure->columns.size()) ++mixed;
                table->statistics.Record_Duration(TREQUESTKIND::DB_CONTROL, 0.5, "reading");
                ++count;
            }
        });
    }
    // Changes the definitions until every reader has read often enough.
    const auto all_have_read = [&] { return std::ranges::all_of(readings, [](const auto& count) { return count >= 200; }); };
    std::size_t columns = 1;
    for (; columns < 300 || !all_have_read(); ++columns) {
        structures().Insert({structure_id, structure_with(columns % 20)});
        table->definition.set(table_with(columns % 16));
        std::this_thread::yield();
    }
    done = true;
    readers.clear();
    EXPECT_EQ(mixed, 0);
    const int total = readings[0] + readings[1] + readings[2] + readings[3];
    EXPECT_EQ(table->statistics.get()[enumeration::code(TREQUESTKIND::DB_CONTROL)],
              (TOPSTATIST{.executions = total, .total = total * 0.5, .longest = 0.5, .slowest = "reading"}));

    // The columns that were read are valid until the table or its structure changes.
    const auto read = read_columns(*table);
    EXPECT_EQ(read_columns(*table), read);
    table->definition.set(table_with(3));
    EXPECT_EQ(table->current_columns(), nullptr);
    EXPECT_NE(read_columns(*table), read);
    structures().Insert({structure_id, structure_with(3)});
    EXPECT_EQ(table->current_columns(), nullptr);
    structures().Remove(structure_id);
    tables().Remove(table_id);
}

TEST(Definitions, GiveObjectsTheirNames) {
    tables().Insert({table_id, std::make_shared<TTABLEDETAIL>(table_id, table_with(1))});
    const Plant plant;
    databases().Insert({0x8000'0000, plant.database});
    EXPECT_EQ(Object_Registry_Image(table_id), "TABLE_1");
    EXPECT_EQ(Object_Registry_Image(0x8000'0000), "PLANT");
    EXPECT_EQ(Object_Registry_Image(1), "???");
    EXPECT_EQ(Object_Registry_Image(0), "");
    tables().Remove(table_id);
    databases().Remove(0x8000'0000);
}

TEST(Statistics, KeepTheLongestRequest) {
    RequestStatistics statistics(table_request_kinds);
    statistics.Record_Duration(TREQUESTKIND::BROWSER_OPEN, 0.0, "first");
    statistics.Record_Duration(TREQUESTKIND::BROWSER_OPEN, 2.0, "second");
    statistics.Record_Duration(TREQUESTKIND::BROWSER_OPEN, 1.0, "third");
    EXPECT_EQ(statistics.get()[0], (TOPSTATIST{.executions = 3, .total = 3.0, .longest = 2.0, .slowest = "second"}));
    EXPECT_THROW(statistics.Record_Duration(TREQUESTKIND::SQL_PREPARE, 1.0, ""), errors::RANGE_ERROR);
}
