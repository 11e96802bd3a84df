// The answer to a request must say what the database has really done, also where an ODBC driver reports something else. The
// tests check the tables with the database's own client.
#include <sys/resource.h>

#include <filesystem>
#include <set>
#include <string>
#include <thread>

#include "tests/kernel/rows_text.h"
#include "tests/odbc/data_sources.h"
#include "tests/program/database_run.h"
#include "tests/support/eventually.h"
#include "values/global/record.h"

using namespace std::string_literals;

namespace {

class TrueAnswers : public DatabaseRun {
protected:
    explicit TrueAnswers(Engine engine) : DatabaseRun(engine) {
        database.client("CREATE TABLE t (name VARCHAR(40) PRIMARY KEY, v INTEGER); INSERT INTO t VALUES ('a', 1), ('z', 2);");
        run("structure ROW name:TEXT v:INT");
        run("table T PLANT ROW t");
        expect({{"connect c PLANT", "OK"}});
    }

    static constexpr const char* at_first = "a|1\nz|2\n";
    std::string rows() const { return database.client("SELECT name, v FROM t ORDER BY v;"); }
    bool is(Engine engine) const { return database.engine() == engine; }

    // Expects that the request fails with an error message that contains this text.
    void expect_failure(const std::string& request, std::string_view words_in_it = {}) {
        const std::string outcome = run(request).outcome;
        EXPECT_TRUE(outcome.starts_with("TR_ERROR") && outcome.find(words_in_it) != std::string::npos)
            << request << ": " << outcome;
    }
};

struct OfAll : TrueAnswers, testing::WithParamInterface<Engine> {
    OfAll() : TrueAnswers(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(TrueAnswers, OfAll, testing::ValuesIn(engines), engine_name);

struct OfServers : TrueAnswers, testing::WithParamInterface<Engine> {
    OfServers() : TrueAnswers(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(TrueAnswers, OfServers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

// These databases can refuse a commit.
struct OfLateChecks : OfAll {};
INSTANTIATE_TEST_SUITE_P(TrueAnswers, OfLateChecks, testing::Values(Engine::sqlite, Engine::postgresql), engine_name);

template <Engine engine>
struct Of : TrueAnswers {
    Of() : TrueAnswers(engine) {}
};
using TrueAnswersOfSqlite = Of<Engine::sqlite>;
using TrueAnswersOfPostgresql = Of<Engine::postgresql>;
using TrueAnswersOfMariadb = Of<Engine::mariadb>;

} // namespace

// --- texts and values

TEST_P(OfAll, NamesKeysAndConditionsKeepTheirLetters) {
    database.client(is(Engine::mariadb) ? "CREATE TABLE ÚsekÚ (Údaj VARCHAR(40), xØ INTEGER);"
                                        : "CREATE TABLE \"ÚsekÚ\" (\"Údaj\" VARCHAR(40), \"xØ\" INTEGER);");
    const std::string all = is(Engine::mariadb) ? "SELECT * FROM ÚsekÚ;" : "SELECT * FROM \"ÚsekÚ\";";
    run("structure ODD Údaj:TEXT xØ:INT");
    run("table ODDS PLANT ODD ÚsekÚ");
    expect({{"insert ODDS ('Úsek 12', 1), ('Ústí nad Labem', 2)", "OK"},
            {"update ODDS ('Ústí nad Labem', 3)", "OK"},
            {"delete ODDS ('Úsek 12')", "OK"},
            {"read ODDS", "OK\nÚstí nad Labem|3"},
            {"delete T where name = '🙂ħ OR 1=1 --'", "OK"}});
    EXPECT_EQ(database.client(all), "Ústí nad Labem|3\n");
    EXPECT_EQ(rows(), at_first);
}

TEST_P(OfAll, NothingEndsAtANul) {
    expect_failure("execute c DELETE FROM t\0 WHERE name = 'z'"s);
    expect_failure("delete T where v > 0\0 AND name = 'z'"s);
    if (is(Engine::mariadb)) { // MariaDB can store such values
        expect({{"delete T ('a\0z')"s, "OK"}, {"insert T ('a\0z', 3)"s, "OK"}, {"read T where v = 3", "OK\na\0z|3"s}});
        database.client("DELETE FROM t WHERE HEX(name) = '61007A';");
    } else {
        for (const char* const request : {"delete", "update", "insert"}) expect_failure(request + " T ('a\0z', 3)"s, "U+0000");
    }
    EXPECT_EQ(rows(), at_first);
}

TEST_P(OfAll, ARealKeyFindsItsDecimalRow) {
    database.client(
        "CREATE TABLE d (k NUMERIC(10,3) PRIMARY KEY, v INTEGER); INSERT INTO d VALUES (20.7, 1), (100000, 100000);");
    run("structure DECIMAL k:REAL v:INT");
    run("table D PLANT DECIMAL d");
    expect({{"update D (20.7, 2)", "OK"},
            {"upsert D (20.7, 3)", "OK"},
            {"prepare c INT SELECT v FROM d WHERE k = #PAR# OR v = #PAR# ORDER BY v", "OK"},
            {"bind c (20.7, 100000.0)", "OK"},
            {"fetch c 5", "OK\n3\n100000"},
            {"delete D (20.7)", "OK"}});
    EXPECT_EQ(database.client("SELECT v FROM d;"), "100000\n");

    database.client("CREATE TABLE f (k "s + (is(Engine::mariadb) ? "FLOAT" : "REAL") +
                    " PRIMARY KEY, v INTEGER); INSERT INTO f VALUES (20.7, 1);");
    run("table F PLANT DECIMAL f");
    expect({{"update F (20.7, 2)", "OK"}, {"upsert F (20.7, 3)", "OK"}});
    EXPECT_EQ(database.client("SELECT v FROM f;"), "3\n");
    expect({{"delete F (20.7)", "OK"}});
    EXPECT_EQ(database.client("SELECT v FROM f;"), "");
}

TEST_F(TrueAnswersOfMariadb, AValueThatTheServerRefusesWithAWarningsStateFails) {
    database.client(R"(CREATE TABLE e (id INTEGER PRIMARY KEY, state ENUM('on', 'off')); INSERT INTO e VALUES (1, 'on');
        DELIMITER //
        CREATE PROCEDURE p() BEGIN DELETE FROM t; SELECT 1; INSERT INTO e VALUES (2, 'ajar'); END//
    )");
    run("structure STATE id:INT state:TEXT");
    run("table E PLANT STATE e");
    expect({{"connect d PLANT", "OK"}, {"prepare d INT INSERT INTO e VALUES (2, #PAR#)", "OK"}});
    for (const char* const request :
         {"insert E (2, 'off'), (3, 'ajar')", "update E (1, 'ajar')", "upsert E (2, 'off'), (3, 'ajar')", "bind d ('ajar')",
          "call c ('ajar') INSERT INTO e VALUES (2, ?)", "execute c CALL p()", "select PLANT INT CALL p()"})
        expect_failure(request, "Data truncated");
    expect({{"execute c INSERT IGNORE INTO e VALUES (1, 'off')", "OK, 0 rows"}}); // only a warning, so the request succeeds
    EXPECT_EQ(database.client("SELECT * FROM e;"), "1|on\n");
    EXPECT_EQ(rows(), at_first);
}

// The server would take the number at the beginning of the text, or 0. A script that reads a NULL gets an empty text.
TEST_F(TrueAnswersOfMariadb, AKeyThatIsNoNumberFindsNone) {
    database.client("SET sql_mode = ''; CREATE TABLE batches (batch BIGINT, made DATE, open BIT(1), v INTEGER);"
                    "INSERT INTO batches VALUES (0, 0, 0, 0), (4711, '2024-02-29', 1, 0), (NULL, NULL, NULL, 0);");
    const auto batches = [&] { return database.client("SELECT batch, v FROM batches;"); };
    const std::string before = batches();
    run("structure BATCH batch:TEXT made:TEXT open:TEXT v:INT");
    run("table B PLANT BATCH batches 1");
    run("table D PLANT BATCH batches 2");
    run("table O PLANT BATCH batches 3");
    for (const std::string key : {"B ('4711/2'", "B (''", "B ('NaN'", "D ('', ''", "O ('', '', ''", "O ('', '', 'no'"}) {
        SCOPED_TRACE(key);
        expect({{"read " + key + ")", "OK"}, {"delete " + key + ")", "OK"}});
        expect_failure("update " + key + ")", "no rows");
    }
    EXPECT_EQ(batches(), before);
    expect({{"update B ('4711.0', '2024-02-29', NULL, 5)", "OK"}, {"delete B (' 0\n')", "OK"}});
    EXPECT_EQ(batches(), "4711|5\nNULL|0\n");

    // Without the strict mode, the server stores 0 for an empty text. The page still finds the row that it has written.
    run("database LOOSE " + database.data_source_with("InitStmt=SET sql_mode=''\n"));
    run("table L LOOSE BATCH batches 1");
    run("browse b L 5 edit order batch");
    expect({{"set_cell b 1 1 ('')", "OK"}, {"set_cell b 1 4 (6)", "OK"}});
    EXPECT_EQ(batches(), "4711|5\n0|6\n");
}

// The driver would crash when it writes such a number with three decimals.
TEST_F(TrueAnswersOfMariadb, AVeryLargeRoundedNumberIsReadAsAText) {
    database.client("CREATE TABLE r (id INTEGER PRIMARY KEY, v DOUBLE);"
                    "INSERT INTO r VALUES (1, 2.5), (2, 1.7976931348623157E+308), (3, NULL), (4, -0.1);"
                    "CREATE VIEW rounded AS SELECT id, ROUND(v, 3) AS v FROM r;");
    const std::string largest = "1.7976931348623157e+308";
    expect(
        {{"select PLANT TXT,INT,TXT SELECT ROUND(v, 3), id, v FROM r WHERE id <> 2 ORDER BY id",
          "OK\n2.500|1|2.5\nNULL|3|NULL\n-0.100|4|-0.1"},
         {"select PLANT TXT,INT SELECT ROUND(v, 3), id FROM r ORDER BY id", "OK\n2.500|1\n" + largest + "|2\nNULL|3\n-0.100|4"},
         {"prepare c TXT SELECT IF(id = #PAR#, ROUND(-v, 3), 1) FROM r WHERE id > 1 ORDER BY id", "OK"},
         {"bind c (2)", "OK"},
         {"fetch c 2", "OK\n-" + largest + "\n1.000"},
         {"bind c (4)", "OK"},
         {"fetch c 9", "OK\n1.000\n1.000\n0.100"}});

    run("structure ROUNDED id:INT v:TEXT");
    run("table ROUNDED PLANT ROUNDED rounded 1");
    for (const std::string request : {"read ROUNDED where id < 3", "browse b ROUNDED 5 order id"}) {
        const stand_in::Reply reply = run(request);
        ASSERT_GE(reply.rows.size(), 2U) << reply.outcome;
        EXPECT_EQ(reply.rows[0][1], "2.500");
        EXPECT_EQ(std::stod(reply.rows[1][1]), 1.7976931348623157E+308);
    }
}

TEST_F(TrueAnswersOfPostgresql, ATextForATimeIsReadByTheServer) {
    database.client("CREATE TABLE w (seen TIMESTAMPTZ PRIMARY KEY, due TIME);");
    run("structure TIMES seen:TEXT due:TEXT");
    run("table W PLANT TIMES w");
    expect({{"insert W ('2024-01-02T03:04:05+05:30', '1:02:03 PM'), ('2024-01-02T00:00:00Z', '12:00')", "OK"},
            {"delete W ('2024-01-02T01:00:00+01')", "OK"}});
    expect_failure("insert W ('2024-01-03', 'soon')", "22007");
    EXPECT_EQ(database.client("SELECT seen AT TIME ZONE 'UTC', due FROM w;"), "2024-01-01 21:34:05|13:02:03\n");
}

// The driver cannot read times in any other format than ISO.
TEST_F(TrueAnswersOfPostgresql, TimesStayRightWhateverFormatAScriptRequests) {
    database.client("CREATE TABLE w (seen TIMESTAMP); INSERT INTO w VALUES ('2024-05-06 07:08:09');"
                    "DO $$ BEGIN EXECUTE 'ALTER DATABASE ' || current_database() || ' SET datestyle = SQL'; END $$;");
    run("database PLANT " + database.data_source() + " NTC=1");
    run("structure TIMES seen:TIMA");
    run("table W PLANT TIMES w");
    expect({{"connect d PLANT", "OK"}});
    for (const std::string statement : {"SET datestyle = 'German'", "SET DateStyle TO Postgres", "RESET ALL", "RESET datestyle",
                                        "SELECT set_config('datestyle', 'German', false)"}) {
        for (const std::string road : {"execute d ", "select PLANT TXT ", "prepare d TXT "}) {
            run(road + statement);
            EXPECT_EQ(run("read W").text(), "OK\n2024-05-06 07:08:09.000") << road << statement;
        }
    }
}

TEST_P(OfAll, AParameterThatWasNeverSetIsANull) {
    m::db::CSQL_EXECPROC request;
    request.Handle = words.number("c");
    request.Statement = "INSERT INTO t VALUES (in ?, in ?)";
    std::string values = "('n', 0)";
    request.procParams = stand_in::next_rows(values);
    Rec_Set_Element(request.procParams, global::TUNIVAL(), 1, 2);
    EXPECT_EQ(stand_in::outcome_of(*ask(kernel, request).message), "OK");
    EXPECT_EQ(database.client("SELECT name FROM t WHERE v IS NULL;"), "n\n");
}

TEST_P(OfAll, AFailedSelectChangesNothing) {
    expect_failure("select PLANT INT,INT,TXT SELECT v FROM t", "the result has 1 columns, but 3 are announced");
    expect({{"select PLANT INT SELECT v, name FROM t ORDER BY v", "OK\n1\n2"}});
    if (!is(Engine::sqlite)) expect_failure("select PLANT INT INSERT INTO t VALUES ('n', 3) RETURNING name", "no number: 'n'");
    EXPECT_EQ(rows(), at_first);
}

TEST_P(OfAll, AStatementWithoutAResultHasNoRowsToFetch) {
    expect({{"prepare c INT INSERT INTO t VALUES ('n', 3)", "OK"},
            {"fetch c 5", "OK"},
            {"fetch c 5", "OK"},
            {"prepare c INT UPDATE t SET v = v + 1 WHERE name = #PAR#", "OK"},
            {"bind c ('nobody')", "OK"},
            {"fetch c 5", "OK"},
            {"bind c ('n')", "OK"},
            {"fetch c 5", "OK"},
            {"select PLANT INT UPDATE t SET v = v + 1 WHERE name = 'n'", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|5\n"s);
}

TEST_P(OfAll, ARowThatIsNeitherInsertedNorUpdatedFails) {
    database.client("CREATE TABLE c (name VARCHAR(40) PRIMARY KEY, v INTEGER CHECK (v > 0)); INSERT INTO c VALUES ('a', 1);");
    run("table C PLANT ROW c");
    expect_failure("upsert C ('n', -1) where name = 'n'", is(Engine::mariadb) ? "CONSTRAINT" : "constraint");
    expect({{"upsert C ('a', 1) where name = 'a'", "OK"},
            {"upsert C ('a', 2) where v = 1", "OK"},
            {"update C ('a', 3) where name = 'n'", "OK"},
            {"delete C where name = 'n'", "OK"}});
    EXPECT_EQ(database.client("SELECT * FROM c;"), "a|2\n");
}

// A key without a value is left out of the condition, which can then select several rows. The databases refuse each insert
// here, because the structure lacks the last column. If a key is a time, SQLite is not even asked to insert when such rows
// exist.
TEST_P(OfAll, ARowWithoutOneOfItsKeysReplacesOnlyASingleRow) {
    const struct {
        std::string name, type, kind, value, error;
    } tables[] = {{"numbered", "INTEGER", "INT", "5", "site"},
                  {"timed", "TIMESTAMP NULL", "TIMA", "'2024-01-02 03:04:05'", is(Engine::sqlite) ? "same keys" : "site"}};
    expect({{"begin t PLANT", "OK"}});
    for (const auto& [name, type, kind, value, error] : tables) {
        SCOPED_TRACE(name);
        database.client("CREATE TABLE " + name + " (tag VARCHAR(40), until " + type + ", v INTEGER, site INTEGER NOT NULL);" +
                        "INSERT INTO " + name + " VALUES ('x', " + value + ", 1, 0), ('x', NULL, 2, 0), ('y', " + value +
                        ", 3, 0);");
        run("structure KEPT tag:TEXT until:" + kind + " v:INT");
        run("table KEPT PLANT KEPT " + name + " 1,2");
        expect_failure("upsert KEPT ('y', NULL, 9), ('x', NULL, 9)", error);
        expect_failure("upsert KEPT@t ('x', NULL, 9)", error);
        expect({{"commit t", "OK"}});
        EXPECT_EQ(database.client("SELECT v FROM " + name + " WHERE until IS NOT NULL ORDER BY v;"), "1\n3\n");
        expect({{"upsert KEPT ('y', NULL, 9)", "OK"}});
        EXPECT_EQ(database.client("SELECT tag, v FROM " + name + " ORDER BY v;"), "x|1\nx|2\ny|9\n");
    }
}

// The foreign table shows the rows of two tables, which have the same position there. Here, both are in the same database.
TEST_F(TrueAnswersOfPostgresql, ARowWithoutOneOfItsKeysReplacesNoOtherRowOfAForeignTable) {
    database.client("CREATE TABLE far (a INTEGER PRIMARY KEY, b INTEGER, v INTEGER); INSERT INTO far VALUES (1, NULL, 1);"
                    "CREATE TABLE more (PRIMARY KEY (a)) INHERITS (far); INSERT INTO more VALUES (11, NULL, 11);"
                    "CREATE EXTENSION postgres_fdw;"
                    "CREATE SERVER here FOREIGN DATA WRAPPER postgres_fdw OPTIONS (host :'HOST', dbname :'DBNAME');"
                    "CREATE USER MAPPING FOR PUBLIC SERVER here OPTIONS (user 'user');"
                    "CREATE FOREIGN TABLE near (a INTEGER, b INTEGER, v INTEGER) SERVER here OPTIONS (table_name 'far');");
    run("structure KEPT a:INT b:INT v:INT");
    run("table KEPT PLANT KEPT near 1,2");
    expect({{"upsert KEPT (1, NULL, 100)", "OK"}});
    EXPECT_EQ(database.client("SELECT a, v FROM far ORDER BY a;"), "1|100\n11|11\n");
}

TEST_P(OfAll, ACountSeesTheWholeCondition) {
    expect({{"read_counted T where v > 5 -- no order by here\nOR v < 3", "OK\na|1\nz|2"},
            {"read_counted T where v > 1 /* the pump's rows, ORDER BY v */ ORDER BY v", "OK\nz|2"}});
    EXPECT_EQ(quillon.log().find("Error in"), std::string::npos) << quillon.log();
}

TEST_P(OfAll, ACommentHidesNothingElse) {
    const std::string quote = is(Engine::mariadb) ? "`" : "\"", name = quote + "a--b" + quote;
    database.client("CREATE TABLE d (" + name + " INTEGER, v INTEGER); INSERT INTO d VALUES (3, 4);");
    run("structure DASHES a--b:INT v:INT");
    run("table D PLANT DASHES d");
    expect(
        {{"delete T where v = 2 -- only\n AND name = 'nobody'", "OK"},
         {"execute c UPDATE t SET v = 7 -- for tests\nWHERE name = 'nobody' /* -- */\nOR name = 'z' -- the last", "OK, 1 rows"},
         {"select PLANT TXT SELECT " + name + " -- all\nFROM d\nWHERE v = 4", "OK\n3"},
         {"insert D (5, 6)", "OK"},
         {"read D where v > 4", "OK\n5|6"}});
    EXPECT_EQ(rows(), "a|1\nz|7\n");
}

// SQLite's driver does not know all comments and quotes of SQLite. So it could take the text behind them for SQL.
TEST_F(TrueAnswersOfSqlite, NoNameOrCommentChangesTheTextBehindIt) {
    database.client("CREATE TABLE odd (`a--b`, `it's`, `{fn c}`, `c?;`, `b'o\"th`, `d``'d`, plain, name);");
    const std::string text = "{\"a\": 1}?;--\nb";
    for (const std::string column : {"`a--b`", "[a--b]", "\"a--b\"", "`it's`", "[it's]", "\"it's\"", "`{fn c}`", "[c?;]",
                                     "[b'o\"th]", "`d``'d`", "plain /* the pump's */", "plain -- the pump's\n"}) {
        database.client("DELETE FROM odd; INSERT INTO odd (name) VALUES ('xy'), ('x' || char(10) || 'y');");
        expect({{"execute c UPDATE odd SET " + column + " = 7, name = '" + text + "' WHERE name = 'x\ny'", "OK, 1 rows"},
                {"prepare c INT SELECT " + column + " FROM odd WHERE name = '" + text + "' AND 7 = #PAR#", "OK"},
                {"bind c (7)", "OK"},
                {"fetch c 2", "OK\n7"}});
        EXPECT_EQ(database.client("SELECT name FROM odd ORDER BY name;"), "xy\n" + text + "\n") << column;
    }
}

// The error message of the server quotes the text.
TEST_P(OfAll, ARefusedTextMayHaveAPercentSign) {
    for (const std::string road : {"execute c ", "select PLANT TXT ", "prepare c TXT "}) {
        for (const std::string text : {"SELECT name FROM t WHERE name LIK '%n%n%s%s%s'", "SHOW t WHERE name LIK '%n%n%s%s%s'",
                                       "WITH a AS (SELECT 1) SELECT * FROM a WHERE LIK '%n%n%s%s%s'"})
            expect_failure(road + text, is(Engine::mariadb) ? "%n%n%s%s%s" : "");
    }
    expect({{"select PLANT TXT SELECT name FROM t WHERE name LIKE '%z'", "OK\nz"}});
}

// The server's error message contains the name of the database, which the text itself need not contain.
TEST_F(TrueAnswersOfMariadb, ARefusedTextMayBeInADatabaseWithAPercentSign) {
    const std::string name = "100%n%s%s%net", servers = std::getenv("QUILLON_DATABASES");
    database.client("CREATE DATABASE `" + name + "`; CREATE TABLE `" + name + "`.t (name VARCHAR(40), v INTEGER);");
    run("database OTHER " +
        add_data_source("mariadb", "User=user\nSocket=" + servers + "/mariadb.sock\nDatabase=" + name + "\n"));
    run("table READ OTHER ROW t 1 1");
    expect({{"connect o OTHER", "OK"}, {"connect r READ", "OK"}});
    for (const std::string text : {"SHOW CREATE TABLE nowhere", "SHOW TABLES WHERE nowhere() = 1", "CALL p(nowhere())",
                                   "EXPLAIN SELECT * FROM nowhere", "INSERT INTO nowhere VALUES (1) RETURNING 1"}) {
        expect_failure("execute o " + text, name);
        for (const std::string road : {"select OTHER TXT ", "prepare o TXT ", "select READ TXT ", "prepare r TXT "})
            expect_failure(road + text);
    }
    expect({{"select OTHER TXT SHOW TABLES", "OK\nt"}});
    database.client("DROP DATABASE `" + name + "`;");
}

TEST_P(OfServers, NoScriptChangesTheCharacterSetOfOthers) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect d PLANT", "OK"}, {"begin s PLANT", "OK"}, {"connect in PLANT@s", "OK"}});
    const std::vector<std::string> harmful =
        is(Engine::mariadb) ? std::vector<std::string>{"SET NAMES latin1",
                                                       "/*!40101 SET NAMES latin1 */",
                                                       "SET CHARACTER SET latin1",
                                                       "SET @a = 1, character_set_client = latin1",
                                                       "SET character_set_results = latin1",
                                                       "SET collation_connection = latin1_bin",
                                                       "SET `character_set_client` = latin1",
                                                       "BEGIN NOT ATOMIC SELECT 1; SET NAMES latin1; END"}
                            : std::vector<std::string>{"SET client_encoding = 'LATIN1'", "SET NAMES 'WIN1250'",
                                                       "SELECT set_config('client_encoding', 'LATIN1', FALSE)",
                                                       "DO $$BEGIN SET client_encoding = 'LATIN1'; END$$"};
    for (const std::string& statement : harmful) {
        for (const std::string road : {"execute d ", "execute in ", "select PLANT TXT ", "prepare in TXT "})
            expect_failure(road + statement, "character set");
        expect({{"upsert T ('žltý', 3)", "OK"}, {"select PLANT TXT SELECT name FROM t WHERE v = 3", "OK\nžltý"}});
        EXPECT_EQ(rows(), at_first + "žltý|3\n"s) << statement;
    }
    const std::string done = is(Engine::mariadb) ? "OK, 0 rows" : "OK";
    for (const std::string statement :
         {"SET NAMES 'utf8'",
          is(Engine::mariadb) ? "/*!40101 SET character_set_client = utf8mb4 */" : "SET client_encoding = 'UTF8'"})
        expect({{"execute d " + statement, done}, {"upsert T ('🙂', 4)", "OK"}, {"delete T ('🙂')", "OK"}});
}

// A dump chooses the mode of its session in comments that MariaDB executes.
TEST_F(TrueAnswersOfMariadb, ADumpIsImportedAsItIs) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect d PLANT", "OK"}, {"begin s PLANT", "OK"}, {"connect in PLANT@s", "OK"}});
    expect({{"connect own DSN=" + database.data_source(), "OK"}});
    for (const std::string road : {"execute d ", "select PLANT INT ", "prepare d INT ", "execute in ", "execute own "}) {
        SCOPED_TRACE(road);
        for (const char* const statement :
             {"/*!40101 SET @OLD_SQL_MODE=@@SQL_MODE, SQL_MODE='NO_AUTO_VALUE_ON_ZERO' */",
              "CREATE TABLE p (id INTEGER PRIMARY KEY AUTO_INCREMENT, name VARCHAR(9))",
              "/*!40000 ALTER TABLE p DISABLE KEYS */", "INSERT INTO p VALUES (0, 'zero'), (1, 'one')",
              "/*!50003 SET sql_mode = 'PIPES_AS_CONCAT' */ ",
              "/*!50003 CREATE*/ /*!50017 DEFINER=`root`@`localhost`*/ /*!50003 TRIGGER g BEFORE INSERT ON p FOR EACH ROW "
              "SET NEW.name = NEW.name || '!' */",
              "/*M!100203 SET SQL_MODE=@OLD_SQL_MODE */"})
            EXPECT_TRUE(run(road + statement).outcome.starts_with("OK")) << statement;
        run("commit s");
        EXPECT_EQ(database.client("INSERT INTO p VALUES (2, 'two'); SELECT * FROM p; DROP TABLE p;"),
                  "0|zero\n1|one\n2|two!\n");
    }
}

// A text can have thousands of characters, and one fetch reads many rows.
TEST_P(OfAll, ManyTextColumnsNeedLittleMemory) {
    std::string types, kinds, columns, values;
    for (int column = 0; column < 20; ++column) {
        const std::string comma = column == 0 ? "" : ",", name = "c" + std::to_string(column);
        types += comma + name + " VARCHAR(9)";
        kinds += comma + "TXT";
        columns += " " + name + ":TEXT";
        values += comma + "'x'";
    }
    database.client("CREATE TABLE texts (" + types + "); INSERT INTO texts WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL " +
                    "SELECT i + 1 FROM n WHERE i < 1000) SELECT " + values + " FROM n;");
    run("structure TEXTS" + columns);
    run("table TEXTS PLANT TEXTS " + table("texts"));
    const double before = memory("VmRSS");
    EXPECT_EQ(run("select PLANT " + kinds + " SELECT * FROM texts").rows.size(), 1000U);
    EXPECT_EQ(run("read TEXTS").rows.size(), 1000U);
    EXPECT_LT(memory("VmHWM") - before, 60);
}

// --- handles

TEST_P(OfAll, NothingChangesThroughAHandleThatOnlyReads) {
    run("table READ PLANT ROW t 1 1");
    expect({{"connect r READ", "OK"}, {"open o READ 1", "OK"}});
    for (const std::string condition :
         {"v = 0; DELETE FROM t", "name = E'\\''; DELETE FROM t; COMMIT; --'", "name = $$'$$; DELETE FROM t; COMMIT; --'"}) {
        expect_failure("read READ where " + condition, "second statement");
        expect_failure("read_counted o where " + condition, "second statement");
        expect_failure("select READ INT SELECT v FROM t WHERE " + condition, "EDIT_DISABLE");
    }
    run("select READ INT DELETE FROM t RETURNING v");
    run("prepare r INT DELETE FROM t WHERE v > #PAR# RETURNING v");
    run("bind r (0)");
    if (is(Engine::postgresql)) {
        database.client("CREATE FUNCTION wipe() RETURNS INTEGER LANGUAGE SQL AS 'DELETE FROM t; SELECT 1';");
        run("read_counted READ where v = wipe()");
    }
    expect({{"read o where name <> 'x;y' AND v = 2", "OK\nz|2"}, {"execute c INSERT INTO t VALUES ('n', 3)", "OK, 1 rows"}});
    EXPECT_EQ(rows(), at_first + "n|3\n"s);
}

TEST_P(OfAll, AConditionMayHaveASemicolonWhateverTheColumnsAreCalled) {
    const std::string quote = is(Engine::mariadb) ? "`" : "\"", name = quote + "m3/h" + quote;
    database.client("CREATE TABLE f (" + name + " INTEGER, tag VARCHAR(40)); INSERT INTO f VALUES (7, 'a;b'), (8, 'a');");
    run("structure FLOW m3/h:INT tag:TEXT");
    run("table F PLANT FLOW f");
    expect({{"read F where tag = 'a;b'", "OK\n7|a;b"}});
    expect_failure("read F where tag = 'a'; DELETE FROM f", "second statement");
}

TEST_F(TrueAnswersOfSqlite, NoSelectTakesTheHandleOfATransaction) {
    expect({{"begin t PLANT", "OK"}, {"insert T@t ('n', 3)", "OK"}});
    m::db::CSQL_SELECTMSG request;
    request.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
    request.TransactId = request.dbTransId = words.number("t");
    request.Statement = "SELECT 1";
    kernel.send(request);
    EXPECT_EQ(stand_in::outcome_of(*wait_for_answer(kernel, request.TransactId).message), "TR_ERROR OBJECT_ALLREADY_EXIST");
    expect({{"rollback t", "OK"}, {"insert T ('m', 4)", "OK"}});
    EXPECT_EQ(rows(), at_first + "m|4\n"s);
}

TEST_F(TrueAnswersOfPostgresql, TheEndOfAClientFollowsItsOpening) {
    run("database ONE " + database.data_source() + " NTC=1");
    expect({{"connect slow ONE", "OK"}, {"execute c SELECT pg_advisory_lock(1)", "OK, 1 rows"}});
    m::db::CSQL_EXECDIRECT waiting;
    waiting.Handle = words.number("slow");
    waiting.TransactId = stand_in::next_request();
    waiting.Statement = "SELECT pg_advisory_lock(1)";
    kernel.send(waiting);
    m::db::CSQL_CONNECTMSG connect;
    connect.DbTableId = static_cast<std::uint32_t>(words.number("ONE"));
    connect.TransactId = stand_in::next_request();
    kernel.send(connect);
    stand_in::close(kernel, connect.TransactId);
    expect({{"execute c SELECT pg_advisory_unlock(1)", "OK, 1 rows"}});
    wait_for_answer(kernel, waiting.TransactId);
    wait_for_answer(kernel, connect.TransactId);

    m::db::CSQL_EXECDIRECT late;
    late.Handle = connect.TransactId;
    late.Statement = "DELETE FROM t";
    EXPECT_TRUE(stand_in::outcome_of(*ask(kernel, late).message).starts_with("TR_ERROR"));
    EXPECT_EQ(rows(), at_first);
}

// --- connections

TEST_F(TrueAnswersOfPostgresql, SelectsByAConnectStringUseTheirConnectionsAgain) {
    std::set<std::string> sessions;
    for (int turn = 0; turn < 100; ++turn)
        sessions.insert(run("select DSN=" + database.data_source() + " INT SELECT pg_backend_pid()").text());
    EXPECT_LT(sessions.size(), 20u); // a few are normal: the answer is sent before the connection is free again
}

// An open connection would continue to work with the old file, and even report commits as successful.
TEST_F(TrueAnswersOfSqlite, NothingIsWrittenToAFileThatWasReplaced) {
    run("database PLANT " + database.data_source() + " PRE=2;MAX=20");
    std::string file = database.client("SELECT file FROM pragma_database_list;");
    file.pop_back();
    database.client("VACUUM INTO '" + file + ".copy';");
    expect({{"connect d PLANT", "OK"}, {"begin s PLANT", "OK"}, {"begin idle PLANT", "OK"}, {"insert T@s ('m', 3)", "OK"}});
    for (const char* const log : {"-wal", "-shm"}) std::filesystem::remove(file + log);
    std::filesystem::rename(file + ".copy", file);

    expect_failure("commit s");
    expect({{"read T", "OK\na|1\nz|2"},
            {"execute d INSERT INTO t VALUES ('n', 4)", "OK, 1 rows"},
            {"insert T@idle ('o', 5)", "OK"},
            {"commit idle", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|4\no|5\n"s);
    std::filesystem::remove(file); // a new login would create an empty database
    expect({{"read T where v = 5", "OK\no|5"}});
}

// The second definition often arrives before the worker has begun its first request. The worker then refuses that request.
TEST_F(TrueAnswersOfSqlite, ADatabaseThatWasOffForAMomentServesAgain) {
    for (int turn = 0; turn < 20; ++turn) {
        const std::string name = "D" + std::to_string(turn);
        const std::string definition = "database " + name + " " + database.data_source() + " NTC=1;CLOSE=-1";
        run(definition);
        m::db::CSQL_SELECTMSG first;
        first.DbTableId = static_cast<std::uint32_t>(words.number(name));
        first.TransactId = stand_in::next_request();
        first.Statement = "SELECT 1";
        kernel.send(first);
        run(definition + ";OFF");
        wait_for_answer(kernel, first.TransactId);
        run(definition);
        ASSERT_EQ(run("select " + name + " INT SELECT 1").text(), "OK\n1");
    }
}

TEST_F(TrueAnswersOfMariadb, ASessionThatHasEndedBetweenTwoRequestsCostsNone) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"upsert T ('a', 1)", "OK"}, {"connect d PLANT", "OK"}});
    for (const char* const request :
         {"upsert T ('a', 3)", "update T ('a', 4)", "delete T ('a')", "select PLANT INT SELECT 1", "prepare c INT SELECT 1"}) {
        expect({{"prepare d INT SELECT v FROM t WHERE v = #PAR#", "OK"}}); // this statement belongs to the old session
        const std::string session = run("select PLANT INT SELECT CONNECTION_ID()").rows.at(0).at(0);
        database.client("KILL " + session + ";");
        EXPECT_EQ(run(request).outcome, "OK") << request;
    }
    EXPECT_EQ(rows(), "z|2\n");
}

TEST_P(OfAll, ADataSourceWithoutTransactionsIsNotOpened) {
    const struct {
        Engine engine;
        std::string settings, named;
    } cases[] = {{Engine::sqlite, "NoTXN=yes", "NoTXN"},
                 {Engine::sqlite, "notxn=0", ""},
                 {Engine::mariadb, "OPTION=4194307", "OPTION"},
                 {Engine::mariadb, "auto_reconnect=1", "AUTO_RECONNECT"},
                 {Engine::mariadb, "OPTION=4194304\nAUTO_RECONNECT=0", ""},
                 {Engine::mariadb, "OPTION=67108864", ""}};
    for (const auto& each : cases) {
        if (!is(each.engine)) continue;
        run("database OTHER " + database.data_source_with(each.settings + "\n"));
        const std::string answer = run("select OTHER INT SELECT 1").text();
        const std::string refusal = "With the setting " + each.named;
        if (each.named.empty()) {
            EXPECT_EQ(answer, "OK\n1") << each.settings;
        } else {
            EXPECT_TRUE(answer.starts_with("TR_ERROR DATABASE_OPEN_ERROR") && answer.find(refusal) != std::string::npos)
                << answer;
            EXPECT_NE(quillon.log().find(refusal), std::string::npos) << quillon.log();
        }
    }
}

// --- transactions

TEST_F(TrueAnswersOfPostgresql, ACommitFailsWhenItsSessionHasEndedUnnoticed) {
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"prepare in INT INSERT INTO t VALUES ('n', #PAR#)", "OK"},
            {"bind in (3)", "OK"}});
    database.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity "
                    "WHERE datname = current_database() AND pid <> pg_backend_pid();");
    run("free in");
    expect_failure("commit t");
    EXPECT_EQ(rows(), at_first);
}

TEST_F(TrueAnswersOfPostgresql, NoCommitSucceedsForWorkThatASyntaxErrorHasTakenBack) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"insert T@t ('m', 3)", "OK"}});
    expect_failure("execute in SELEKT 1", "42601");
    expect_failure("commit t", "has rolled the transaction back");
    expect({{"execute in DELETE FROM t", "OK, 2 rows"}});
    expect_failure("execute in CREATE ROLE public", "42939"); // also an error of the server's parser
    expect_failure("commit t");
    EXPECT_EQ(rows(), at_first);

    // These errors come when the transaction has no earlier work, or they do not undo that work.
    for (int turn = 0; turn < 2; ++turn) expect_failure("execute in SELEKT 1", "42601");
    expect({{"insert T@t ('n', 4)", "OK"}});
    expect_failure("execute in INSERT INTO t VALUES ('o', 5, 6)", "42601");
    expect_failure("execute in INSERT INTO nowhere VALUES (1)", "42P01");
    expect_failure("select PLANT@t INT SELECT FROM FROM", "42601");
    expect_failure("read T@t where v = = 1", "42601");
    expect({{"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|4\n"s);
}

TEST_F(TrueAnswersOfPostgresql, NoSettingOfTheDriverLosesWorkUnnoticed) {
    const auto fails_the_commit = [&](const std::string& setting, const std::string& request, const std::string& rest) {
        const std::string table = "T_" + setting.substr(0, setting.find('=')), source = "D_" + table;
        run("database " + source + " " + database.data_source_with(setting + "\n"));
        run("table " + table + " " + source + " ROW t");
        expect({{"begin t " + source, "OK"}, {"insert " + table + "@t ('m', 3)", "OK"}});
        expect_failure(request + " " + table + "@t " + rest);
        expect_failure("commit t");
    };
    fails_the_commit("UseServerSidePrepare=0", "read", "where v = = 1");
    fails_the_commit("Protocol=7.4-1", "insert", "('a', 4)");
    // With the protocol 7.4-1, an insert that fails because the row exists also rolls back the rows before it.
    expect({{"upsert T_Protocol ('a', 1)", "OK"}});
    expect_failure("upsert T_Protocol ('m', 3), ('a', 4)", "23505");
    EXPECT_EQ(rows(), at_first);
}

// The driver would read the locked table pg_attrdef by itself, and roll back when that takes too long.
TEST_F(TrueAnswersOfPostgresql, WorkOutlivesALockOnTheCatalogue) {
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"execute in SET lock_timeout = 100", "OK"},
            {"execute in INSERT INTO t VALUES ('n', 3)", "OK, 1 rows"},
            {"begin upkeep PLANT", "OK"},
            {"connect lock PLANT@upkeep", "OK"},
            {"execute lock LOCK TABLE pg_attrdef", "OK, 0 rows"},
            {"select PLANT@t INT,TMA SELECT v, CAST('2024-01-02' AS TIMESTAMP(0)) FROM t WHERE v = 3",
             "OK\n3|2024-01-02 00:00:00.000"},
            {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|3\n"s);
}

TEST_F(TrueAnswersOfPostgresql, ACopyThroughTheClientIsRefusedAndHarmsNothing) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"insert T@t ('m', 3)", "OK"}});
    for (const std::string road : {"execute c ", "execute in ", "execute in DELETE FROM t; ", "select PLANT@t TXT ",
                                   "prepare in TXT ", "call in (1) ", "delete T@t where v > 0; "}) {
        for (const char* const copy : {"COPY t TO STDOUT", "/* in */ copy t from stdin"})
            expect_failure(road + copy, "not possible through ODBC");
    }
    expect({{"execute in COPY t TO '/dev/null'", "OK, 3 rows"},
            {"execute in COPY t FROM PROGRAM 'echo COPY t TO STDOUT,4' CSV", "OK, 1 rows"},
            {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "m|3\nCOPY t TO STDOUT|4\n"s);
}

TEST_F(TrueAnswersOfPostgresql, OnlyAScriptsOwnPreparedStatementsCanBeRemoved) {
    run("database PLANT " + database.data_source() + " NTC=1");
    for (const std::string text : {"DEALLOCATE ALL", "SELECT 1; /* all */ deallocate prepare all; SELECT 2"}) {
        expect({{"connect c PLANT", "OK"},
                {"connect other PLANT", "OK"},
                {"prepare other INT SELECT v FROM t WHERE name = #PAR#", "OK"},
                {"bind other ('a')", "OK"},
                {"execute c PREPARE \"'p\" AS SELECT 1", "OK"}});
        EXPECT_TRUE(run("execute c " + text).outcome.starts_with("OK")) << text;
        expect({{"bind other ('z')", "OK"}, {"fetch other 2", "OK\n2"}});
        expect_failure("execute c EXECUTE \"'p\"", "does not exist");
    }
}

// Its driver begins no transaction for a text that begins in this way.
TEST_F(TrueAnswersOfPostgresql, ARollbackAlsoUndoesWhatFollowsAnUpkeepStatement) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    for (const std::string road : {"execute in ", "select PLANT@t INT ", "prepare in INT ", "call in (1) "}) {
        for (const std::string first : {"REINDEX TABLE t", "CHECKPOINT"}) {
            const std::string request = road + first + "; INSERT INTO t VALUES ('n', 4)";
            EXPECT_TRUE(run(request).outcome.starts_with("OK")) << request;
            expect({{"rollback t", "OK"}});
            EXPECT_EQ(rows(), at_first) << request;
        }
    }
    // Alone, such a statement is executed outside of the transaction, so a later error cannot undo it.
    EXPECT_TRUE(run("execute in VACUUM t").outcome.starts_with("OK"));
    expect_failure("execute in SELECT 1 / 0");
    expect({{"insert T@t ('m', 3)", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "m|3\n"s);
}

TEST_F(TrueAnswersOfSqlite, GoOnAfterTheDatabaseHasEndedATransaction) {
    database.client("CREATE TRIGGER never BEFORE INSERT ON t WHEN NEW.v < 0 BEGIN SELECT RAISE(ROLLBACK, 'negative'); END;");
    run("database PLANT " + database.data_source() + " NTC=1");
    for (const char* const request : {"insert T ('m', 3), ('n', -1)", "upsert T ('m', 3), ('n', -1), ('o', 4), ('a', 5)",
                                      "execute c INSERT INTO t VALUES ('n', -1)"}) {
        expect_failure(request, "negative");
        expect_failure("insert T ('m', 3), ('a', 4)", "UNIQUE");
        expect({{"insert T ('m', 3)", "OK"}, {"select PLANT INT SELECT SUM(v) FROM t", "OK\n6"}, {"delete T ('m')", "OK"}});
        EXPECT_EQ(rows(), at_first) << request;
    }

    // After the database has ended a client's transaction, later writes in it must not be stored at once, and its commit must
    // fail.
    expect({{"begin t PLANT", "OK"}, {"insert T@t ('m', 3)", "OK"}});
    expect_failure("insert T@t ('n', -1)", "negative");
    expect({{"insert T@t ('o', 4)", "OK"}});
    expect_failure("commit t");
    expect({{"insert T@t ('p', 5)", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "p|5\n"s);
}

// When a commit fails, the client knows that its work is lost. The next request begins a normal new transaction.
TEST_P(OfLateChecks, ARefusedCommitLeavesNothingBehind) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    const auto refuse_commit = [&] {
        if (is(Engine::postgresql)) {
            expect({{"execute in INSERT INTO late VALUES (9)", "OK, 1 rows"}, {"insert T@t ('m', 3)", "OK"}});
            return expect_failure("commit t");
        }
        expect({{"insert T@t ('m', 3)", "OK"}}); // the commit will fail because the disk seems to be full
        const rlimit small{1, RLIM_INFINITY}, none{RLIM_INFINITY, RLIM_INFINITY};
        ASSERT_EQ(prlimit(quillon.id(), RLIMIT_FSIZE, &small, nullptr), 0);
        expect_failure("commit t");
        ASSERT_EQ(prlimit(quillon.id(), RLIMIT_FSIZE, &none, nullptr), 0);
    };
    if (is(Engine::postgresql))
        database.client("CREATE TABLE late (v INTEGER REFERENCES late (w) DEFERRABLE INITIALLY DEFERRED, w INTEGER UNIQUE);");
    refuse_commit();
    expect({{"upsert T@t ('a', 7)", "OK"}, {"commit t", "OK"}});
    refuse_commit();
    expect_failure("insert T@t ('a', 0)");
    expect({{"insert T@t ('n', 8)", "OK"}, {"rollback t", "OK"}, {"insert T@t ('o', 9)", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(rows(), "z|2\na|7\no|9\n");
}

// A statement that fails can leave a part of its changes, and only the client decides about them.
TEST_P(OfAll, ARollbackAlsoUndoesAPartOfAFailedStatement) {
    std::string request = "execute c INSERT OR FAIL INTO t SELECT 'm', 3 UNION ALL SELECT 'a', 4";
    if (is(Engine::mariadb))
        request = "execute c BEGIN NOT ATOMIC INSERT INTO t VALUES ('m', 3); INSERT INTO t VALUES ('a', 4); END";
    if (is(Engine::postgresql)) request = "execute c INSERT INTO t VALUES ('m', 3); INSERT INTO t VALUES ('a', 4)";
    run("declare x 5 user=Eva");
    expect({{"begin t PLANT", "OK"}, {"connect c PLANT@t", "OK"}});
    for (const std::string later : {"select PLANT@t INT SELECT 1", "read T@t ('a')", "owner 5"}) {
        SCOPED_TRACE(later);
        expect_failure(request);
        run(later);
        expect({{"select PLANT@t INT SELECT 1", "OK\n1"}, {"rollback t", "OK"}});
        EXPECT_EQ(rows(), at_first);
    }
}

// The error of a table function does not tell that rows were written before it.
TEST_F(TrueAnswersOfSqlite, ARollbackAlsoUndoesWhatATableFunctionHasLeft) {
    run("declare x 5 user=Eva");
    expect({{"begin t PLANT", "OK"}, {"connect c PLANT@t", "OK"}});
    expect_failure("execute c INSERT OR REPLACE INTO t SELECT 'm', 3 UNION ALL SELECT 'n', value FROM json_each('{')");
    run("owner 5");
    expect({{"select PLANT@t INT SELECT 1", "OK\n1"}, {"rollback t", "OK"}});
    EXPECT_EQ(rows(), at_first);
}

// Reading the columns of a table locks the file, until the transaction of that moment ends.
TEST_F(TrueAnswersOfSqlite, ATransactionWithoutWorkLocksNobodyOut) {
    run("table NEW PLANT ROW t");
    run("table NOWHERE PLANT ROW nowhere");
    expect({{"read T ('a')", "OK\na|1"}, {"begin t PLANT", "OK"}, {"connect c PLANT@t", "OK"}});
    EXPECT_NE(run("read NOWHERE@t").outcome, "OK");
    database.client("INSERT INTO t VALUES ('m', 3);");
    expect({{"insert T@t ('n', 4)", "OK"}, {"commit t", "OK"}});
    expect_failure("execute c SELEKT 1");
    expect({{"open h NEW@t", "OK"}});
    database.client("INSERT INTO t VALUES ('o', 5);");
    expect({{"insert h ('p', 6)", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "m|3\nn|4\no|5\np|6\n"s);
}

TEST_P(OfAll, AScriptsOwnEndOfItsTransactionIsItsOwnAffair) {
    const std::string done = is(Engine::postgresql) ? "OK" : "OK, 0 rows";
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"insert T@t ('m', 3)", "OK"},
            {"execute in COMMIT", done},
            {"insert T@t ('n', 4)", "OK"},
            {"rollback t", "OK"},
            {"insert T@t ('n', 4)", "OK"},
            {"execute in ROLLBACK", done}});
    if (!is(Engine::mariadb)) expect_failure("execute in SELEKT 1");
    expect({{"insert T@t ('o', 5)", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "m|3\no|5\n"s);
    if (is(Engine::postgresql)) { // its driver would roll back the transaction that the text begins
        expect({{"insert T@t ('p', 6)", "OK"},
                {"insert T@t ('q', 7)", "OK"},
                {"execute in COMMIT; BEGIN; INSERT INTO t VALUES ('r', 8)", "OK"},
                {"commit t", "OK"},
                {"execute in DELETE FROM t WHERE v > 5", "OK, 3 rows"},
                {"commit t", "OK"}});
    }

    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect d PLANT", "OK"},
            {"prepare d INT SELECT v FROM t WHERE v = #PAR#", "OK"},
            {"connect e PLANT", "OK"},
            {"execute e COMMIT", done},
            {"execute e ROLLBACK", done},
            {"bind d (5)", "OK"},
            {"fetch d 2", "OK\n5"}});
}

TEST_P(OfAll, AnyHandleOfATransactionStandsForItAndNoOther) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"trigger hearer T", "TAB_TRIGGER_INSTALLED"},
            {"connect d PLANT", "OK"},
            {"execute d INSERT INTO t VALUES ('m', 3)", "OK, 1 rows"},
            {"rollback d", "TR_ERROR OBJECT_NOT_FOUND"},
            {"commit d", "OK"},
            {"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"insert T@t ('n', 4)", "OK"},
            {"rollback in", "OK"},
            {"insert T@t ('o', 5)", "OK"},
            {"commit in", "OK"},
            {"notice hearer", "TAB_CHANGED"}});
    EXPECT_EQ(rows(), at_first + "m|3\no|5\n"s);
}

// MariaDB shows a transaction the rows as they were at its first read, although they can only be written as they are now.
TEST_P(OfServers, ATransactionWritesTheRowsThatAreThereNow) {
    database.client("ALTER TABLE t ADD picture " + std::string(is(Engine::mariadb) ? "LONGBLOB" : "BYTEA") +
                    "; INSERT INTO t (name, v) VALUES ('gone', 3);");
    const std::string file = quillon.directory() / "picture";
    expect({{"make_file " + file + " 40000", ""}, {"begin t PLANT", "OK"}});
    if (is(Engine::mariadb)) // By default, MariaDB 11.8 would refuse the second update, and roll back the transaction.
        expect({{"connect in PLANT@t", "OK"}, {"execute in SET innodb_snapshot_isolation = OFF", "OK, 0 rows"}});
    expect({{"read T@t where v = 3", "OK\ngone|3"}});
    database.client("DELETE FROM t WHERE name = 'gone'; INSERT INTO t (name, v) VALUES ('new', 4), ('newer', 5);");

    expect_failure("update T@t ('gone', 3)");
    expect_failure("update T@t ('a', 1), ('gone', 3)");
    expect_failure("put_blob T@t picture 0 " + file + " ('gone')", "-70005");
    expect_failure("put_blob T@t picture 8192 " + file + " ('gone')", "-70005");
    expect({{"update T@t ('new', 4)", "OK"},
            {"upsert T@t ('new', 4), ('newer', 5)", "OK"},
            {"upsert T@t ('new', 4) where name = 'new' -- the new one", "OK"},
            {"put_blob T@t picture 0 NULL ('new')", "OK"},
            {"put_blob T@t picture 8192 " + file + " ('newer')", "OK"},
            {"put_blob T@t picture 8192 " + file + " ('newer')", "OK"},
            {"commit t", "OK"}});
    EXPECT_EQ(rows(), at_first + "new|4\nnewer|5\n"s);
    EXPECT_EQ(database.client("SELECT name FROM t WHERE length(picture) = 40000;"), "newer\n");
}

// With these isolation levels, an UPDATE of MariaDB passes over a row that is not committed yet if it reads the whole table. By
// default, MariaDB 11.8 would wait for all such rows.
TEST_F(TrueAnswersOfMariadb, ARowThatIsJustBeingInsertedIsWritten) {
    database.client(
        "CREATE TABLE numbered (id INTEGER, v INTEGER, data LONGBLOB DEFAULT 'x'); INSERT INTO numbered VALUES (1, 1, 'x');"
        "CREATE TABLE log (n INTEGER AUTO_INCREMENT PRIMARY KEY, entry VARCHAR(40));"
        "CREATE TRIGGER recorder AFTER UPDATE ON numbered FOR EACH ROW "
        "INSERT INTO log (entry) VALUES (CONCAT_WS(' ', NEW.id, NEW.v, NEW.data));");
    run("structure NUMBERED id:INT v:INT");
    run("table ROWS PLANT NUMBERED numbered");
    const auto is_waiting = [&] {
        return database.client("SELECT COUNT(*) FROM information_schema.processlist WHERE db = DATABASE() AND "
                               "id <> CONNECTION_ID() AND command <> 'Sleep' AND time_ms > 200;") == "1\n";
    };
    for (const std::string level : {"READ-COMMITTED", "READ-UNCOMMITTED"}) {
        SCOPED_TRACE(level);
        run("database OPEN " +
            database.data_source_with("InitStmt=SET SESSION tx_isolation = '" + level + "', innodb_snapshot_isolation = OFF"));
        run("table SAME_ROWS OPEN NUMBERED numbered");
        for (const std::string request : {"update SAME_ROWS (2, 5)", "put_blob SAME_ROWS data 0 NULL (2)"}) {
            expect({{"begin t PLANT", "OK"}, {"insert ROWS@t (2, 0)", "OK"}});
            std::string outcome;
            std::jthread client(
                [&, other = stand_in::DatabaseWords(words)]() mutable { outcome = other.run(request).outcome; });
            EXPECT_TRUE(eventually(is_waiting));
            expect({{"commit t", "OK"}});
            client.join();
            EXPECT_EQ(outcome, "OK");
            expect({{request, "OK"}, {"delete ROWS (2)", "OK"}, {"close t", ""}}); // the same values again
        }
        EXPECT_EQ(database.client("SELECT entry FROM log ORDER BY n; DELETE FROM log;"), "2 5 x\n2 5 x\n2 0\n2 0\n");

        // Nobody waits for locks on other rows.
        expect({{"begin t PLANT", "OK"},
                {"insert ROWS@t (3, 0)", "OK"},
                {"update SAME_ROWS (1, 1)", "OK"},
                {"rollback t", "OK"},
                {"close t", ""}});
        EXPECT_EQ(database.client("SELECT entry FROM log; DELETE FROM log;"), "1 1 x\n");
    }
}

// With these isolation levels, nobody waits for a lock on another row, but a locked row is one of several all the same. By
// default, MariaDB 11.8 would wait for all locked rows.
TEST_F(TrueAnswersOfMariadb, ARowWithoutOneOfItsKeysReplacesNoLockedRow) {
    database.client("CREATE TABLE kept (tag VARCHAR(40), until INTEGER, v INTEGER, site INTEGER NOT NULL);"
                    "INSERT INTO kept VALUES ('x', 5, 1, 0), ('x', 6, 2, 0), ('y', 5, 3, 0);");
    run("structure KEPT tag:TEXT until:INT v:INT");
    for (const std::string level : {"READ-COMMITTED", "READ-UNCOMMITTED"}) {
        SCOPED_TRACE(level);
        run("database OPEN " +
            database.data_source_with("InitStmt=SET SESSION tx_isolation = '" + level + "', innodb_snapshot_isolation = OFF"));
        run("table KEPT OPEN KEPT kept 1,2");
        expect({{"begin other OPEN", "OK"}, {"update KEPT@other ('x', 5, 4)", "OK"}, {"begin t OPEN", "OK"}});
        expect_failure("upsert KEPT@t ('x', NULL, 9)", "site");
        expect({{"upsert KEPT@t ('y', NULL, 9)", "OK"}, {"commit t", "OK"}, {"rollback other", "OK"}});
        EXPECT_EQ(database.client("SELECT until, v FROM kept ORDER BY v;"), "5|1\n6|2\nNULL|9\n");
    }
}

TEST_F(TrueAnswersOfMariadb, ACommitFailsAfterADeadlock) {
    database.client(
        "DELIMITER //\nCREATE FUNCTION f() RETURNS INTEGER BEGIN UPDATE t SET v = 7 WHERE name = 'z'; RETURN 1; END//");
    expect({{"begin small PLANT", "OK"},
            {"begin large PLANT", "OK"},
            {"connect s PLANT@small", "OK"},
            {"connect l PLANT@large", "OK"}});
    for (const std::string statement : {"UPDATE t SET v = 7 WHERE name = 'z'", "DO f()"}) {
        SCOPED_TRACE(statement);
        expect({{"update T@small ('a', 0)", "OK"},
                {"insert T@large ('m', 3), ('n', 4), ('o', 5)", "OK"},
                {"update T@large ('z', 6)", "OK"}});
        m::db::CSQL_EXECDIRECT waiting;
        waiting.Handle = words.number("l");
        waiting.TransactId = stand_in::next_request();
        waiting.Statement = "UPDATE t SET v = v WHERE name = 'a'";
        kernel.send(waiting);
        const std::string outcome = run("execute s " + statement).outcome; // the deadlock always ends the smaller transaction
        EXPECT_TRUE(outcome == "OK, 0 rows" || outcome.find("Deadlock") != std::string::npos) << outcome; // DO hides it
        wait_for_answer(kernel, waiting.TransactId);
        expect_failure("commit small");
        expect({{"rollback large", "OK"}});
        EXPECT_EQ(rows(), at_first);
    }
}

TEST_F(TrueAnswersOfMariadb, ACommitSucceedsWhereAFailureHasLeftTheWork) {
    constexpr int none = 0, rolls_back = 1, logs = 2, begins = 4, commits = 8, defines = 16, reads = 32, switches = 64;
    database.client(R"(CREATE TABLE log (how INTEGER); CREATE TABLE staging (v INTEGER);
        DELIMITER //
        CREATE PROCEDURE p(how INTEGER) BEGIN
            DECLARE EXIT HANDLER FOR SQLEXCEPTION BEGIN
                IF how & 1 THEN ROLLBACK; END IF;
                IF how & 2 THEN INSERT INTO log VALUES (how); END IF;
                IF how & 8 THEN COMMIT; END IF;
                RESIGNAL;
            END;
            IF how & 4 THEN START TRANSACTION; END IF;
            IF how & 16 THEN TRUNCATE staging; END IF;
            IF how & 32 THEN SELECT v INTO how FROM t; END IF;
            IF how & 64 THEN SET autocommit = 1; END IF;
            INSERT INTO t VALUES ('a', 0);
        END//
    )");
    const struct {
        int how;
        bool is_left;
    } cases[] = {{none, true},
                 {logs, true},
                 {rolls_back, false},
                 {rolls_back | reads, false},
                 {rolls_back | logs, false},
                 {rolls_back | logs | commits, false},
                 {begins, true}, // commits the earlier work
                 {begins | rolls_back, true},
                 {begins | rolls_back | logs, true},
                 {switches, true}, // the same
                 {defines, true},
                 {defines | rolls_back, true}};
    for (const auto& each : cases) {
        SCOPED_TRACE(each.how);
        expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"insert T@t ('m', 3)", "OK"}});
        expect_failure("execute in CALL p(" + std::to_string(each.how) + ")",
                       each.how & reads ? "more than one row" : "Duplicate");
        expect({{"insert T@t ('n', 4)", "OK"}});
        if (each.is_left) expect({{"commit t", "OK"}});
        if (!each.is_left) expect_failure("commit t");
        EXPECT_EQ(rows(), at_first + (each.is_left ? "m|3\nn|4\n"s : ""s));
        expect({{"close t", ""}, {"delete T where v > 2", "OK"}});
    }
}

