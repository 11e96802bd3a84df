// A value must be the same however it is accessed: read by a select, a table request or a page, written back, and used as a
// key. The tests check the tables with the database's own client.
//
//     tests/odbc/with_databases build/asan/tests/program/tests-program --gtest_filter='*SameValues*'
#include <map>
#include <string>
#include <vector>

#include "tests/program/database_run.h"

using namespace std::string_literals;

namespace {

struct TriedColumn {
    std::string type, kind;
    std::string value, other; // SQL literals for two rows; the program must not mistake the second for the first
    std::string shown;        // the first value as every kind of request reads it; empty: none returns a value
};

const std::vector<TriedColumn>& columns_of(Engine engine) {
    static const std::map<Engine, std::vector<TriedColumn>> columns = {
        {Engine::sqlite,
         {{"INTEGER", "TEXT", "1234567890123", "1234567890", "1234567890123"},
          {"VARCHAR(4)", "TEXT", "'pump house'", "'pump'", "pump house"},
          {"TEXT", "INT", "7", "'007'", "7"},
          {"BLOB", "TEXT", "'pump'", "'pump house'", "pump"},
          {"BOOLEAN", "BOOL", "1", "0", "true"},
          {"NUMERIC(10,2)", "REAL", "20.7", "20.70001", "20.7"},
          {"DECIMAL(10,2)", "REAL", "20.7", "20.70001", "20.7"},
          {"DECIMAL(10,2)", "TEXT", "20.7", "20.70001", "20.7"},
          {"TIMESTAMP", "TIMA", "'2024-01-02 03:04:05'", "'2024-01-02 03:04:05.001'", "2024-01-02 03:04:05.000"},
          {"TIMESTAMP", "TIMA", "'2024-02-29 00:00:00'", "'2024-02-28'", "2024-02-29 00:00:00.000"},
          {"TIMESTAMP", "TIMA", "'2024-02-29 00:00:00.500'", "'2024-02-29'", "2024-02-29 00:00:00.500"},
          {"DATE", "TIMA", "'2024-02-29'", "'2024-02-28'", "2024-02-29 00:00:00.000"},
          {"DATE", "TEXT", "'2024-02-29'", "'2024-02-28'", "2024-02-29"},
          {"TIME", "TIMR", "'06:00:00'", "'00:01:40'", "21600"}}},
        {Engine::postgresql,
         {{"INTEGER", "TEXT", "1234567890", "1234", "1234567890"},
          {"SMALLINT", "TEXT", "12345", "12", "12345"},
          {"DATE", "TEXT", "'2024-02-29'", "'2024-02-28'", "2024-02-29"},
          {"TIMESTAMP", "TEXT", "'2024-01-02 03:04:05.678'", "'2024-01-02 03:04:05'", "2024-01-02 03:04:05.678"},
          {"UUID", "TEXT", "'12345678-1234-1234-1234-123456789010'", "'12345678-1234-1234-1234-123456789011'",
           "12345678-1234-1234-1234-123456789010"},
          {"VARCHAR", "TEXT", "repeat('a', 300)", "repeat('a', 255)", std::string(300, 'a')},
          {"VARCHAR(9)", "INT", "'7'", "'007'", "7"},
          {"BOOLEAN", "BOOL", "true", "false", "true"},
          {"BOOLEAN", "TEXT", "true", "false", "1"},
          {"BOOLEAN", "INT", "true", "false", "1"},
          {"MONEY", "REAL", "12.34", "1234", "12.34"},
          {"NUMERIC(10,2)", "REAL", "20.7", "20.71", "20.7"},
          {"TIMESTAMP", "TIMA", "'2024-02-29'", "'2024-02-28'", "2024-02-29 00:00:00.000"},
          {"DATE", "TIMA", "'2024-02-29'", "'2024-02-28'", "2024-02-29 00:00:00.000"},
          {"DATE", "TIMA", "'infinity'", "'2024-02-28'", ""},
          {"TIMESTAMP", "TIMA", "'infinity'", "'2024-02-28'", ""},
          {"TIME", "TIMR", "'06:00:00'", "'00:01:40'", "21600"},
          {"INTERVAL", "TIMR", "'30:00:00.5'", "'00:01:40'", "108000.5"}}},
        {Engine::mariadb,
         {{"INTEGER", "TEXT", "1234567890", "1234", "1234567890"},
          {"SMALLINT", "TEXT", "12345", "12", "12345"},
          {"DATE", "TEXT", "'2024-02-29'", "'2024-02-28'", "2024-02-29"},
          {"DATETIME", "TEXT", "'2024-01-02 03:04:05'", "'2024-01-02 03:04:06'", "2024-01-02 03:04:05"},
          {"VARCHAR(9)", "INT", "'7'", "'007'", "7"},
          {"VARCHAR(9)", "REAL", "'2.5'", "'2.50'", "2.5"},
          {"BIT(1)", "TEXT", "1", "0", "\1"},
          {"BIT(1)", "TEXT", "0", "1", std::string(1, '\0')},
          {"BIT(8)", "TEXT", "6", "0", "\6"},
          {"BIT(12)", "TEXT", "1537", "6", "\6\1"},
          {"ENUM('0','1')", "INT", "'1'", "'0'", "1"},
          {"ENUM('0','1')", "BOOL", "'1'", "'0'", "true"},
          {"DECIMAL(10,2)", "REAL", "20.7", "20.71", "20.7"},
          {"FLOAT", "REAL", "20.7", "20.71", "20.700000762939453"},
          {"FLOAT", "TEXT", "20.7", "20.71", "20.7"},
          {"FLOAT(7,2)", "REAL", "20.7", "20.71", "20.700000762939453"},
          {"FLOAT(7,2)", "TEXT", "20.7", "20.71", "20.70"},
          {"DATE", "TIMA", "'2024-02-29'", "'2024-02-28'", "2024-02-29 00:00:00.000"},
          {"DATETIME(3)", "TIMA", "'2024-01-02 03:04:05.678'", "'2024-01-02 03:04:05'", "2024-01-02 03:04:05.678"},
          {"TIME", "TIMR", "'00:01:00'", "'00:01:40'", "60"},
          {"TIME", "TIMR", "'06:00:00'", "'00:01:40'", "21600"},
          {"TIME(6)", "TIMR", "'-30:00:00.123456'", "'30:00:00'", "-108000.123456"}}},
    };
    return columns.at(engine);
}

class SameValues : public DatabaseRun, public testing::WithParamInterface<Engine> {
protected:
    SameValues() : DatabaseRun(GetParam()) {}

