// A script can change its session, end its transaction and fail, all in one text. Whatever becomes of that text, the next
// client of the same database connection must read and write correctly, and its rollback must undo its work. The tests read the
// tables with the database's own client.
#include <string>
#include <vector>

#include "tests/program/database_run.h"

using namespace std::string_literals;

namespace {

struct SessionSettings : DatabaseRun, testing::WithParamInterface<Engine> {
    SessionSettings() : DatabaseRun(GetParam()) {
        const std::string time = is(Engine::mariadb) ? "DATETIME" : "TIMESTAMP";
        database.client("CREATE TABLE t (v INTEGER PRIMARY KEY, name VARCHAR(40), seen " + time + ");");
        if (is(Engine::mariadb)) {
            database.client("DELIMITER //\nCREATE PROCEDURE switches() BEGIN DECLARE EXIT HANDLER FOR SQLEXCEPTION BEGIN "
                            "ROLLBACK; SET autocommit = 1; RESIGNAL; END; INSERT INTO t (v) VALUES (1), (1); END//");
        }
        run("database PLANT " + database.data_source() + " PRE=1;NTC=1;MAX=2"); // one connection is for transactions
        run("structure ROW v:INT name:TEXT seen:TIMA");
        run("table T PLANT ROW " + table("t"));
    }
    bool is(Engine engine) const { return database.engine() == engine; }

    // `transaction` is empty, or "@" and the name of one. Its work is committed.
    void expect_sound_session(const std::string& transaction = {}) {
        const std::string row = "7|Öl|2024-05-06 07:08:09";
        expect({{"insert T" + transaction + " (7, 'Öl', 2024-05-06 07:08:09)", "OK"},
                {"read T" + transaction, "OK\n" + row + ".000"},
                {"select PLANT" + transaction + " TXT SELECT name FROM t", "OK\nÖl"}});
        if (transaction.empty()) {
            EXPECT_NE(run("insert T (8, 'a', NULL), (7, 'b', NULL)").outcome, "OK");
        } else {
            expect({{"commit " + transaction.substr(1), "OK"},
                    {"insert T" + transaction + " (8, 'a', NULL)", "OK"},
                    {"rollback " + transaction.substr(1), "OK"}});
        }
        EXPECT_EQ(database.client("SELECT * FROM t; DELETE FROM t;"), row + "\n");
    }
};
INSTANTIATE_TEST_SUITE_P(, SessionSettings, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

struct SettingsOfPostgresql : SessionSettings {};
INSTANTIATE_TEST_SUITE_P(, SettingsOfPostgresql, testing::Values(Engine::postgresql), engine_name);

struct SettingsOfMariadb : SessionSettings {};
INSTANTIATE_TEST_SUITE_P(, SettingsOfMariadb, testing::Values(Engine::mariadb), engine_name);

const std::vector<std::string> texts_of_postgresql = {
    "BEGIN; SET client_encoding = 'LATIN1'; COMMIT",
    "SET client_encoding = 'LATIN1'; COMMIT; SET client_encoding = 'UTF8'",
    "SET client_encoding = 'LATIN1'; COMMIT; SELECT 1 / 0",
    "SET datestyle = 'German'; COMMIT; INSERT INTO t VALUES (1), (1)",
    "UPDATE pg_settings SET setting = 'LATIN1' WHERE name = 'client_encoding'",
    "WITH a AS (SELECT set_config('client_encoding', 'LATIN1', FALSE)) SELECT * FROM a",
    "SELECT set_config('client_' || 'encoding', 'LATIN1', FALSE)",
    "DO $$BEGIN SET NAMES 'LATIN1'; END$$",
};
const std::vector<std::string> texts_of_mariadb = {
    "BEGIN NOT ATOMIC SET NAMES latin1; INSERT INTO t (v) VALUES (1), (1); END",
    "BEGIN NOT ATOMIC EXECUTE IMMEDIATE 'SET NAMES latin1'; END",
    "BEGIN NOT ATOMIC SET @@autocommit = 1; SIGNAL SQLSTATE '45000'; END",
    "CALL switches()",
};

} // namespace

TEST_P(SessionSettings, AreRightForTheNextClient) {
    for (const std::string& text : is(Engine::postgresql) ? texts_of_postgresql : texts_of_mariadb) {
        for (const std::string road : {"execute c", "select PLANT TXT", "prepare c TXT", "call c (1)"}) {
            SCOPED_TRACE(road + " " + text);
            const bool is_allowed = text.ends_with("'UTF8'");
            expect({{"connect c PLANT", "OK"}});
            EXPECT_EQ(run(road + " " + text).outcome.starts_with("OK"), is_allowed);
            expect_sound_session();

            const std::string inside = road.starts_with("select") ? "select PLANT@s TXT " : road + " ";
            expect({{"begin s PLANT", "OK"}, {"connect c PLANT@s", "OK"}});
            EXPECT_EQ(run(inside + text).outcome.starts_with("OK"), is_allowed);
            expect({{"insert T@s (6, 'Öl', NULL)", "OK"}, {"read T@s", "OK\n6|Öl|NULL"}, {"rollback s", "OK"}});
            expect_sound_session("@s");
            run(inside + text);
            expect({{"close s", ""}, {"begin s PLANT", "OK"}});
            expect_sound_session("@s");
            expect({{"close s", ""}});
        }
    }
}

// PostgreSQL also takes back what was restored after the savepoint.
TEST_P(SettingsOfPostgresql, AreRightAfterTheReturnToASavepoint) {
    expect({{"begin s PLANT", "OK"}, {"connect c PLANT@s", "OK"}});
    for (const std::string setting : {"datestyle = 'German'", "client_encoding = 'LATIN1'"}) {
        run("execute c SAVEPOINT b; SET " + setting + "; SAVEPOINT a");
        expect({{"execute c ROLLBACK TO a", "OK"}});
        expect_sound_session("@s");
    }
}

// The columns of a table are read once, for all connections.
TEST_P(SettingsOfMariadb, ALimitOfRowsHidesNoColumns) {
    expect({{"connect c PLANT", "OK"},
            {"execute c SET sql_select_limit = 1", "OK, 0 rows"},
            {"insert T (1, 'Ann', NULL)", "OK"},
            {"select PLANT INT SELECT 1 UNION SELECT 2", "OK\n1"},
            {"execute c SET sql_select_limit = DEFAULT", "OK, 0 rows"}});
    expect({{"read T", "OK\n1|Ann|NULL"}});
}