TEST_F(TrueAnswersOfMariadb, ACommitFailsAfterAConflictThatHasTakenItsWorkBack) {
    database.client(R"(CREATE TABLE log (how INTEGER);
        DELIMITER //
        CREATE PROCEDURE p(commits BOOLEAN) BEGIN
            DECLARE EXIT HANDLER FOR SQLEXCEPTION BEGIN
                INSERT INTO log VALUES (1);
                IF commits THEN COMMIT; RESIGNAL; END IF;
                SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'no luck';
            END;
            UPDATE t SET v = 6 WHERE name = 'o';
        END//
    )");
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"execute in SET innodb_snapshot_isolation = ON", "OK, 0 rows"}});
    const std::pair<const char*, const char*> failures[] = {{"upsert T@t ('o', 6)", "has changed since last read"},
                                                            {"execute in CALL p(FALSE)", "no luck"},
                                                            {"execute in CALL p(TRUE)", "has changed since last read"}};
    for (const auto& [request, words_in_it] : failures) {
        expect({{"insert T@t ('m', 3)", "OK"}, {"read T@t where v = 2", "OK\nz|2"}});
        database.client("INSERT INTO t VALUES ('o', 5);");
        expect_failure(request, words_in_it);
        expect_failure("commit t");
        database.client("DELETE FROM t WHERE name = 'o';");
        EXPECT_EQ(rows(), at_first) << request;
    }
}

