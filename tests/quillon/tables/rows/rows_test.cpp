// The rows of tables in real databases.
#include <gtest/gtest.h>

#include "process/threads/last_sql_error.h"
#include "quillon/tables/column_check.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"
#include "tests/odbc/script.h"
#include "tests/quillon/state/records.h"
#include "tests/quillon/tables/table.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/odbc_times.h"

// This namespace separates the names of value kinds from the same names of column kinds in the neighbouring files.
namespace rows_test {

using namespace nrstruct_sql;
using global::TCOLUMNKIND;
using global::TUNIVAL;
using enum global::TUNIVALKIND;
using Lines = std::vector<std::string>;

class TableRows : public testing::TestWithParam<Engine> {
protected:
    TableRows() {
        nrcalendar::Set_Local_Offsets(3600, 3600);
        const std::string timestamp = GetParam() == Engine::mariadb ? "DATETIME(3)" : "TIMESTAMP";
        const std::string any_text = GetParam() == Engine::postgresql ? "VARCHAR" : "TEXT";
        database_.client("CREATE TABLE t (id INTEGER, line INTEGER, name VARCHAR(20) NOT NULL, level NUMERIC(10,3), moment " +
                         timestamp + ", is_on BOOLEAN, remark " + any_text + ", PRIMARY KEY (id, line));");
        define_structure({{"id", TCOLUMNKIND::INT},
                          {"line", TCOLUMNKIND::INT},
                          {"name", TCOLUMNKIND::TEXT},
                          {"level", TCOLUMNKIND::REAL},
                          {"spare", TCOLUMNKIND::INT}, // this column is not in the database
                          {"moment", TCOLUMNKIND::TIMA},
                          {"is_on", TCOLUMNKIND::BOOL},
                          {"remark", TCOLUMNKIND::TEXT}});
        utility::Handle_Table_Msg(table_message("1,2"));
        columns_ = Test_Table_Columns(*utility::Find_Table(table_id), *plant_.database, worker_.connection, worker_.caller);
        if (!columns_) throw std::runtime_error("the table has no columns");
    }

    static Row row(std::int32_t id, std::string name, double level = 0) {
        return {value(INT, id), value(INT, 1), value(std::move(name)), value(RE, level), value(INT, 9), null(TMA),
                null(BO),       null(TXT)};
    }
    TWHERE keys(const TUNIVAL& rows) const { return Where_Keys(*columns_, rows, worker_.connection); }

    Inserted insert(const Table& rows, TROWERRORS* errors = nullptr) {
        return InsertRecord({*columns_, record_of(rows)}, worker_.connection, worker_.caller, errors);
    }
    bool update(const Table& rows, const TROWERRORS* errors = nullptr) {
        const TUNIVAL written = record_of(rows);
        return UpdateRecord({*columns_, written}, keys(written), worker_.connection, worker_.caller, errors);
    }
    bool insert_or_update(const Table& rows) {
        TROWERRORS errors;
        const Inserted inserted = insert(rows, &errors);
        return inserted == Inserted::all || (inserted == Inserted::some && update(rows, &errors));
    }
    bool remove(const TWHERE& where) { return DeleteRecord(*columns_, where, worker_.connection, worker_.caller); }

    TREADROWS read(const TWHERE& where, std::int32_t rows, std::int32_t limit = 100) {
        return EventRead({.table = *columns_, .where = where, .rows = rows, .row_limit = limit}, worker_.connection,
                         worker_.caller);
    }
    std::string stored() const { return database_.client("SELECT id, name FROM t ORDER BY id;"); }

