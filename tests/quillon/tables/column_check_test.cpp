// Compares the definition of a table with the columns that it has in the database.
#include "quillon/tables/column_check.h"

#include <gtest/gtest.h>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/odbc.h"
#include "quillon/tables/rows/constraints.h"
#include "tests/odbc/script.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"
#include "tests/quillon/tables/table.h"

using namespace utility;
using enum global::TCOLUMNKIND;
using Lines = std::vector<std::string>;
using nrstruct_sql::TCOLUMNDESCRIPT;

namespace {

// The catalogue row that describes a column of the table "t".
std::string catalogue_row(const std::string& name, int type) {
    return "row c|s|t|" + name + "|" + std::to_string(type) + "|X|10|20|NULL|10|1|r|d|1|1|1|1|YES\n";
}
const std::string answer = "answer SQLColumnsW SUCCESS\n";

class TableCheck : public testing::Test {
protected:
    TableCheck() {
        define_structure({{"A", INT}, {"B", TIMA}});
        Handle_Table_Msg(table_message());
    }

    std::shared_ptr<const TTABLECOLUMNS> test(AskDatabase ask = AskDatabase::when_changed) {
        return Test_Table_Columns(*Find_Table(table_id), *plant_.database, worker_.connection, worker_.caller, ask);
    }
    std::size_t questions() const { return driver_.calls({"SQLColumnsW"}).size(); }

    const WrittenLines lines_;
    ProcessLog log_;
    const ScriptedDriver driver_;
    Plant plant_{"", database_id};
    WorkerAtWork worker_;
};

} // namespace

TEST_F(TableCheck, AsksOnceForEachDefinition) {
    driver_.add(answer + catalogue_row("a", SQL_VARCHAR) + catalogue_row("b", SQL_TYPE_TIMESTAMP));
    const auto first = test();
    ASSERT_TRUE(first);
    EXPECT_EQ(first->qualified_name, R"("t")");
    EXPECT_TRUE(first->descriptions[0].found && first->descriptions[1].found);
    EXPECT_EQ(log_.lines().back(), "Db  Table t (Samples) text data mapped to non-text columns:A,");
    EXPECT_EQ(test(), first);
    EXPECT_EQ(questions(), 1);

    driver_.add(answer + catalogue_row("A", SQL_INTEGER));
    EXPECT_NE(test(AskDatabase::always), first);
    Handle_Table_Msg(table_message());
    EXPECT_FALSE(test()); // the catalogue does not contain the table
    EXPECT_NE(threadvalue_errormsg::SQLERROR_ATTRIBUTE, "");
    driver_.add(answer + catalogue_row("A", SQL_INTEGER));
    EXPECT_TRUE(test());
    define_structure({{"A", INT}});
    driver_.add(answer + catalogue_row("A", SQL_INTEGER));
    EXPECT_EQ(test()->descriptions.size(), 1);
    EXPECT_EQ(questions(), 4);

    structures().Clear();
    EXPECT_EQ(test()->structure, nullptr);
    EXPECT_EQ(questions(), 0);
}

TEST(TableColumns, AreComparedWithTheStructure) {
    struct Case {
        global::TCOLUMNKIND kind;
        std::int32_t sql_type; // 0: not in the database
        bool not_null;
        TCOLUMNDIFFERENCES differences = {};
    };
    const Case cases[] = {
        {INT, SQL_VARCHAR, false, {.text = "X,"}},           {TIMA, SQL_WCHAR, false, {.text = "X,"}}, {TEXT, SQL_CHAR, false},
        {TIMR, SQL_TYPE_TIMESTAMP, false, {.number = "X,"}}, {TIMA, SQL_TYPE_TIMESTAMP, false},        {BOOL, SQL_BIT, false},
        {REAL, SQL_BIGINT, true, {.not_null = "X,"}},        {INT, 0, false, {.missing = "X,"}},
    };
    const auto compare = [](const TTABLEDEFINITION& definition, const Case& column) {
        const sqlrec32::TSTRUCTITEMDATA structure[] = {structure_column("FIRST"), structure_column("X", column.kind)};
        const TCOLUMNDESCRIPT descriptions[] = {
            {.sql_type = SQL_INTEGER, .found = true},
            {.sql_type = column.sql_type, .found = column.sql_type != 0, .not_null = column.not_null}};
        return Compare_Table_Columns(definition, structure, descriptions, {});
    };
    for (const Case& expected : cases) EXPECT_EQ(compare({}, expected), expected.differences) << expected.sql_type;

    TTABLEDEFINITION definition;
    definition.optional_columns = definition.not_null_columns = {1, 2};
    EXPECT_EQ(compare(definition, {INT, 0, false}), TCOLUMNDIFFERENCES{});
    EXPECT_EQ(compare(definition, {INT, SQL_INTEGER, true}), TCOLUMNDIFFERENCES{});
    definition.not_null_columns = {3, 2}; // the columns are recognised only in ascending order
    EXPECT_EQ(compare(definition, {INT, SQL_INTEGER, true}).not_null, "X,");
}

TEST(NotNullColumns, MustHaveAValueInEveryRow) {
    const WrittenLines lines;
    define_structure({{"ID", INT}, {"VALUE", REAL}, {"UNIT", TEXT}});
    m::d::CDB_TABLEMSG message = table_message();
    message.table.not_null_columns = "2,3";
    Handle_Table_Msg(message);
    const TTABLECOLUMNS columns{.table = Find_Table(table_id)->definition.get(),
                                .structure = Find_Structure(structure_id),
                                .qualified_name = "T",
                                .descriptions = {}};
    const nrstruct_sql::TDBCONNECTION connection;
    using enum global::TUNIVALKIND;
    const auto row = [](bool has_value, bool has_unit) {
        return Row{null(global::TUNIVALKIND::INT), has_value ? value(RE, 1) : null(RE), has_unit ? value("") : null(TXT)};
    };
    threadvalue_errormsg::SQLERROR_ATTRIBUTE = "before";
    EXPECT_TRUE(Check_Not_Null_Constraints(connection, "DB_INSERT ", columns, record_of({row(true, true)})));
    EXPECT_EQ(threadvalue_errormsg::SQLERROR_ATTRIBUTE, "before");

    Table rows{row(false, true), row(true, false), row(false, true)};
    EXPECT_FALSE(Check_Not_Null_Constraints(connection, "DB_INSERT ", columns, record_of(rows)));
    EXPECT_EQ(threadvalue::SQLERROR_ATTRIBUTE, -70001);
    EXPECT_EQ(threadvalue_errormsg::SQLERROR_ATTRIBUTE,
              R"(DB_INSERT : Column "VALUE" [row # 1 3], "UNIT" [row # 2] in table T cannot be NULL!)"
              " User defined constraint on Norda table object was violated.");
    rows.insert(rows.end(), 12, row(false, true));
    EXPECT_FALSE(Check_Not_Null_Constraints(connection, "DB_INSERT ", columns, record_of(rows)));
    EXPECT_NE(threadvalue_errormsg::SQLERROR_ATTRIBUTE.find(R"([row # 1 3 4 5 6 7 8 9 10 11 ...], "UNIT" [row # 2])"),
              std::string::npos);
}
