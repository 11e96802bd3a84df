#include "foundation/text/auxutil.h"

#include <gtest/gtest.h>

TEST(Auxutil, CutsOnlyTheStatementsOwnOrderBy) {
    const struct {
        std::string_view sql, kept;
    } cases[] = {
        {"SELECT a FROM t ORDER BY a", "SELECT a FROM t"},
        {"SELECT a FROM t   order  by a", "SELECT a FROM t"},
        {"SELECT a FROM t\nORDER\tBY a", "SELECT a FROM t"},
        {"x = 1 ORDER BY a DESC LIMIT 5", "x = 1"},
        {"ORDER BY a", "ORDER BY a"},
        {" ORDER BY a", ""},
        {"border by_a = 1 AND x = order", "border by_a = 1 AND x = order"},
        {"x = 1 ORDER", "x = 1 ORDER"},
        {"x = 1 ORDER B", "x = 1 ORDER B"},
        {"", ""},
        {"WHERE n = 'x order by y' ORDER BY n", "WHERE n = 'x order by y'"},
        {"n = 'it''s order by y' AND \"a order by b\" = 1 ORDER BY n", "n = 'it''s order by y' AND \"a order by b\" = 1"},
        {"a IN (SELECT b FROM (SELECT 1) u ORDER BY b) ORDER BY a", "a IN (SELECT b FROM (SELECT 1) u ORDER BY b)"},
        {"a = ')' AND (b = '(' OR c) ORDER BY a", "a = ')' AND (b = '(' OR c)"},
        {"a = 1) ORDER BY a", "a = 1)"},
        {"a = 'open ORDER BY a", "a = 'open ORDER BY a"},
        {"n = '\xC3\xA9' ORDER BY n", "n = '\xC3\xA9'"},
        {"n = '\xE9' ORDER BY n", "n = '\xC3\xA9'"},
    };
    for (const auto& row : cases) EXPECT_EQ(auxutil::Remove_Order_By(row.sql), row.kept) << row.sql;
}