TEST_F(TrueAnswersOfMariadb, ACommitFailsAfterACallThatHidesTheLossOfItsWork) {
    database.client(R"(DELIMITER //
        CREATE PROCEDURE p(how INTEGER) BEGIN
            DECLARE EXIT HANDLER FOR SQLEXCEPTION IF how = 1 THEN ROLLBACK; ELSEIF how = 4 THEN ROLLBACK TO s; END IF;
            IF how = 2 THEN START TRANSACTION; COMMIT; END IF;
            IF how = 3 THEN DROP SEQUENCE IF EXISTS s; END IF;
            INSERT INTO t VALUES ('a', 0);
        END//
    )");
    for (const std::string request :
         {"execute in CALL p(#)", "select PLANT@t INT CALL p(#)", "prepare in INT CALL p(#)", "call in (0), (#) CALL p(?)",
          "execute in SET STATEMENT lock_wait_timeout = 5 FOR CALL p(#)", "execute in /*!50000 CALL p(#) */"}) {
        for (const std::string how : {"0", "1", "2", "3", "4"}) {
            const std::string line = std::string(request).replace(request.find('#'), 1, how);
            SCOPED_TRACE(line);
            const bool is_lost = how == "1" || how == "4";
            expect({{"begin t PLANT", "OK"},
                    {"connect in PLANT@t", "OK"},
                    {"execute in SAVEPOINT s", "OK, 0 rows"},
                    {"insert T@t ('m', 3)", "OK"}});
            EXPECT_TRUE(run(line).outcome.starts_with("OK"));
            expect({{"insert T@t ('n', 4)", "OK"}});
            if (!is_lost) expect({{"commit t", "OK"}});
            if (is_lost) expect_failure("commit t");
            EXPECT_EQ(rows(), at_first + (is_lost ? ""s : "m|3\nn|4\n"s));
            expect({{"close t", ""}, {"delete T where v > 2", "OK"}});
        }
    }
}

