#include "foundation/text/order_by.h"

#include <gtest/gtest.h>

using enum sql_text::Dialect;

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
        {"v > 5 -- no order by here\nOR v < 3", "v > 5 -- no order by here\nOR v < 3"},
        {"v > 0 /* ORDER BY v */", "v > 0 /* ORDER BY v */"},
        {"v > 0 /* the pump's ( */ -- \"\nORDER BY v", "v > 0 /* the pump's ( */ -- \""},
        {"n = '--' OR n = '/*' ORDER BY n", "n = '--' OR n = '/*'"},
        {"a = 1) ORDER BY a", "a = 1)"},
        {"a = 'open ORDER BY a", "a = 'open ORDER BY a"},
        {"n = '\xC3\xA9' ORDER BY n", "n = '\xC3\xA9'"},
        {"n = '\xE9' ORDER BY n", "n = '\xC3\xA9'"},
    };
    for (const auto& row : cases) EXPECT_EQ(auxutil::Remove_Order_By(row.sql, unknown), row.kept) << row.sql;
    EXPECT_EQ(auxutil::Remove_Order_By("a > 0 # the pump's\nORDER BY a", mariadb), "a > 0 # the pump's");
}

TEST(Auxutil, FindsASecondStatementInAnyDialect) {
    for (const sql_text::Dialect dialect : {unknown, mariadb, postgresql, sqlite}) {
        for (const char* const one : {"", "a = 1;", "a = ';' -- ; b\n /* ; c */ ; -- d", "a$ = 'C:\\' ; ", "a = 'C:\\x;y'"})
            EXPECT_FALSE(auxutil::May_Have_Second_Statement(one, dialect)) << one;
        for (const char* const two : {"a;b", "a; /* c */ b", "a -- '\n; b --'", "E'\\''; b --'", "$$'$$; b --'", "`'`; b --'",
                                      "/* /* */ ' */; b --'", "a --\r; b", "a; --\rb", "a; /*! b */", "a # ; b"})
            EXPECT_TRUE(auxutil::May_Have_Second_Statement(two, dialect)) << two;
    }
    EXPECT_TRUE(auxutil::May_Have_Second_Statement("a = 1 --1; b", mariadb));
}
