// What the program answers to the database requests of other processes, with real databases.
//
//     tests/odbc/with_databases build/asan/tests/program/tests-program --gtest_filter='*DatabaseRequests*'
#include <string>
#include <vector>

#include "tests/program/database_run.h"

namespace {

struct DatabaseRequests : DatabaseRun, testing::WithParamInterface<Engine> {
    DatabaseRequests() : DatabaseRun(GetParam()) {}
    std::string per_engine(const std::string& sqlite, const std::string& postgresql) const {
        return GetParam() == Engine::sqlite ? sqlite : postgresql;
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, DatabaseRequests, testing::Values(Engine::sqlite, Engine::postgresql), engine_name);

// A WITH clause that produces the numbers from 1 to `last`, for an INSERT.
std::string numbers(int last) {
    return "WITH RECURSIVE numbers(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM numbers WHERE n < " + std::to_string(last) + ")";
}

} // namespace

TEST_P(DatabaseRequests, ScriptsRunStatements) {
    run("database FEW " + database.data_source() + " MR=2");
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(20))", "OK, 0 rows"},
        {"execute c INSERT INTO items " + numbers(25) + " SELECT n, 'item ' || n FROM numbers", "OK, 25 rows"},
        {"execute c DELETE FROM items WHERE id = 30", "OK, 0 rows"},
        {"execute c SELEKT 1",
         per_engine("TR_ERROR ODBC_ERROR 1: (HY000)[SQLite]near \"SELEKT\": syntax error (1) ErrorCode= 1",
                    "TR_ERROR ODBC_ERROR 1: (42601)ERROR: syntax error at or near \"SELEKT\";\n"
                    "Error while executing the query ErrorCode= 1")},
        {"select FEW INT,TXT SELECT id, name FROM items ORDER BY id", "TOO_MANY_ROWS_IN_SELECT\n1|item 1\n2|item 2"},
        {"select FEW INT,TXT SELECT id, name FROM items WHERE id > 23 ORDER BY id", "OK\n24|item 24\n25|item 25"},

        {"prepare c INT SELECT id FROM items WHERE id > #PAR# AND name <> #PAR# ORDER BY id", "OK"},
        {"bind c (22, 'item 24')", "OK"},
        {"fetch c 10", "OK\n23\n25"},
        {"fetch c 10", "OK"},
        {"bind c (4, 'item 7')", "OK"},
        {"fetch c 10", "OK\n5\n6\n8\n9\n10\n11\n12\n13\n14\n15"},
        {"fetch c 10", "OK\n16\n17\n18\n19\n20\n21\n22\n23\n24\n25"},
        {"fetch c 10", "OK"},
    });
    if (GetParam() != Engine::postgresql) return;
    expect({{"execute c CREATE PROCEDURE twice(INOUT n INTEGER) LANGUAGE SQL AS 'SELECT 2 * n'", "OK, 0 rows"},
            {"call c (7) CALL twice(inout ?)", "OK\n14"}});
}

TEST_P(DatabaseRequests, TransactionsAreWholeOrNothing) {
    run("structure ITEM id:INT name:TEXT");
    run("table ITEMS PLANT ITEM " + table("items"));
    const std::string all = "select PLANT INT,TXT SELECT id, name FROM items ORDER BY id";
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(20))", "OK, 0 rows"},

        {"begin t PLANT", "OK"},
        {"connect in PLANT@t", "OK"},
        {"execute in INSERT INTO items VALUES (1, 'one')", "OK, 1 rows"},
        {"insert ITEMS@t (2, 'two')", "OK"},
        {"select PLANT@t INT SELECT id FROM items ORDER BY id", "OK\n1\n2"},
        {all, "OK"},
        {"commit t", "OK"},
        {all, "OK\n1|one\n2|two"},

        {"begin t PLANT", "OK"},
        {"delete ITEMS@t (2)", "OK"},
        {"read ITEMS@t", "OK\n1|one"},
        {"rollback t", "OK"},
        {all, "OK\n1|one\n2|two"},

        {"begin t PLANT", "OK"},
        {"delete ITEMS@t (2)", "OK"},
        {"close t", ""},
        {all, "OK\n1|one\n2|two"},
    });
}