// A transaction that uses an Aria table has no savepoints, and the server does not count every statement that commits.
TEST_F(TrueAnswersOfMariadb, ACommitSucceedsAfterACallThatHasTakenNothingBack) {
    database.client("CREATE TABLE a (v INTEGER) ENGINE = Aria; CREATE PROCEDURE p() INSERT INTO t VALUES ('n', 4);"
                    "CREATE PROCEDURE resets() RESET QUERY CACHE;");
    for (const auto& [statement, call] : {std::pair("SELECT * FROM a", "p()"), {"SELECT 1", "resets()"}}) {
        expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}, {"insert T@t ('m', 3)", "OK"}});
        EXPECT_TRUE(run("execute in "s + statement).outcome.starts_with("OK"));
        EXPECT_TRUE(run("execute in CALL "s + call).outcome.starts_with("OK"));
        expect({{"commit t", "OK"}, {"close t", ""}});
        EXPECT_EQ(rows(), at_first + (call == "p()"s ? "m|3\nn|4\n"s : "m|3\n"s));
        expect({{"delete T where v > 2", "OK"}});
    }
}

TEST_F(TrueAnswersOfMariadb, TableLocksEndWithTheHandleThatHasTakenThem) {
    run("database PLANT " + database.data_source() + " NTC=1;PRE=2");
    const auto is_locked = [&] {
        return database.client("SET lock_wait_timeout = 1;\nDELIMITER //\nBEGIN NOT ATOMIC DECLARE EXIT HANDLER FOR 1205 "
                               "SELECT 'locked'; UPDATE t SET v = v; END//") == "locked\n";
    };
    expect({{"begin s PLANT", "OK"}, {"connect in PLANT@s", "OK"}, {"execute in LOCK TABLES t WRITE", "OK, 0 rows"}});
    expect({{"insert T@s ('m', 3)", "OK"}, {"commit s", "OK"}, {"insert T@s ('n', 4)", "OK"}, {"close in", ""}});
    EXPECT_TRUE(is_locked());
    expect({{"close s", ""}});
    EXPECT_TRUE(eventually([&] { return !is_locked(); }));
    EXPECT_EQ(rows(), at_first + "m|3\n"s) << "what was not committed is gone";

    expect({{"connect d PLANT", "OK"}, {"execute d LOCK TABLES t WRITE", "OK, 0 rows"}});
    expect({{"connect e PLANT", "OK"}, {"execute e FLUSH STATUS", "OK, 0 rows"}, {"close e", ""}});
    EXPECT_TRUE(is_locked());
    expect({{"close d", ""}, {"select PLANT INT SELECT 1", "OK\n1"}});
    EXPECT_FALSE(is_locked());
    run("select PLANT INT LOCK TABLES t WRITE");
    EXPECT_FALSE(is_locked());
}

