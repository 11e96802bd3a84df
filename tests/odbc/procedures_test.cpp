// Stored procedures with several rows of parameters, with output parameters, and with results.
#include <gtest/gtest.h>

#include "tests/odbc/script.h"

using namespace nrstruct_sql;
using enum global::TUNIVALKIND;

TEST(Procedures, OfPostgresqlGiveTheirOutputsForEachRow) {
    const TestDatabase database(Engine::postgresql);
    Script script(database);
    database.client(R"(CREATE PROCEDURE p(a INTEGER, INOUT b INTEGER, INOUT c VARCHAR) LANGUAGE plpgsql AS $$
                       BEGIN b := CASE WHEN a = 2 THEN NULL ELSE a + b END; c := c || a; END $$;)");
    global::TUNIVAL values = record_of({
        {value(INT, 4), value(INT, 1), null(NAN_)}, // the later rows show that this column is a text
        {value(INT, 1), value(INT, 10), value("x")},
        {value(INT, 2), value(INT, 20), value("\u017E")},
        {value(INT, 3), value(INT, 30), value("")},
    });
    ASSERT_TRUE(ExecProc("call p(in ?, inout ?, inout ?)", values, script.connection, script.caller));
    EXPECT_EQ(shown(values), expected({
                                 {value(INT, 4), value(INT, 5), null(TXT)},
                                 {value(INT, 1), value(INT, 11), value("x1")},
                                 {value(INT, 2), null(INT), value("\u017E2")},
                                 {value(INT, 3), value(INT, 33), value("3")},
                             }));
}

TEST(Procedures, OfPostgresqlGiveAnOutputOfAnotherTypeRightly) {
    const TestDatabase database(Engine::postgresql);
    Script script(database);
    database.client("CREATE PROCEDURE p(INOUT a REAL) LANGUAGE SQL AS 'SELECT a + 1234566';");
    global::TUNIVAL values = record_of({{value(INT, 1)}});
    ASSERT_TRUE(ExecProc("call p(inout ?)", values, script.connection, script.caller));
    EXPECT_EQ(shown(values), expected({{value(INT, 1234567)}}));
}

TEST(Procedures, OfMariadbGiveTheirOutputsBehindTheirResults) {
    const TestDatabase database(Engine::mariadb);
    Script script(database);
    database.client(
        "DELIMITER //\n"
        "CREATE PROCEDURE p(IN a INTEGER, OUT b INTEGER) BEGIN SELECT 1; SELECT 2 UNION SELECT 3; SET b = a * 2; END//\n");
    global::TUNIVAL values = record_of({{value(INT, 7), value(INT, 0)}, {value(INT, 8), value(INT, 0)}});
    ASSERT_TRUE(ExecProc("CALL p(in ?, out ?)", values, script.connection, script.caller));
    EXPECT_EQ(shown(values), expected({{value(INT, 7), value(INT, 14)}, {value(INT, 8), value(INT, 16)}}));
    EXPECT_TRUE(script.prepare("SELECT 1", {INT}));
}