    const WrittenLines lines_;
    const TestDatabase database_{GetParam()};
    Plant plant_{"", database_id};
    WorkerAtWork worker_{database_.data_source()};
    std::shared_ptr<const utility::TTABLECOLUMNS> columns_;
};

TEST_P(TableRows, ComeBackAsTheyWereWritten) {
    const std::string text = "P\u0159\u00EDli\u0161 \U0001F600 'x' Ústí Ø";
    const double day = nrcalendar::odbc::From_Timestamp({2024, 1, 2, 0, 0, 0, 678'000'000});
    Table rows{{value(INT, 1), value(INT, 1), value(text), value(RE, -1234.125), null(INT), value(TMA, day), value(BO, 1),
                value(std::string(3000, 'z'))},
               {value(INT, 2), value(INT, 1), value("b"), null(RE), null(INT), null(TMA), null(BO), null(TXT)}};
    ASSERT_EQ(insert(rows), Inserted::all);
    EXPECT_EQ(database_.client("SELECT name, moment FROM t WHERE level < -1234.12 OR id = 2 ORDER BY id;"),
              text + "|2024-01-02 01:00:00.678\nb|NULL\n");

    for (const Row& row : rows) EXPECT_EQ(shown(read(keys(record_of({row})), TREADING::one_row).rows), expected({row}));
    rows[1].back() = value(""); // a NULL text is read as an empty one, unless its row is read alone
    EXPECT_EQ(shown(read({.text = "1=1 ORDER BY id", .keys = {}, .values = {}}, TREADING::all_rows).rows), expected(rows));
    EXPECT_TRUE(update(rows)); // changes nothing
    EXPECT_EQ(shown(read({.text = "1=1 ORDER BY id", .keys = {}, .values = {}}, TREADING::count_rows).rows), expected(rows));
}

TEST_P(TableRows, AreWrittenAllOrNotAtAll) {
    EXPECT_EQ(insert({row(1, "a"), row(2, "b"), row(1, "again")}), Inserted::failed);
    EXPECT_EQ(insert({row(1, "a"), row(2, "b")}), Inserted::all);
    EXPECT_EQ(stored(), "1|a\n2|b\n");

    EXPECT_FALSE(update({row(1, "x"), row(3, "missing")}));
    EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70005);
    Row null_name = row(2, "");
    null_name[2] = null(TXT);
    EXPECT_FALSE(update({row(1, "x"), null_name}));
    EXPECT_FALSE(update({row(1, "x"), {value(INT, 2), value(INT, 1), value(INT, 3)}})); // the name is a number
    EXPECT_TRUE(update({row(1, "c")}));
    EXPECT_EQ(stored(), "1|c\n2|b\n");

    EXPECT_TRUE(insert_or_update({row(3, "new"), row(2, "changed"), row(4, "newer")}));
    EXPECT_EQ(stored(), "1|c\n2|changed\n3|new\n4|newer\n");
    EXPECT_FALSE(insert_or_update({row(5, "new"), row(2, "changed twice"), {value(INT, 6), value(INT, 1), null(TXT)}}));
    EXPECT_TRUE(insert_or_update({row(4, "newest")}));
    EXPECT_EQ(stored(), "1|c\n2|changed\n3|new\n4|newest\n");

    worker_.connection.auto_commit = false;
    EXPECT_EQ(insert({row(7, "of a transaction")}), Inserted::all);
    Rollback(worker_.connection);
    EXPECT_EQ(stored(), "1|c\n2|changed\n3|new\n4|newest\n");
}

TEST_P(TableRows, AreFoundByKeysAndByConditions) {
    ASSERT_EQ(insert({row(1, "a", 1), row(2, "b", 2), row(3, "c", 3), row(4, "d", 4)}), Inserted::all);
    const TWHERE above{.text = "level > ? AND name <> ?", .keys = {}, .values = record_of({{value(RE, 1), value("c")}})};
    EXPECT_EQ(global::Rec_Rows(read(above, TREADING::count_rows).rows), 2);
    EXPECT_TRUE(UpdateRecord({*columns_, record_of({row(2, "B", 2)})},
                             {.text = "name = ?", .keys = {}, .values = record_of({{value("b")}})}, worker_.connection,
                             worker_.caller));
    EXPECT_FALSE(UpdateRecord({*columns_, record_of({row(1, "x"), row(2, "x")})}, above, worker_.connection, worker_.caller));
    EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70003);
    EXPECT_TRUE(remove(above));
    EXPECT_TRUE(remove(keys(record_of({row(1, "")}))));
    EXPECT_FALSE(remove({}));
    EXPECT_EQ(stored(), "3|c\n");
}

TEST_P(TableRows, AreCutByTheirLimit) {
    ASSERT_EQ(insert({row(1, "a"), row(2, "b"), row(3, "c"), row(4, "d")}), Inserted::all);
    struct Case {
        std::int32_t wanted, limit, rows; // rows: -1 when there is no record at all
        bool has_more;
    };
    const Case cases[] = {{0, 3, 1, false}, {2, 3, 2, false},  {3, 3, 3, false},   {5, 3, 3, true},   {5, 4, 4, false},
                          {-1, 3, 3, true}, {-1, 4, 4, false}, {-2, 3, -1, false}, {-2, 4, 4, false}, {-1, 0, 0, true}};
    for (const Case& expected : cases) {
        SCOPED_TRACE(testing::Message() << expected.wanted << " rows, at most " << expected.limit);
        const TREADROWS result = read({}, expected.wanted, expected.limit);
        EXPECT_TRUE(result.success);
        EXPECT_EQ(result.rows.kind() == REC ? global::Rec_Rows(result.rows) : -1, expected.rows);
        EXPECT_EQ(result.has_more, expected.has_more);
    }
    const TWHERE nothing{.text = "id = 5", .keys = {}, .values = {}};
    EXPECT_FALSE(read(nothing, TREADING::one_row).success);
    for (const std::int32_t wanted : {TREADING::all_rows, TREADING::count_rows, 5}) {
        const TREADROWS result = read(nothing, wanted);
        EXPECT_TRUE(result.success);
        EXPECT_EQ(global::Rec_Columns(result.rows), 8);
        EXPECT_EQ(global::Rec_Rows(result.rows), 0);
    }
}