TEST_P(DatabaseRequests, RowsOfTables) {
    run("structure SAMPLE id:INT name:TEXT level:REAL taken:TIMA");
    run("table SAMPLES PLANT SAMPLE " + table("samples"));
    const std::string row = "(3, 'Příliš žluťoučký kůň', -0.125, 2024-07-02 03:04:05.678)";
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE samples (id INTEGER PRIMARY KEY, name VARCHAR(40), level DOUBLE PRECISION, taken TIMESTAMP)",
         "OK, 0 rows"},
        {"insert SAMPLES " + row + ", (4, 'four', 4, 2024-01-02 03:04:05.006), (5, 'five', 5, NULL)", "OK"},
        {"read SAMPLES (3)", "OK\n3|Příliš žluťoučký kůň|-0.125|2024-07-02 03:04:05.678"},
        {"update SAMPLES (4, 'vier', 4.5, NULL)", "OK"},
        {"upsert SAMPLES (5, 'fünf', 5.5, NULL), (6, 'sechs', 6.5, 2024-01-02 03:04:05.006)", "OK"},
        {"delete SAMPLES (3)", "OK"},
        {"read SAMPLES where id > 4 ORDER BY id DESC", "OK\n6|sechs|6.5|2024-01-02 03:04:05.006\n5|fünf|5.5|NULL"},
    });
    EXPECT_EQ(database.client("SELECT * FROM samples ORDER BY id"),
              "4|vier|4.5|NULL\n5|fünf|5.5|NULL\n6|sechs|6.5|2024-01-02 03:04:05.006\n");

    expect({{"execute c INSERT INTO samples " + numbers(2500) + " SELECT n + 10, 'x', 1, NULL FROM numbers", "OK, 2500 rows"},
            {"delete SAMPLES where id <= 10", "OK"}});
    for (const std::string word : {"read", "read_counted"}) {
        const stand_in::Reply all = run(word + " SAMPLES where id > 0 ORDER BY id");
        EXPECT_EQ(all.outcome, "OK");
        EXPECT_EQ(all.blocks, (std::vector<std::size_t>{1024, 1024, 452})) << word;
        EXPECT_EQ(all.rows.back().front(), "2510");
    }
}

TEST_P(DatabaseRequests, FailedWritesChangeNothing) {
    run("database ONE " + database.data_source() + " MAX=1"); // so that all requests use the same connection
    run("structure ITEM name:TEXT id:INT");
    run("table ITEMS ONE ITEM " + table("items"));
    run("table ITEMS_BY_BOTH ONE ITEM " + table("items") + " 1,2");
    const std::string long_name(5000, 'x');
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE items (name VARCHAR(6000), id INTEGER PRIMARY KEY)", "OK, 0 rows"},
        {"insert ITEMS ('one', 1), ('two', 2), ('again', 1)",
         per_engine("TR_ERROR ODBC_ERROR 19: (HY000)[SQLite]UNIQUE constraint failed: items.id (19) ErrorCode= 19",
                    "TR_ERROR ODBC_ERROR 1: (23505)ERROR: duplicate key value violates unique constraint \"items_pkey\"\n"
                    "DETAIL: Key (id)=(1) already exists.;\nError while executing the query ErrorCode= 1")},
        {"insert ITEMS ('three', 3)", "OK"},
        {"read ITEMS", "OK\nthree|3"},
        {"delete ITEMS_BY_BOTH ('" + long_name + "', 3)", "TR_ERROR BAD_CONDITION"},
        {"read ITEMS", "OK\nthree|3"},
    });
}

TEST_P(DatabaseRequests, EachFailureIsReportedOnce) {
    run("structure ITEM id:INT");
    run("table ITEMS PLANT ITEM " + table("items"));
    expect({{"connect c PLANT", "OK"}, {"execute c CREATE TABLE items (id INTEGER PRIMARY KEY)", "OK, 0 rows"}});
    const auto reports = [&] {
        const std::string lines = quillon.output();
        std::size_t count = 0;
        for (std::size_t at = 0; (at = lines.find("*** Error in", at)) != std::string::npos; ++at) ++count;
        return count;
    };
    for (const std::string request : {"read ITEMS", "delete ITEMS", "pages p ITEMS 10", "select PLANT INT SELECT id FROM items",
                                      "prepare c INT SELECT id FROM items", "execute c DELETE FROM items"}) {
        const std::size_t before = reports();
        EXPECT_EQ(run(request + " where id = = 1").outcome.substr(0, 8), "TR_ERROR");
        EXPECT_EQ(reports(), before + 1) << request;
    }
}