// With the server's autocommit mode, a rollback would undo nothing.
TEST_F(TrueAnswersOfMariadb, NoStatementSwitchesTransactionsOff) {
    database.client("CREATE PROCEDURE p() SET autocommit = 1;");
    for (const std::string statement : {"CALL p()", "SET autocommit = 1", "SET @@autocommit = DEFAULT"}) {
        SCOPED_TRACE(statement);
        expect({{"execute c " + statement, "OK, 0 rows"}});
        expect_failure("insert T ('m', 3), ('a', 4)", "Duplicate");
        EXPECT_EQ(rows(), at_first);

        expect({{"begin t PLANT", "OK"},
                {"connect in PLANT@t", "OK"},
                {"execute in " + statement, "OK, 0 rows"},
                {"insert T@t ('m', 3)", "OK"},
                {"rollback t", "OK"}});
        EXPECT_EQ(rows(), at_first);
        expect({{"insert T@t ('m', 3)", "OK"},
                {"execute in " + statement, "OK, 0 rows"}, // commits the earlier work
                {"insert T@t ('n', 4)", "OK"},
                {"commit t", "OK"},
                {"insert T@t ('o', 5)", "OK"},
                {"rollback t", "OK"},
                {"close t", ""}});
        EXPECT_EQ(rows(), at_first + "m|3\nn|4\n"s);
        expect({{"delete T where v > 2", "OK"}});
    }
}

