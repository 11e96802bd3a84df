#include "quillon/nrstruct_sql/special_statements.h"

#include <gtest/gtest.h>

#include <vector>

using namespace nrstruct_sql;

TEST(ClientCopy, IsFoundWhereverPostgresqlFindsIt) {
    for (const char* const text : {
             "copy t (a, b) from Stdin with (format csv)",
             "COPY BINARY t TO STDIN",
             "COPY(SELECT ')' FROM t)TO/**/STDOUT",
             "-- it's\r/* a /* nested */ one's */ COPY \"a\"\";\" TO\n-- where\nSTDOUT",
             "SELECT $$'$$, $a1$ $$ $a1$, $1; COPY t TO STDOUT",
             "SELECT 1 AS a$$; COPY t TO STDOUT; SELECT 1 AS b$$",
             "SELECT '\\', E'\\'', e'a'\n'\\'', date'\\'; COPY t TO STDOUT",
             "SELECT '\\''; COPY t TO STDOUT", // when standard_conforming_strings is off
             "{oj COPY t TO STDOUT}",
         })
        EXPECT_TRUE(copies_through_client(text)) << text;
}

TEST(ClientCopy, IsNotFoundInFilesTextsAndNames) {
    for (const char* const text : {
             "COPY t TO 'stdout'",
             "COPY stdin FROM '/stdin' -- not FROM STDIN",
             "COPY (SELECT * FROM stdin) TO PROGRAM 'cat'",
             "COPY t TO '/f'; SELECT copy FROM stdin",
             "SELECT '; COPY t TO STDOUT', E'\\'; COPY t TO STDOUT' AS \"; COPY t TO STDOUT\"",
             "SELECT $x$ $$; COPY t TO STDOUT $x$ /* /**/ ; COPY t TO STDOUT */",
             "",
             "COPY t TO E'\\",
             "/*",
             "$a",
             "{",
         })
        EXPECT_FALSE(copies_through_client(text)) << text;
}

TEST(Effects, AreFoundWhereverTheDatabaseFindsThem) {
    using enum Dialect;
    const struct {
        bool Effects::*effect;
        Dialect dialect;
        std::vector<const char*> texts, others;
    } cases[] = {
        {&Effects::ends_transaction,
         postgresql,
         {"COMMIT", "-- now\n end transaction", "DELETE FROM t; /**/Rollback TO s", ";abort"},
         {"", "SELECT CASE v WHEN 1 THEN 2 END FROM t", "INSERT INTO t VALUES ('; COMMIT')", "COMMITS"}},
        {&Effects::ends_transaction, mariadb, {"/*!50000 ROLLBACK */"}, {"SELECT 1 -- ROLLBACK"}},
        {&Effects::changes_settings,
         postgresql,
         {"SET DateStyle = SQL", "VALUES (set_config('datestyle', 'SQL', false))", "reset ALL", "SELECT 1; DISCARD ALL",
          "UPDATE pg_settings SET setting = 'LATIN1' WHERE name = 'client_encoding'", "SET SESSION names 'LATIN1'",
          "DO $$BEGIN SET NAMES 'LATIN1'; END$$"},
         {"SELECT reset FROM dates", "INSERT INTO t VALUES ('; RESET ALL')", "SET search_path = names_1",
          "SELECT names FROM t"}},
        {&Effects::changes_settings,
         mariadb,
         {"SET NAMES latin1", "SET @a = 1, `character_set_client` = latin1", "SET @@session.AutoCommit = 1",
          "BEGIN NOT ATOMIC SET CHARSET latin1; END", "BEGIN NOT ATOMIC EXECUTE IMMEDIATE 'SET NAMES latin1'; END"},
         {"SELECT names FROM t", "CREATE TABLE t (v TEXT CHARACTER SET latin1)", "SET autocommit = 1", "CALL lists_names()"}},
        {&Effects::locks_tables, mariadb, {"LOCK TABLES t WRITE", "FLUSH TABLES t FOR EXPORT"}, {"FLUSH TABLES", "LOCK x"}},
        {&Effects::runs_procedure,
         mariadb,
         {"{?= CALL p()}", "DO f()", "a: LOOP LEAVE a; END LOOP", "SET STATEMENT max_statement_time = 1 FOR CALL p()"},
         {"SET @a = 1", "SELECT 1", "UPDATE t SET v = 1"}},
    };
    for (const auto& each : cases) {
        for (const char* const text : each.texts) EXPECT_TRUE(effects_of(text, each.dialect).*each.effect) << text;
        for (const char* const text : each.others) EXPECT_FALSE(effects_of(text, each.dialect).*each.effect) << text;
    }
}

TEST(ReadableText, IsOneThatSqlitesDriverReadsLikeSqlite) {
    for (const char* const text : {"", "SELECT '--\n/*',\n\"it's\", `a` FROM [t] ", "SELECT {d '2024-01-02'}, 'it''s'"})
        EXPECT_EQ(readable_by_driver(text), std::nullopt) << text;
    const std::pair<const char*, const char*> others[] = {{"SELECT/* it's */1--b\n  ,\n 2 /* c", "SELECT 1 ,\n 2 "},
                                                          {"SELECT `a--b`,[c?]", "SELECT /*'*/`a--b`/*'*/,/*'*/[c?]/*'*/"},
                                                          {"SELECT `it's``{}`, `a`", "SELECT /*\"*/`it's``{}`/*\"*/, `a`"},
                                                          {"[\"it's\"]", "/*\"*/[\"it's\"]/*'*/"},
                                                          {"[it's \"]", "/*\"*/[it's \"]"}};
    for (const auto& [text, other] : others) EXPECT_EQ(readable_by_driver(text), other);
}

TEST(HiddenText, IsOneThatMariadbsDriverWouldMisread) {
    for (const char* const text :
         {"/* all */ (SELECT 1 /*! + 1 */)", "# '\ninsert INTO t VALUES ('; returning ', ?)", "SET @a = 1", "DROP PREPARE p",
          "LOAD DATA LOCAL INFILE ';' INTO TABLE t", "{?= call f(?)}", "DROP TABLE a; OPTIMIZE TABLE b;",
          "SELECT 1; /*! SELECT 2 */", "/*!40101 SET SQL_MODE='NO_AUTO_VALUE_ON_ZERO' */"})
        EXPECT_EQ(hidden_from_driver(text), std::nullopt) << text;
    for (const char* const text :
         {"OPTIMIZE TABLE t;", "/*!40101 SET NAMES latin1 */", "LOAD INDEX INTO CACHE t", "/*!50000 SELECT 1 */",
          "/*M! SHOW */ TABLES", "DELETE FROM t WHERE (v = 1)RETURNING v", "set statement max_statement_time = 1 FOR SELECT 1",
          "CREATE TRIGGER g AFTER INSERT ON t FOR EACH ROW BEGIN DO 1; DO 2; END", "a: REPEAT DO 1; UNTIL 1 END REPEAT",
          "VALUES ('\\'), ('; DO 1; ')"})
        EXPECT_NE(hidden_from_driver(text), std::nullopt) << text;
    EXPECT_EQ(hidden_from_driver("DO ?-'?',? -- ?"),
              "BEGIN NOT ATOMIC EXECUTE IMMEDIATE _utf8mb4 X'444F203F2D273F272C3F202D2D203F' USING ?, ?; END");
}
