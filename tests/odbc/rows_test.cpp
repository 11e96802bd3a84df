// Scripts get every row of a result once and in order, however they fetch the rows.
#include <gtest/gtest.h>

#include "tests/odbc/script.h"

using namespace nrstruct_sql;
using enum global::TUNIVALKIND;

namespace {

// The expected rows with the integers from `first` to `last`.
std::vector<std::string> integers(std::int32_t first, std::int32_t last) {
    std::vector<std::string> rows;
    for (std::int32_t number = first; number <= last; ++number) rows.push_back("INT " + std::to_string(number));
    return rows;
}

void fill(const TestDatabase& database, std::int32_t count) {
    std::string text = "CREATE TABLE t (a INTEGER PRIMARY KEY); INSERT INTO t VALUES (1)";
    for (std::int32_t number = 2; number <= count; ++number) text += ", (" + std::to_string(number) + ")";
    database.client(text + ";");
}

} // namespace

class Rows : public testing::TestWithParam<Engine> {};

// The rows come in blocks of 1024. With 64 rows for each fetch, every sixteenth fetch ends exactly at the end of a block.
TEST_P(Rows, ArriveOnceAndInOrder) {
    const TestDatabase database(GetParam());
    Script script(database);
    fill(database, 5000);
    ASSERT_TRUE(script.prepare("SELECT a FROM t ORDER BY a", {INT}));
    for (std::int32_t first = 1; first <= 5000; first += 64) {
        const FetchedRows fetched = script.fetch(100, 64);
        ASSERT_TRUE(fetched.success);
        ASSERT_EQ(shown(fetched.rows), integers(first, std::min(first + 63, 5000)));
        ASSERT_EQ(fetched.has_more, first + 64 <= 5000) << first;
    }
}

TEST_P(Rows, EndWithAnEmptyFetchAndBeginAnewWithABind) {
    const TestDatabase database(GetParam());
    Script script(database);
    fill(database, 25);
    ASSERT_TRUE(script.prepare("SELECT a FROM t WHERE a >= #PAR# ORDER BY a", {INT}, true));
    EXPECT_FALSE(script.fetch(10).success); // not bound yet
    ASSERT_TRUE(script.bind({value(INT, 1)}));
    for (const std::vector<std::string>& expected :
         {integers(1, 10), integers(11, 20), integers(21, 25), integers(1, 0), integers(1, 0)}) {
        const FetchedRows fetched = script.fetch(10);
        EXPECT_TRUE(fetched.success && !fetched.has_more);
        EXPECT_EQ(shown(fetched.rows), expected);
    }
    ASSERT_TRUE(script.bind({value(INT, 1)}));
    EXPECT_EQ(shown(script.fetch(10).rows), integers(1, 10));
    ASSERT_TRUE(script.bind({value(INT, 24)}));
    EXPECT_EQ(shown(script.fetch(10).rows), integers(24, 25));
    EXPECT_FALSE(script.fetch(0).success);
}

INSTANTIATE_TEST_SUITE_P(, Rows, testing::ValuesIn(engines), engine_name);