    // Creates a table with two rows, which have the ids 1 and 2, and defines it twice: as T... with the id as the key, and as
    // V... with the value as the key.
    void create(const TriedColumn& column) {
        name = "t" + std::to_string(++number);
        database.client("CREATE TABLE " + name + " (id INTEGER, v " + column.type + "); INSERT INTO " + name + " VALUES (1, " +
                        column.value + "), (2, " + column.other + ");");
        run("structure S" + name + " id:INT v:" + column.kind);
        run("table T" + name + " PLANT S" + name + " " + table(name) + " 1");
        run("table V" + name + " PLANT S" + name + " " + table(name) + " 2");
    }
    std::string stored(const std::string& what) const {
        return database.client("SELECT " + what + " FROM " + name + " ORDER BY id;");
    }

    // The value in the first row of the answer. Empty after a failure.
    std::string value_by(const std::string& request) {
        const stand_in::Reply reply = run(request);
        return reply.outcome == "OK" && !reply.rows.empty() ? reply.rows[0].back() : "";
    }

    int number = 0;
    std::string name;
};
INSTANTIATE_TEST_SUITE_P(Databases, SameValues, testing::ValuesIn(engines), engine_name);

template <Engine engine>
struct SameValuesOf : DatabaseRun {
    SameValuesOf() : DatabaseRun(engine) {}
};
using SameValuesOfSQLite = SameValuesOf<Engine::sqlite>;
using SameValuesOfPostgreSQL = SameValuesOf<Engine::postgresql>;
using SameValuesOfMariaDB = SameValuesOf<Engine::mariadb>;

std::string select_kind(const std::string& kind) {
    static const std::map<std::string, std::string> kinds = {{"BOOL", "BO"},  {"INT", "INT"},  {"REAL", "RE"},
                                                             {"TIMA", "TMA"}, {"TIMR", "TMR"}, {"TEXT", "TXT"}};
    return kinds.at(kind);
}

} // namespace