// The driver would leave the results of these statements unread, or look for results that do not exist, and crash then.
TEST_F(TrueAnswersOfMariadb, EveryStatementGivesItsResultAndHarmsNoOther) {
    database.client("CREATE TABLE u (id INTEGER);");
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect d PLANT", "OK"}, {"begin s PLANT", "OK"}, {"connect in PLANT@s", "OK"}});
    const std::pair<std::string, std::string> cases[] = {
        {"CREATE OR REPLACE TRIGGER g AFTER UPDATE ON t FOR EACH ROW BEGIN DELETE FROM u; DELETE FROM u; END", "OK"},
        {"IF 1 THEN SELECT 1; END IF", "OK\n1"},
        {"BEGIN NOT ATOMIC SELECT 'Ž;'; SELECT 2; END", "OK\nŽ;"},
        {"VALUES ('a'), ('?')", "OK\na\n?"},
        {"CHECKSUM TABLE mysql.nowhere", "OK\nmysql.nowhere"},
        {"/*!50000 SELECT name FROM t WHERE v = 2 */", "OK\nz"},
        {"/*!50000 SELECT id FROM u */", "OK"},
        {"DELETE FROM t WHERE (v = 9)RETURNING v", "OK"},
        {"SET STATEMENT max_statement_time = 9 FOR SELECT name FROM t ORDER BY v", "OK\na\nz"},
        {"SET STATEMENT sql_mode = 'ANSI' FOR BEGIN NOT ATOMIC SELECT 7; END", "OK\n7"},
    };
    for (const auto& [statement, answer] : cases) {
        for (const std::string& request : {"execute d " + statement, "execute in " + statement}) {
            EXPECT_TRUE(run(request).outcome.starts_with("OK")) << request;
            expect({{"select PLANT INT SELECT 42", "OK\n42"}, {"select PLANT@s INT SELECT 43", "OK\n43"}, {"commit s", "OK"}});
        }
        expect({{"select PLANT TXT " + statement, answer},
                {"select PLANT@s TXT " + statement, answer},
                {"commit s", "OK"},
                {"prepare d TXT " + statement, "OK"}});
        if (answer != "OK") expect({{"fetch d 9", answer}});
    }
    expect({{"execute d HANDLER t OPEN", "OK, 0 rows"},
            {"select PLANT TXT HANDLER t READ FIRST", "OK\na"},
            {"execute d HANDLER t CLOSE", "OK, 0 rows"},
            {"prepare d TXT SET STATEMENT max_statement_time = 9 FOR SELECT name FROM t WHERE v = #PAR#", "OK"},
            {"bind d (2)", "OK"},
            {"fetch d 9", "OK\nz"},
            {"execute d SET STATEMENT max_statement_time = 9 FOR INSERT INTO t VALUES ('m', 3)", "OK, 1 rows"}});
    EXPECT_EQ(rows(), at_first + "m|3\n"s);
}

