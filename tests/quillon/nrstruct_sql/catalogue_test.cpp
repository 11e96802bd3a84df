#include "quillon/nrstruct_sql/catalogue.h"

#include <gtest/gtest.h>

#include "process/arguments/arguments.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"
#include "tests/quillon/nrstruct_sql/structure_column.h"

using namespace nrstruct_sql;
using krvu::sbutf8::BOUNDED_32;
using krvu::sbutf8::BOUNDED_64;
using Lines = std::vector<std::string>;
using enum global::TCOLUMNKIND;

namespace {

// The catalogue row that describes a column of the table "T".
std::string row(const std::string& name, const std::string& type, const std::string& type_name = "X",
                const std::string& size = "10", const std::string& bytes = "20", const std::string& digits = "NULL",
                const std::string& nullable = "1", const std::string& is_nullable = "YES") {
    return "row c|s|T|" + name + "|" + type + "|" + type_name + "|" + size + "|" + bytes + "|" + digits + "|10|" + nullable +
           "|r|d|1|1|1|1|" + is_nullable + "\n";
}

const std::string answer = "answer SQLColumnsW SUCCESS\n";

} // namespace

TEST(TableNames, AreSplitAndQuoted) {
    struct Case {
        std::string_view schema, table, split_schema, split_table, qualified;
    };
    const Case cases[] = {
        {"x", "Orders", "x", "Orders", R"("x"."Orders")"},
        {"", "Orders", "", "Orders", R"("Orders")"},
        {"x", "sales.orders", "sales", "orders", R"("sales"."orders")"},
        {"x", "a.b.c", "a", "b.c", R"("a"."b.c")"},
        {"x", R"("Sa les"."Or ders")", "Sa les", "Or ders", R"("Sa les"."Or ders")"},
        {R"("x")", R"(")", "x", "", R"("x"."")"},
        {"", R"(a"b)", "", R"(a"b)", R"("a""b")"},
    };
    TDBCONNECTION connection;
    connection.quote_character = U'"';
    for (const Case& expected : cases) {
        BOUNDED_32 schema(expected.schema);
        BOUNDED_64 table(expected.table);
        EXPECT_EQ(Qualified_Table_Name(connection, schema, table), expected.qualified);
        Split_Table_Name(connection, schema, table);
        EXPECT_EQ(schema, expected.split_schema);
        EXPECT_EQ(table, expected.split_table);
    }
    BOUNDED_32 schema;
    BOUNDED_64 too_long(std::string(33, 's') + ".t");
    EXPECT_THROW(Split_Table_Name(connection, schema, too_long), errors::LENGTH_ERROR);
}

TEST(Catalogue, IsAskedAsEachKindOfDatabaseWantsIt) {
    struct Case {
        const char* name;
        std::string_view schema;
        const char* arguments;
        bool quotes = true;
    };
    const Case cases[] = {
        {"ACCESS", "Plant", "null|null|Orders|null"},
        {"Microsoft SQL Server", "Plant", "null|null|Orders|null"},
        {"Informix", "Plant", "null|null|Orders|null"},
        {"Oracle", "Plant", "null|PLANT|ORDERS|null"},
        {"PostgreSQL", "Plant", "null|Plant|Orders|null"},
        {"PostgreSQL", "Plant", "null|plant|orders|null", false},
        {"SQL Anywhere", "Plant", "null|Plant|Orders|null"},
        {"Firebird", "Plant", "null|Plant|Orders|null"},
        {"MySQL", "", "null|null|Orders|null"},
        {"MariaDB", "", "null|null|Orders|null"},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.name);
        const WrittenLines lines;
        const ScriptedDriver driver("name " + std::string(expected.name) + "\n");
        WorkerAtWork worker;
        arguments::Quote_Identifiers = expected.quotes;
        GetColumnDescript(worker.connection, BOUNDED_32(expected.schema), "Orders", {}, false, worker.caller);
        arguments::Quote_Identifiers = true;
        EXPECT_EQ(driver.calls({"SQLColumnsW"}), Lines{"SQLColumnsW " + std::string(expected.arguments)});
    }
}

TEST(Catalogue, IsNotAskedForParadox) {
    const ScriptedDriver driver("name PARADOX\n");
    WorkerAtWork worker;
    const auto structure = {structure_column("A"), structure_column("B")};
    const auto catalogue = GetColumnDescript(worker.connection, "", "T", structure, true, worker.caller);
    const TCOLUMNDESCRIPT any{.sql_type = SQL_VARCHAR, .size = 256, .found = true};
    ASSERT_TRUE(catalogue);
    EXPECT_EQ(catalogue->descriptions, (std::vector{any, any}));
    EXPECT_EQ(driver.calls({"SQLColumnsW"}), Lines{});
}