TEST_P(TableRows, LeaveInBlocks) {
    Table rows;
    for (std::int32_t id = 1; id <= 2500; ++id) rows.push_back(row(id, "n", id));
    ASSERT_EQ(insert(rows), Inserted::all);
    std::vector<std::int32_t> first_and_last;
    const auto note = [&](const TUNIVAL& block) {
        for (const std::int32_t number : {1, global::Rec_Rows(block)})
            first_and_last.push_back(global::Rec_Get_Element(block, number, 1).integer());
    };
    for (const std::int32_t wanted : {TREADING::all_rows, 2100}) {
        const TREADROWS rest = EventRead({.table = *columns_,
                                          .where = {.text = "1=1 ORDER BY id", .keys = {}, .values = {}},
                                          .rows = wanted,
                                          .row_limit = 10'000,
                                          .send_block = note},
                                         worker_.connection, worker_.caller);
        EXPECT_TRUE(rest.success && !rest.has_more);
        EXPECT_EQ(rest.rows.record().word, structure_id);
        note(rest.rows);
    }
    EXPECT_EQ(first_and_last, (std::vector<std::int32_t>{1, 1024, 1025, 2048, 2049, 2500, 1, 1024, 1025, 2048, 2049, 2100}));
}

TEST(TableReading, FailsAtAGap) {
    const WrittenLines lines;
    const utility::TTABLECOLUMNS table{.table = std::make_shared<const utility::TTABLEDEFINITION>(),
                                       .structure = std::make_shared<const utility::CSTRUCTTYPDETAIL>(
                                           utility::CSTRUCTTYPDETAIL{1, "S", {structure_column("A", TCOLUMNKIND::INT)}}),
                                       .qualified_name = "T",
                                       .descriptions = {{.sql_type = SQL_INTEGER, .size = 4, .found = true}}};
    const ScriptedDriver driver;
    WorkerAtWork worker;
    const auto read = [&](const std::string& script) {
        driver.add("answer SQLExecute SUCCESS\n" + script);
        return EventRead({.table = table, .where = {}, .rows = TREADING::all_rows, .row_limit = 10}, worker.connection,
                         worker.caller);
    };
    EXPECT_EQ(shown(read("row 1\nrow 2\n").rows), (Lines{"INT 1", "INT 2"}));
    EXPECT_FALSE(read("row 1\nlost\nrow 3\n").success);
    EXPECT_FALSE(read("row 1\nrow 99999999999\n").success); // too large for the system's integers
    driver.add("answer SQLFetchScroll SUCCESS\nanswer SQLFetchScroll ERROR 08S01 3 lost\n");
    EXPECT_FALSE(read("row 1\n").success);
    EXPECT_TRUE(worker.connection.statements.empty());
}

TEST(TableTypes, AreOracles) {
    const WrittenLines lines;
    for (const auto& [name, type] : {std::pair{"Oracle", TTABLETYPE::TT_IOT}, std::pair{"MySQL", TTABLETYPE::TT_NORMAL}}) {
        const ScriptedDriver driver("name " + std::string(name) + "\nalways SQLExecDirectW SUCCESS\nrow 1\n");
        WorkerAtWork worker;
        driver.calls();
        EXPECT_EQ(Get_Table_Type("it's", worker.connection, worker.caller), type);
        const Lines asked{R"(SQLExecDirectW SELECT COUNT(*) FROM "USER_TABLES" WHERE "IOT_TYPE" = 'IOT' AND )"
                          R"(UPPER("TABLE_NAME") = UPPER('it''s'))"};
        EXPECT_EQ(driver.calls({"SQLExecDirectW"}), type == TTABLETYPE::TT_IOT ? asked : Lines{});
    }
}

INSTANTIATE_TEST_SUITE_P(, TableRows, testing::ValuesIn(engines), engine_name);

} // namespace rows_test