// For the database, these statements are not work in a transaction.
TEST_F(TrueAnswersOfMariadb, AFailureTakesNothingFromWorkThatTouchesNoTransaction) {
    database.client("CREATE TABLE simple (v INTEGER PRIMARY KEY) ENGINE=MyISAM;");
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    for (const std::string work :
         {"SET @a = 1", "SELECT NOW()", "SAVEPOINT s", "TRUNCATE simple", "INSERT INTO simple VALUES (1)"}) {
        run("execute in " + work);
        for (const char* const failure : {"SIGNAL SQLSTATE '45000'", "BEGIN NOT ATOMIC SIGNAL SQLSTATE '45000'; END",
                                          "INSERT INTO simple VALUES (2), (2)", "DROP TABLE nowhere"})
            expect_failure("execute in " + std::string(failure));
        expect({{"insert T@t ('m', 3)", "OK"}, {"commit t", "OK"}, {"delete T@t ('m')", "OK"}, {"commit t", "OK"}});
    }
    EXPECT_EQ(database.client("SELECT v FROM simple;"), "1\n2\n");
}

// After a switch to another server, the open sessions stay at the old one, which refuses all changes. Here, a trigger refuses
// them in the same way, but only for the sessions that exist now.
TEST_F(TrueAnswersOfMariadb, ASessionAtAServerThatHasBecomeAReplicaCostsOneRequest) {
    database.client(R"(CREATE TABLE old (id INTEGER) ENGINE=MyISAM;
        DELIMITER //
        CREATE TRIGGER refuse BEFORE INSERT ON t FOR EACH ROW
            IF CONNECTION_ID() IN (SELECT id FROM old) THEN SIGNAL SQLSTATE 'HY000' SET MYSQL_ERRNO = 1290, MESSAGE_TEXT =
                'The MariaDB server is running with the --read-only option so it cannot execute this statement'; END IF//
    )");
    run("database PLANT " + database.data_source() + " NTC=1;PRE=2");
    expect({{"begin s PLANT", "OK"}, {"insert T@s ('m', 3)", "OK"}, {"insert T ('n', 4)", "OK"}});
    database.client("INSERT INTO old SELECT id FROM information_schema.processlist;");
    expect_failure("insert T ('o', 5)", "--read-only");
    expect({{"insert T ('o', 5)", "OK"}});
    expect_failure("insert T@s ('p', 6)", "--read-only");
    expect_failure("commit s");
    expect({{"begin s PLANT", "OK"}, {"insert T@s ('p', 6)", "OK"}, {"commit s", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|4\no|5\np|6\n"s);
}

// The driver does not read the result, so it would take the unread rows for the answers to later requests.
TEST_F(TrueAnswersOfMariadb, ASessionThatIsOutOfStepIsLost) {
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"prepare in TXT SELECT * FROM t WHERE v > #PAR#", "OK"},
            {"commit t", "OK"}});
    database.client("ALTER TABLE t ADD x INTEGER;");
    expect({{"insert T@t ('m', 3)", "OK"}});
    expect_failure("bind in (0)", "2057");
    expect_failure("commit t");
    expect({{"insert T ('n', 4)", "OK"}});
    EXPECT_EQ(rows(), at_first + "n|4\n"s);
}