TEST(Catalogue, DescribesTheColumnsOfTheStructure) {
    struct Case {
        const char* name; // of the database
        std::string row;
        TCOLUMNDESCRIPT expected;
    };
    const Case cases[] = {
        {"Oracle", row("teplota", "12"), {12, 10, 0, 0, true, false}},
        {"Oracle", row("TEPLOTA", "8", "X", "10", "20", "3", "0", "NO"), {8, 20, 0, 0, true, true}},
        {"Oracle", row("TEPLOTA", "8", "X", "NULL", "NULL", "3", "0", "NULL"), {8, 0, 0, 0, true, true}},
        {"Firebird", row("TEPLOTA", "8", "X", "10", "5000000000", "3", "NULL", "NULL"), {8, 2'147'483'647, 0, 0, true, false}},
        {"Oracle", row("Teplota ", "8"), {}},
        {"Microsoft SQL Server", row("Teplota", "12", "varchar", "10", "20"), {12, 10, 0, 10, true, false}},
        {"Microsoft SQL Server", row("Teplota", "93", "datetime", "23", "16", "3"), {93, 19, 3, 23, true, false}},
        {"Microsoft SQL Server", row("Teplota", "-154", "Time", "16", "10", "7"), {-154, 19, 7, 16, true, false}},
        {"Microsoft SQL Server", row("Teplota", "-9", "date", "10", "10"), {-9, 10, 0, 10, true, false}},
    };
    for (const Case& expected : cases) {
        const ScriptedDriver driver("name " + std::string(expected.name) + "\n");
        WorkerAtWork worker;
        driver.add(answer + row("other", "4") + expected.row);
        const auto structure = {structure_column("Teplota"), structure_column("Teplota")};
        const auto catalogue = GetColumnDescript(worker.connection, "", "T", structure, false, worker.caller);
        ASSERT_TRUE(catalogue) << expected.row;
        EXPECT_EQ(catalogue->descriptions, (std::vector{expected.expected, TCOLUMNDESCRIPT{}})) << expected.row;
        EXPECT_TRUE(catalogue->listing.empty());
    }
}

TEST(Catalogue, ListsTheTablesColumnsWithTheKindsThatSuitThem) {
    const std::string long_name = "a_name_of_thirty-one_bytes_____ž";
    struct Case {
        const char* name; // of the database
        std::string row;
        std::optional<global::TCOLUMNKIND> kind;
    };
    const Case cases[] = {
        {"Oracle", row("A", "-7"), BOOL},
        {"Oracle", row("A", "2", "X", "1", "1", "0"), INT},
        {"Oracle", row("A", "2", "X", "1", "1", "2"), REAL},
        {"Oracle", row("A", "-5"), INT},
        {"Oracle", row("A", "3"), REAL},
        {"Oracle", row("A", "11"), TIMA},
        {"Oracle", row("A", "91"), TIMA},
        {"Oracle", row("A", "-10"), TEXT},
        {"Oracle", row("A", "-1"), TEXT},
        {"Oracle", row("A", "-4"), std::nullopt},
        {"Oracle", row("A", "-9", "date"), TEXT},
        {"Microsoft SQL Server", row("A", "-9", "date"), TIMA},
        {"Microsoft SQL Server", row("A", "-9", "nvarchar"), TEXT},
        {"Microsoft SQL Server", row("A", "-155", "datetime2"), TIMA},
        {"Microsoft SQL Server", row("A", "-155", "datetimeoffset"), std::nullopt},
    };
    for (const Case& expected : cases) {
        const ScriptedDriver driver("name " + std::string(expected.name) + "\n");
        WorkerAtWork worker;
        driver.add(answer + expected.row);
        const auto catalogue = GetColumnDescript(worker.connection, "", "T", {}, true, worker.caller);
        ASSERT_TRUE(catalogue) << expected.row;
        EXPECT_EQ(catalogue->listing,
                  expected.kind ? (std::vector{TTABLECOLUMN{"A", *expected.kind}}) : std::vector<TTABLECOLUMN>{})
            << expected.name << " " << expected.row;
    }
}

TEST(Catalogue, TheNameOfTheSchemaIsNoPattern) {
    const ScriptedDriver driver;
    WorkerAtWork worker;
    std::string other = row("A", "12");
    other.replace(other.find("|s|"), 3, "|x|");
    driver.add(answer + row("A", "4") + other);
    const auto structure = {structure_column("A")};
    const auto catalogue = GetColumnDescript(worker.connection, "S", "T", structure, false, worker.caller);
    ASSERT_TRUE(catalogue);
    EXPECT_EQ(catalogue->descriptions[0].sql_type, SQL_INTEGER);
}

// In each case, one call fails. If the connection cannot be repaired, there is no result. If it can, the reading begins again.
TEST(Catalogue, IsReadWholeOrNotAtAll) {
    const std::string rows = row("A", "4") + row("B", "4");
    const std::pair<std::string, std::string> cases[] = {
        {"SQLAllocHandle", "SqlAllocStmt"},
        {"SQLColumnsW", "SQLColumns"},
        {"SQLBindCol", "SQLBindCol #2"},
        {"SQLFetch SUCCESS\nanswer SQLFetch", "SQLFetch"},
    };
    for (const auto& [function, step] : cases) {
        for (const int repairs : {0, 1}) {
            SCOPED_TRACE(function + std::to_string(repairs));
            const ScriptedDriver driver;
            WorkerAtWork worker;
            worker.repairs = repairs;
            const std::string failure = "answer " + function + " DEAD\n";
            driver.add((function == "SQLColumnsW" ? "" : answer + rows) + failure + answer + rows);
            const auto structure = {structure_column("A"), structure_column("B")};
            const auto catalogue = GetColumnDescript(worker.connection, "S", "T", structure, true, worker.caller);
            ASSERT_EQ(catalogue.has_value(), repairs == 1);
            EXPECT_TRUE(!catalogue || (catalogue->descriptions[1].found && catalogue->listing.size() == 2));
            EXPECT_EQ(worker.asked.size(), 1u);
            EXPECT_TRUE(worker.asked.front().starts_with("[GetColumnDescript] " + step + R"( "S"."T")"))
                << worker.asked.front();
            EXPECT_TRUE(worker.connection.statements.empty());
        }
    }
}

// Some drivers return a row with the warning that they had to truncate a name.
TEST(Catalogue, TakesARowWithARemarkAndAnAnswerOfAnUnknownWidth) {
    const WrittenLines lines;
    const ScriptedDriver driver;
    WorkerAtWork worker;
    driver.add(answer + row("A", "4", "X", "1", "1", "0", "0", "NO") +
               "answer SQLNumResultCols ERROR\nanswer SQLFetch INFO 01004 0 cut\n");
    const auto structure = {structure_column("A")};
    const auto catalogue = GetColumnDescript(worker.connection, "", "T", structure, false, worker.caller);
    ASSERT_TRUE(catalogue);
    EXPECT_TRUE(catalogue->descriptions[0].found && !catalogue->descriptions[0].not_null);
    EXPECT_EQ(WrittenLines::take(), (Lines{"E *** Error in ", R"(E [GetColumnDescript] SQLNumResultCols "T")", "E the request",
                                           R"(E  error calling SQLNumResultCols for "T")"}));
}

// --- on real databases

class CatalogueOf : public testing::TestWithParam<Engine> {};

TEST_P(CatalogueOf, TheNameIsNoPattern) {
    const TestDatabase database(GetParam());
    const char* const quote = GetParam() == Engine::mariadb ? "`" : "\"";
    const auto quoted = [&](const std::string& name) { return quote + name + quote; };
    database.client("CREATE TABLE " + quoted("T_Y") + " (" + quoted("Id") + " INTEGER NOT NULL, " + quoted("Val") +
                    " DOUBLE PRECISION, " + quoted("Txt") + " VARCHAR(40));" + "CREATE TABLE " + quoted("TXY") + " (" +
                    quoted("Val") + " VARCHAR(7), " + quoted("More") + " INTEGER);");
    WorkerAtWork worker(database.data_source());
    const auto structure = {structure_column("ID"), structure_column("Val"), structure_column("Txt"), structure_column("More")};
    const auto catalogue = GetColumnDescript(worker.connection, "", "T_Y", structure, true, worker.caller);
    ASSERT_TRUE(catalogue);
    const std::vector<TCOLUMNDESCRIPT>& columns = catalogue->descriptions;
    EXPECT_TRUE(columns[0].found && columns[0].not_null);
    EXPECT_TRUE(columns[1].found && !columns[1].not_null);
    EXPECT_GE(columns[2].size, 40);
    EXPECT_EQ(columns[3], TCOLUMNDESCRIPT{});
    EXPECT_EQ(catalogue->listing, (std::vector<TTABLECOLUMN>{{"Id", INT}, {"Val", REAL}, {"Txt", TEXT}}));
}

TEST_P(CatalogueOf, AMissingTableIsReportedOnce) {
    const TestDatabase database(GetParam());
    const WrittenLines lines;
    WorkerAtWork worker(database.data_source());
    EXPECT_FALSE(GetColumnDescript(worker.connection, "", "none", {}, true, worker.caller));
    const std::string name = GetParam() == Engine::postgresql ? "\"none\"" : "`none`";
    EXPECT_EQ(WrittenLines::take(),
              (Lines{"E *** Error in ", "E [GetColumnDescript]", "E the request",
                     "E  Cannot get any result from SQLColumns. Possible causes are: table " + name +
                         " does not exist in SQL database; table is not visible by defined user; table has not any column "
                         "with name matching its structure definition in Norda"}));
}

INSTANTIATE_TEST_SUITE_P(, CatalogueOf, testing::ValuesIn(engines), engine_name);