TEST_P(SameValues, OnEveryRoad) {
    for (const TriedColumn& column : columns_of(GetParam())) {
        SCOPED_TRACE(column.type + " " + column.value + " as " + column.kind);
        create(column);
        EXPECT_EQ(value_by("select PLANT " + select_kind(column.kind) + " SELECT v FROM " + name + " WHERE id = 1"),
                  column.shown);
        EXPECT_EQ(value_by("read T" + name + " (1)"), column.shown);
        run("pages p" + name + " T" + name + " 5 edit order id");
        EXPECT_EQ(value_by("page_read p" + name + " 1"), column.shown);
        if (column.shown.empty()) continue;

        const std::string quote = column.kind == "TEXT" ? "'" : "", value = quote + column.shown + quote;
        const std::string before = stored("id, v");
        EXPECT_EQ(run("update T" + name + " (1, " + value + ")").text(), "OK");
        EXPECT_EQ(stored("id, v"), before);
        EXPECT_EQ(run("page_update p" + name + " 1 1 (1, " + value + ")").text(), "OK");
        EXPECT_EQ(stored("id, v"), before);

        EXPECT_EQ(run("read V" + name + " (0, " + value + ")").text(), "OK\n1|" + column.shown);
        run("pages v" + name + " V" + name + " 5 edit order id");
        EXPECT_EQ(run("page_update v" + name + " 1 1 (3, " + value + ")").text(), "OK");
        EXPECT_EQ(stored("id"), "2\n3\n");
        EXPECT_EQ(run("update V" + name + " (4, " + value + ")").text(), "OK");
        EXPECT_EQ(stored("id"), "2\n4\n");
        EXPECT_EQ(run("delete V" + name + " (0, " + value + ")").text(), "OK");
        EXPECT_EQ(stored("id"), "2\n");
    }
}

// SQLite compares times as texts, but the same time may be stored with or without a fraction of a second. Earlier versions of
// the program always wrote a fraction, other programs mostly do not.
TEST_F(SameValuesOfSQLite, ATimeIsFoundHoweverItIsSpelled) {
    database.client("CREATE TABLE t (at TIMESTAMP PRIMARY KEY, v INTEGER); INSERT INTO t VALUES ('2024-01-02 03:04:05', 0),"
                    "('2024-01-03 03:04:05.000', 0), ('2024-02-27', 0), ('2024-02-28 00:00:00.000', 0);"
                    "CREATE TABLE t2 (at TIMESTAMP PRIMARY KEY, v INTEGER); INSERT INTO t2 VALUES ('2024-01-02T03:04:05', 0),"
                    "('2024-01-03T03:04:05.678', 0), ('2024-02-28T00:00:00', 0), ('2024-02-29T00:00:00', 0);");
    run("structure ROW at:TIMA v:INT");
    run("table T PLANT ROW t 1");
    expect({{"read T (2024-01-02 03:04:05.000)", "OK\n2024-01-02 03:04:05.000|0"},
            {"update T (2024-02-27 00:00:00.000, 1)", "OK"},
            {"upsert T (2024-01-02 03:04:05.000, 2), (2024-01-03 03:04:05.000, 2), (2024-02-28 00:00:00.000, 2)", "OK"},
            {"upsert T (2024-03-01 03:04:05.678, 3)", "OK"},
            {"connect c PLANT", "OK"},
            {"prepare c INT SELECT count(*) FROM t WHERE at <= #PAR# OR at >= #PAR#", "OK"},
            {"bind c (2024-01-02 03:04:05.000, 2024-03-01 03:04:05.678)", "OK"},
            {"fetch c 1", "OK\n2"}});
    EXPECT_EQ(database.client("SELECT * FROM t ORDER BY at;"), "2024-01-02 03:04:05|2\n2024-01-03 03:04:05|2\n2024-02-27|1\n"
                                                               "2024-02-28 00:00:00|2\n2024-03-01 03:04:05.678|3\n");
    expect({{"delete T (2024-02-27 00:00:00.000)", "OK"}, {"delete T (2024-01-03 03:04:05.000)", "OK"}});
    EXPECT_EQ(database.client("SELECT count(*) FROM t;"), "3\n");

    run("table T2 PLANT ROW t2 1");
    expect({{"read T2 (2024-01-02 03:04:05.000)", "OK\n2024-01-02 03:04:05.000|0"},
            {"upsert T2 (2024-01-02 03:04:05.000, 1), (2024-01-03 03:04:05.678, 1), (2024-02-28 00:00:00.000, 1)", "OK"},
            {"delete T2 (2024-02-29 00:00:00.000)", "OK"}});
    EXPECT_EQ(database.client("SELECT substr(at, 1, 10), v FROM t2 ORDER BY at;"),
              "2024-01-02|1\n2024-01-03|1\n2024-02-28|1\n");
}

