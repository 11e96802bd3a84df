// Edits through a real cursor of an ODBC driver. The tests use PostgreSQL's driver, because no other one with such a cursor is
// available. The program itself does not edit pages of PostgreSQL in this way.
#include <gtest/gtest.h>

#include "quillon/pages/page_read.h"
#include "quillon/pages/row_edit.h"
#include "quillon/tables/column_check.h"
#include "tests/odbc/script.h"
#include "tests/quillon/state/records.h"
#include "tests/quillon/tables/table.h"

using namespace nrstruct_sql;
using m::o::TBROWSEREDIT;
using enum global::TUNIVALKIND;

TEST(CursorEdits, ReachTheTable) {
    const TestDatabase database(Engine::postgresql);
    database.client("CREATE TABLE t (id INTEGER PRIMARY KEY, v TEXT); INSERT INTO t VALUES (1, 'a'), (2, 'b'), (3, 'c');");
    const Plant plant("", database_id);
    WorkerAtWork worker(database.data_source());
    TDBCONNECTION& connection = worker.connection;
    connection.driver.cannot_edit_by_cursor = false;
    define_structure({{"id", global::TCOLUMNKIND::INT}, {"v", global::TCOLUMNKIND::TEXT}});
    utility::Handle_Table_Msg(table_message());
    const auto table = Test_Table_Columns(*utility::Find_Table(table_id), *plant.database, connection, worker.caller);
    ASSERT_TRUE(table);

    utility::TBROWSERSTATE state;
    state.select = PrepareSelectStmt(nullptr,
                                     {.table = table->qualified_name,
                                      .structure = table->structure->columns,
                                      .descriptions = table->descriptions,
                                      .order = "id",
                                      .rowset_size = 5},
                                     connection, worker.caller);
    ASSERT_TRUE(state.select);
    const auto edit = [&](auto& operation, TBROWSEREDIT action, std::int32_t row, std::int32_t column, const Row& values) {
        const global::TUNIVAL record = values.empty() ? global::TUNIVAL() : record_of({values});
        return operation(state, RowEdit{action, *table, row, column, record}, Operation{connection, worker.caller});
    };
    ASSERT_EQ(ReadPage(state, *table, {Direction::first}, PageReader::browser, connection, worker.caller), PageRead::done);
    EXPECT_TRUE(edit(PositionedUpdate, TBROWSEREDIT::UPDATE, 1, 2, {null(INT), value("Žďár")}));
    EXPECT_TRUE(edit(PositionedInsert, TBROWSEREDIT::INSERT, 0, 0, {value(INT, 4), value("new")}));
    EXPECT_TRUE(edit(PositionedDelete, TBROWSEREDIT::DELETE, 2, 0, {}));
    EXPECT_EQ(database.client("SELECT * FROM t ORDER BY id;"), "1|Žďár\n3|c\n4|new\n");
}