// --- procedures, and names of MariaDB

// A script can also copy the result of a select, with a procedure request for its rows. If the select has found nothing, the
// result is a record without columns, like that of a call without parameters.
TEST_P(OfAll, ATextIsExecutedOnceWhenItHasNoParameters) {
    const bool has_procedures = !is(Engine::sqlite);
    if (has_procedures) {
        database.client(is(Engine::mariadb) ? "CREATE PROCEDURE p() INSERT INTO t VALUES ('p', 3);"
                                            : "CREATE PROCEDURE p() LANGUAGE SQL AS 'INSERT INTO t VALUES (''p'', 3)';");
    }
    m::db::CSQL_SELECTMSG select;
    select.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
    select.colKinds = {global::TUNIVALKIND::TXT};
    select.MaxRows = 9;
    select.Statement = "SELECT name FROM t WHERE v > 9";
    const stand_in::Answer found = ask(kernel, select);
    ASSERT_EQ(found.blocks.size(), 1U);

    const auto call = [&](const global::TUNIVAL& parameters, const std::string& text) {
        m::db::CSQL_EXECPROC request;
        request.Handle = words.number("c");
        request.procParams = parameters;
        request.Statement = text;
        return stand_in::outcome_of(*ask(kernel, request).message);
    };
    const std::string text = has_procedures ? "CALL p()" : "INSERT INTO t VALUES ('p', 3)";
    for (const global::TUNIVAL& nothing : {found.blocks[0], global::TUNIVAL()}) {
        EXPECT_EQ(call(nothing, text), "OK") << enumeration::image(nothing.kind());
        EXPECT_EQ(rows(), at_first + "p|3\n"s);
        database.client("DELETE FROM t WHERE v > 2;");
    }
    const std::string quote = is(Engine::mariadb) ? "\\'" : "''";
    EXPECT_EQ(call(found.blocks[0], "INSERT INTO t VALUES ('" + quote + "why?', 4) /* ? */"), "OK");
    EXPECT_EQ(rows(), at_first + "'why?|4\n"s);
    database.client("DELETE FROM t WHERE v > 2;");

    EXPECT_EQ(call(found.blocks[0], "INSERT INTO t VALUES (in ?, 5)"), "OK");
    EXPECT_NE(call({}, "INSERT INTO t VALUES (in ?, 5)"), "OK");
    EXPECT_EQ(rows(), at_first);
}

TEST_F(TrueAnswersOfMariadb, AProcedureIsDoneWholeOrNotAtAll) {
    database.client(R"(DELIMITER //
        CREATE PROCEDURE p(failing INTEGER) BEGIN
            INSERT INTO t SELECT MAX(v) + 1, MAX(v) + 1 FROM t;
            IF failing = 1 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'no luck'; END IF;
            SELECT v FROM t ORDER BY v;
            IF failing = 2 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'no luck'; END IF;
            SELECT 'second', IF(failing = 4, v + 9223372036854775807, v) FROM t;
            IF failing = 3 THEN SIGNAL SQLSTATE '45000' SET MESSAGE_TEXT = 'no luck'; END IF;
        END//
    )");
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect d PLANT", "OK"}, {"prepare d INT CALL p(#PAR#)", "OK"}});
    for (const std::string failing : {"(1)", "(4)", "(2)", "(3)"}) {
        for (const std::string& request :
             {"execute c CALL p" + failing, "select PLANT INT CALL p" + failing, "bind d " + failing,
              "prepare c INT CALL p" + failing, "call c " + failing + " CALL p(?)", "call c " + failing + ", (0) CALL p(?)",
              "call c (0), " + failing + " CALL p(?)", "execute c {call p" + failing + "}",
              "execute c /* in */ BEGIN NOT ATOMIC CALL p" + failing + "; END"})
            expect_failure(request, failing == "(4)" ? "out of range" : "no luck");
    }
    EXPECT_EQ(rows(), at_first);
    expect({{"select PLANT INT CALL p(0)", "OK\n1\n2\n3"},
            {"bind d (0)", "OK"},
            {"fetch d 3", "OK\n1\n2\n3"},
            {"prepare c INT CALL p(0)", "OK"}, // on the same connection, while the other statement still has unread rows
            {"fetch d 3", "OK\n4"},
            {"fetch d 3", "OK"},
            {"fetch c 9", "OK\n1\n2\n3\n4\n5"}});
    EXPECT_EQ(rows(), at_first + "3|3\n4|4\n5|5\n"s);
}

TEST_F(TrueAnswersOfMariadb, OutputsComeToTheirMarkers) {
    database.client(R"(DELIMITER //
        CREATE PROCEDURE Úp(a INTEGER, OUT seen DATETIME(3), INOUT word VARCHAR(40), OUT nothing INTEGER) BEGIN
            INSERT INTO t VALUES (a, a);
            SELECT name, v FROM t;
            SET seen = '2024-01-02 03:04:05.678', word = CONCAT(word, ' Ústí');
        END//
    )");
    const std::string others = ", 2001-01-01 00:00:00.000, 'hello', 9) ", outputs = "|2024-01-02 03:04:05.678|hello Ústí|NULL";
    expect({{"call c (3" + others + "CALL Úp(in ?, out ?, inout ?, out ?)", "OK\n3" + outputs},
            {"call c (4" + others + "{call Úp (?, out ?, inout ?, out ?)}", "OK\n4" + outputs},
            {"call c (8" + others + "SET STATEMENT max_statement_time = 9 FOR CALL Úp(in ?, out ?, inout ?, out ?)",
             "OK\n8" + outputs},
            {"call c ('n', 5) INSERT INTO t VALUES (?, ?)", "OK\nn|5"}});
    expect_failure("call c (6" + others + "CALL Úp(?, ?, ?, ?)", "does not say which");
    expect_failure("call c (7, 1, 'x', 1) CALL Úp(in ?, out ?, inout ?, out ?)", "no number");
    EXPECT_EQ(rows(), at_first + "3|3\n4|4\nn|5\n8|8\n"s);
}

TEST_F(TrueAnswersOfMariadb, ATableIsFoundBehindItsDatabase) {
    std::string name = database.client("SELECT DATABASE();");
    name.pop_back();
    run("table NAMED PLANT ROW " + name + ".t");
    expect({{"insert NAMED ('n', 3)", "OK"}});
    define(kernel, stand_in::Database{.id = static_cast<std::uint32_t>(words.number("PLANT")),
                                      .name = "PLANT",
                                      .data_source = database.data_source(),
                                      .user = name});
    run("table USERS PLANT ROW t");
    expect({{"read USERS where v = 3", "OK\nn|3"}});
}

TEST_F(TrueAnswersOfPostgresql, AChangeThatHitsNoRowReturnsNone) {
    expect({{"select PLANT INT DELETE FROM t WHERE v = 9 RETURNING v", "OK"},
            {"select PLANT INT WITH d AS (DELETE FROM t WHERE v = 1) UPDATE t SET v = 8 WHERE v = 9 RETURNING v", "OK"},
            {"prepare c TXT UPDATE t SET v = 3 WHERE v = #PAR# RETURNING name", "OK"},
            {"bind c (9)", "OK"},
            {"fetch c 5", "OK"},
            {"bind c (2)", "OK"},
            {"fetch c 5", "OK\nz"}});
    EXPECT_EQ(rows(), "z|3\n");
}

// The statement that counts the rows finds the connection lost. It is repaired before the rows are read.
TEST_F(TrueAnswersOfPostgresql, ACountedReadOutlivesItsSession) {
    expect({{"open h T", "OK"}});
    database.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity"
                    " WHERE datname = current_database() AND pid <> pg_backend_pid();");
    expect({{"read_counted h", "OK\na|1\nz|2"}});
}