// The driver reads a BLOB as such a text. If the text were written back, it would replace the BLOB.
TEST_F(SameValuesOfSQLite, ABlobIsNotReplacedByItsText) {
    database.client("CREATE TABLE t (id INTEGER PRIMARY KEY, picture BLOB, name TEXT);"
                    "INSERT INTO t VALUES (1, X'89504E47', 'one'), (2, zeroblob(9000), 'two');");
    const std::string content = "SELECT id, hex(picture), typeof(picture), name FROM t;", before = database.client(content);
    run("structure ROW id:INT picture:TEXT name:TEXT");
    run("table T PLANT ROW t 1");
    run("browse b T 5 edit order id");
    expect({{"read T (1)", "OK\n1|X'89504E47'|one"}});
    const std::string text = "'X''89504E47'''", cut_text = "'X''" + std::string(3998, '0') + "'";
    for (const std::string& request :
         {"update T (1, " + text + ", 'new')", "update T (2, " + cut_text + ", 'new')", "upsert T (1, " + text + ", 'new')",
          "insert T (3, " + text + ", 'new')", "set_row b 1 (1, " + text + ", 'new')", "set_cell b 1 2 (" + text + ")"})
        EXPECT_NE(run(request).outcome.find("\"picture\""), std::string::npos) << request.substr(0, 60);
    EXPECT_EQ(database.client(content), before);
    expect({{"set_cell b 1 3 (" + text + ")", "OK"}, {"update T (2, 'a text', 'two')", "OK"}});
    EXPECT_EQ(database.client("SELECT typeof(picture), name FROM t;"), "blob|X'89504E47'\ntext|two\n");
}

// The driver reads a BLOB as hexadecimal digits, or as the number of a large object, and takes every value for such digits.
TEST_F(SameValuesOfPostgreSQL, AValueIsNotStoredAsOtherBytes) {
    database.client("CREATE DOMAIN lo AS oid; CREATE TABLE t (id INTEGER PRIMARY KEY, b BYTEA, picture LO);"
                    "INSERT INTO t VALUES (1, '\\x00ff41', 163840);");
    run("structure ROW id:INT b:TEXT");
    run("structure PICTURE id:INT picture:TEXT");
    run("table T PLANT ROW public.t 1");
    run("table P PLANT PICTURE public.t 1");
    run("structure NUMBER id:INT b:REAL");
    run("structure TIME id:INT b:TIMA");
    run("table N PLANT NUMBER public.t 1");
    run("table M PLANT TIME public.t 1");
    run("browse b T 5 edit order id");
    expect({{"read T (1)", "OK\n1|00ff41"}, {"update T (1, '00ff41')", "OK"}, {"read P (1)", "OK\n1|163840"}});
    for (const std::string request :
         {"update T (1, 'hello')", "upsert T (1, '706')", "insert T (2, '\\x7069')", "set_row b 1 (1, 'hello!')",
          "set_cell b 1 2 ('one')", "update P (1, '163840')", "update N (1, 1234)", "insert M (2, 2024-06-07 08:09:10.250)"})
        EXPECT_NE(run(request).outcome.find("BLOB column"), std::string::npos) << request;
    expect({{"insert T (2, '70Ef'), (3, NULL), (4, '')", "OK"}, {"insert P (5, NULL)", "OK"}, {"update P (2, NULL)", "OK"}});
    EXPECT_EQ(database.client("SELECT * FROM t ORDER BY id;"),
              "1|\\x00ff41|163840\n2|\\x70ef|NULL\n3|NULL|NULL\n4|\\x|NULL\n5|NULL|NULL\n");
    expect({{"update P (5, '')", "OK"}}); // a script that reads a row gets this text for NULL, and writes it back
    EXPECT_EQ(database.client("SELECT lo_get(picture) FROM t WHERE id = 5;"), "\\x\n");
}

// In SQLite, a column for numbers may contain numbers, texts or both.
TEST_F(SameValuesOfSQLite, APageFindsANumberThatIsStoredAsAText) {
    for (const std::string type : {"TEXT", ""}) {
        SCOPED_TRACE(type);
        database.client("CREATE TABLE t (k " + type + ", v INTEGER); INSERT INTO t VALUES ('7', 1), (8, 2), (9.0, 3);");
        run("structure ROW k:REAL v:INT");
        run("table T PLANT ROW t 1");
        run("browse b T 5 edit order v");
        const std::string before = database.client("SELECT k, typeof(k) FROM t ORDER BY v;");
        for (const std::string row : {"1", "2", "3"}) {
            for (const std::string& value : {"(5)"s, "(" + row + ")"})
                EXPECT_TRUE(run("set_cell b " + row + " 2 " + value).outcome.starts_with("OK")) << row;
        }
        EXPECT_EQ(database.client("SELECT k, typeof(k) FROM t ORDER BY v;"), before);
        run("close b");
        database.client("DROP TABLE t;");
    }
}

// The driver itself only accepts midnight for a date, and only whole seconds for a time of day.
TEST_F(SameValuesOfMariaDB, ATimeIsWrittenIntoAColumnForAPartOfIt) {
    const std::string now = "2024-06-07 10:11:12.500", later = "2024-06-08 10:11:13.250";
    run("structure ROW v:INT part:TIMA");
    const struct {
        std::string name, type, now, later;
    } tables[] = {{"dates", "DATE", "2024-06-07", "2024-06-08"}, {"times", "TIME(3)", "10:11:12.500", "10:11:13.250"}};
    for (const auto& [name, type, stored_now, stored_later] : tables) {
        SCOPED_TRACE(type);
        database.client("CREATE TABLE " + name + " (v INTEGER, part " + type + " PRIMARY KEY);");
        run("table T PLANT ROW " + name + " 2");
        const auto rows = [&] { return database.client("SELECT * FROM " + name + " ORDER BY v;"); };
        expect({{"insert T (1, " + now + ")", "OK"}, {"upsert T (2, " + now + ")", "OK"}, {"update T (3, " + now + ")", "OK"}});
        EXPECT_EQ(rows(), "3|" + stored_now + "\n");
        const stand_in::Reply read = run("read T (0, " + now + ")");
        ASSERT_EQ(read.rows.size(), 1U) << read.outcome;
        expect({{"update T (4, " + read.rows[0][1] + ")", "OK"}});
        EXPECT_EQ(rows(), "4|" + stored_now + "\n");

        run("pages p T 5 edit");
        expect({{"page_update p 1 1 (5, " + later + ")", "OK"}, {"page_insert p (6, " + now + ")", "OK"}});
        EXPECT_EQ(rows(), "5|" + stored_later + "\n6|" + stored_now + "\n");
        expect({{"delete T (0, " + now + ")", "OK"}, {"page_delete p 1 1", "OK"}});
        EXPECT_EQ(rows(), "");
    }
}

TEST_F(SameValuesOfMariaDB, AnInfiniteRealIsRefused) {
    database.client("CREATE TABLE t (id INTEGER, v DECIMAL(9,2)); INSERT INTO t VALUES (1, 2.5);");
    run("structure ROW id:INT v:REAL");
    run("table T PLANT ROW t 1");
    for (const std::string real : {"inf", "-inf", "nan"})
        EXPECT_NE(run("update T (1, " + real + ")").text().find("no such number"), std::string::npos) << real;
    EXPECT_EQ(database.client("SELECT v FROM t;"), "2.50\n");
}

// The server writes only six digits of a FLOAT as a text. The other row is equal to this text.
TEST_F(SameValuesOfMariaDB, AFloatThatIsShownShorterIsNotMistakenForAnother) {
    database.client("CREATE TABLE t (v FLOAT, n INTEGER); INSERT INTO t VALUES (20.123456, 1), (20.1235, 2);");
    run("structure SHOWN v:TEXT");
    run("table T PLANT SHOWN t 0");
    run("browse b T 5 edit");
    EXPECT_NE(run("remove_row b 1").outcome, "OK");
    EXPECT_EQ(database.client("SELECT n FROM t;"), "1\n2\n");
    database.client("DELETE FROM t WHERE n = 2;");
    expect({{"remove_row b 1", "OK"}});
    EXPECT_EQ(database.client("SELECT n FROM t;"), "");
}

// If the value were sent as a text, the server would read it according to its language setting: 12.34 as 1234 in German. It
// would not accept the value of this test in any language.
TEST_F(SameValuesOfPostgreSQL, MoneyIsWrittenAsANumber) {
    database.client("CREATE TABLE t (id INTEGER, v MONEY); INSERT INTO t VALUES (1, 2.5);");
    run("structure ROW id:INT v:REAL");
    run("table T PLANT ROW public.t 1");
    expect({{"update T (1, 0.00001)", "OK"}, {"insert T (2, 0.00001)", "OK"}});
    EXPECT_EQ(database.client("SELECT CAST(v AS numeric) FROM t;"), "0.00\n0.00\n");
}
