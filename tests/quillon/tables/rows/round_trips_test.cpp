// To save round trips to a PostgreSQL server, statements that are executed only once are not prepared, and rows are inserted in
// arrays. This must not change any result. So each test runs in this way and in the slower way that is used with other drivers,
// and compares the results.
#include <gtest/gtest.h>

#include <functional>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/column_check.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"
#include "tests/odbc/script.h"
#include "tests/quillon/state/records.h"
#include "tests/quillon/tables/table.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/odbc_times.h"

// This namespace separates the names of value kinds from the same names of column kinds in the neighbouring files.
namespace round_trips_test {

namespace {

using namespace nrstruct_sql;
using global::TCOLUMNKIND;
using enum global::TUNIVALKIND;

class RoundTrips : public testing::Test {
protected:
    using Transcript = std::vector<std::string>;

    // Defines the table "t", with a key and one more column.
    void describe(TCOLUMNKIND kind, std::string_view key_columns = "1") {
        define_structure({{"id", TCOLUMNKIND::INT}, {"v", kind}});
        utility::Handle_Table_Msg(table_message(key_columns));
        columns_ = Test_Table_Columns(*utility::Find_Table(table_id), *plant_.database, connection_, script_.caller);
        if (!columns_) throw std::runtime_error("the table has no columns");
        Commit(connection_);
    }

    // Runs `work`, and returns its result, the error for the client and the lines in the logs.
    Transcript run(bool saves_round_trips, const std::function<std::string()>& work) {
        if (Is_Not_Open(connection_)) script_.open();
        if (!saves_round_trips) connection_.driver.prepare_checks_nothing = connection_.driver.sends_arrays_at_once = false;
        threadvalue::SQLERROR_ATTRIBUTE = 0;
        threadvalue_errormsg::SQLERROR_ATTRIBUTE.clear();
        connection_.broken = false;
        connection_.last_error.clear();
        lines_.take();
        reports_.take();
        Transcript all{work()};
        all.push_back(std::to_string(threadvalue::SQLERROR_ATTRIBUTE) + threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        all.push_back(Is_Not_Open(connection_) ? "closed" : connection_.broken ? "in doubt" : "sound");
        for (const auto& lines : {lines_.take(), reports_.take()}) all.insert(all.end(), lines.begin(), lines.end());
        connection_.driver = facts_;
        return all;
    }
    Transcript both_ways(const std::function<std::string()>& work) {
        const Transcript long_way = run(false, work);
        EXPECT_EQ(run(true, work), long_way);
        return long_way;
    }

    std::string insert(const Table& rows) {
        return InsertRecord({*columns_, record_of(rows)}, connection_, script_.caller) == Inserted::all ? "done" : "failed";
    }
    std::string read(const TWHERE& where) {
        const TREADROWS result = EventRead({.table = *columns_, .where = where, .rows = TREADING::count_rows, .row_limit = 99},
                                           connection_, script_.caller);
        return result.success ? testing::PrintToString(shown(result.rows)) : "failed";
    }
    std::string select(const std::string& text) {
        if (!script_.prepare(text, {TXT})) return "failed";
        const std::string rows = script_.statement->has_result ? testing::PrintToString(shown(script_.fetch(9).rows)) : "none";
        script_.statement.reset();
        return rows;
    }
    static Table numbered(std::int32_t count) {
        Table rows;
        for (std::int32_t id = 1; id <= count; ++id) rows.push_back({value(INT, id), value("row " + std::to_string(id))});
        return rows;
    }
    void end_session() const {
        database_.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity"
                         " WHERE datname = current_database() AND pid <> pg_backend_pid();");
    }

    // Creates a table in which the text of a row decides what happens when the row is inserted. The functions are declared as
    // stable, so the program inserts the rows in arrays.
    void make_moody_table() {
        database_.client(R"(
            CREATE SEQUENCE attempts;
            CREATE FUNCTION sending() RETURNS TIMESTAMPTZ STABLE LANGUAGE sql AS 'SELECT statement_timestamp()';
            CREATE FUNCTION mood(id INTEGER, v TEXT) RETURNS BOOLEAN STABLE LANGUAGE plpgsql AS $$ BEGIN
                IF v = 'remark' THEN RAISE NOTICE 'row %', id; END IF;
                IF v = 'refuse' THEN RAISE EXCEPTION 'row %', id; END IF;
                IF v = 'die' THEN PERFORM pg_terminate_backend(pg_backend_pid()), pg_sleep(60); END IF;
                IF v ~ '^[0-9]' AND nextval('attempts') = 1 THEN RAISE EXCEPTION 'once' USING ERRCODE = v; END IF;
                RETURN true;
            END $$;
            CREATE TABLE t (id SERIAL PRIMARY KEY, v VARCHAR(20) CHECK (mood(id, v)), sent TIMESTAMPTZ DEFAULT sending());)");
        describe(TCOLUMNKIND::TEXT);
    }
    std::string take_rows() const {
        return database_.client("SELECT count(*), sum(id), md5(string_agg(v, ',' ORDER BY id)) FROM t; DELETE FROM t;");
    }

    const WrittenLines lines_;
    const SentReports reports_;
    const TestDatabase database_{Engine::postgresql};
    Plant plant_{"", database_id};
    Script script_{database_};
    TDBCONNECTION& connection_ = script_.connection;
    const DriverFacts facts_ = connection_.driver;
    std::shared_ptr<const utility::TTABLECOLUMNS> columns_;
};

} // namespace

TEST_F(RoundTrips, AreSaved) {
    make_moody_table();
    ASSERT_EQ(insert(numbered(2500)), "done");
    EXPECT_EQ(database_.client("SELECT count(*), count(DISTINCT sent) < 50 FROM t WHERE v = 'row ' || id;"), "2500|t\n");

    const std::string none_prepared = "(SELECT count(*) FROM pg_prepared_statements) = 0";
    EXPECT_EQ(select("SELECT 'direct' WHERE " + none_prepared), R"({ "TXT 'direct'" })");
    EXPECT_EQ(read({.text = "id = 1 AND " + none_prepared, .keys = {}, .values = {}}), R"({ "INT 1, TXT 'row 1'" })");
}

TEST_F(RoundTrips, WrongTextsFailWithTheSameWords) {
    database_.client("CREATE TABLE t (id INTEGER PRIMARY KEY, v TEXT); INSERT INTO t VALUES (1, 'a'); CREATE SEQUENCE s;"
                     "CREATE VIEW total AS SELECT count(*) AS n FROM t;"
                     "CREATE FUNCTION wrong() RETURNS INTEGER LANGUAGE plpgsql AS"
                     " $$ BEGIN PERFORM nextval('s'); RETURN (SELECT 1 FROM nowhere); END $$;");
    describe(TCOLUMNKIND::TEXT);
    for (const bool auto_commit : {true, false}) {
        connection_.auto_commit = auto_commit;
        for (const std::string text :
             {"SELEC 1", "SELECT * FROM nowhere", "SELECT nothing FROM t", "SELECT 'x'::int", "SELECT 'open", "SELECT ?",
              "SELECT no.f()", "SELECT max(id) FROM t FOR UPDATE", "SELECT v::int FROM t", "SELECT 1 / (id - 1) FROM t",
              "SELECT wrong()", "INSERT INTO t VALUES (1, 'b')", "SELEC 1; SELECT 2", "SELECT 1; SELEC 2", "SELECT FROM FROM",
              "SELECT {fn now(}", "UPDATE total SET n = 1"}) {
            EXPECT_EQ(both_ways([&] { return select(text); })[0], "failed") << text;
        }
        for (const std::string text :
             {"", "-- nothing", "SELECT $$a$$", "UPDATE t SET v = v WHERE id = 2", "SELECT 1; SELECT 2"})
            EXPECT_NE(both_ways([&] { return select(text); })[0], "failed") << text;
        for (const std::string text : {"id =", "nothing = 1", "id = 'x'", "v::int = 1"})
            EXPECT_EQ(both_ways([&] { return read({.text = text, .keys = {}, .values = {}}); })[0], "failed") << text;
        const TWHERE number_for_text{.text = "v = ?", .keys = {}, .values = record_of({{value(INT, 1)}})};
        EXPECT_NE(both_ways([&] { return read(number_for_text); })[0], "failed");
        Rollback(connection_);
    }
    EXPECT_EQ(database_.client("SELECT last_value FROM s;"), "4\n"); // no statement has been executed twice

    connection_.auto_commit = true;
    database_.client("ALTER TABLE t RENAME TO gone;");
    const global::TUNIVAL row = record_of(numbered(1));
    const TWHERE keys = Where_Keys(*columns_, row, connection_);
    both_ways([&] { return read(keys); });
    both_ways([&] { return insert(numbered(99)); });
    both_ways([&] { return std::to_string(UpdateRecord({*columns_, row}, keys, connection_, script_.caller)); });
    both_ways([&] { return std::to_string(DeleteRecord(*columns_, keys, connection_, script_.caller)); });
}

TEST_F(RoundTrips, AnInsertNamesItsRow) {
    constexpr std::int32_t count = 1100;
    const struct {
        std::int32_t row;
        global::TUNIVAL text;
        std::string result;
    } cases[] = {{1, value("refuse"), "failed"},
                 {2, value("refuse"), "failed"},
                 {250, value("refuse"), "failed"},
                 {count, value("refuse"), "failed"},
                 {1, value("remark"), "done"},
                 {1030, value("remark"), "done"},
                 {7, value(INT, 3), "failed"},
                 {8, value(std::string("a\0b", 3)), "failed"},
                 {9, value(std::string(400'000, 'x')), "failed"}};
    make_moody_table();
    for (const auto& each : cases) {
        SCOPED_TRACE(each.row);
        Table rows = numbered(count);
        rows[static_cast<std::size_t>(each.row - 1)][1] = each.text;
        const Transcript seen = both_ways([&] {
            const std::string result = insert(rows);
            return result + " " + take_rows();
        });
        EXPECT_TRUE(seen[0].starts_with(each.result == "done" ? "done 1100|" : "failed 0|")) << seen[0];
        const std::string logged = testing::PrintToString(seen), number = std::to_string(each.row);
        EXPECT_TRUE(logged.find("row # " + number + ":") != logged.npos || logged.find("row " + number + ",") != logged.npos)
            << logged;
    }
}

TEST_F(RoundTrips, NoRowIsRepeatedWhereThatLeavesTraces) {
    database_.client(R"(
        CREATE SEQUENCE s;
        CREATE DOMAIN counter AS INTEGER DEFAULT nextval('s');
        CREATE FUNCTION counted() RETURNS BOOLEAN LANGUAGE sql AS $$ SELECT nextval('s') > 0 $$;
        CREATE FUNCTION count_row() RETURNS trigger LANGUAGE plpgsql AS $$ BEGIN PERFORM counted(); RETURN new; END $$;)");
    Table rows = numbered(60);
    rows[49][0] = value(INT, 7);
    for (const std::string change :
         {"ALTER TABLE t ADD n SERIAL",
          "DROP TABLE part; ALTER TABLE t ADD n INT GENERATED ALWAYS AS IDENTITY; CREATE TABLE part PARTITION OF t DEFAULT",
          "ALTER TABLE t ADD n counter",
          "ALTER TABLE t ADD n TIMESTAMPTZ DEFAULT statement_timestamp(); CREATE UNIQUE INDEX ON part (n)",
          "ALTER TABLE part ADD CHECK (counted())", "ALTER TABLE t ENABLE ROW LEVEL SECURITY",
          "CREATE RULE r AS ON INSERT TO t DO ALSO SELECT counted()",
          "CREATE TRIGGER c BEFORE INSERT ON part FOR EACH ROW EXECUTE FUNCTION count_row()",
          "ALTER TABLE t RENAME TO hidden; ALTER TABLE hidden ADD n SERIAL; CREATE VIEW t AS SELECT id, v FROM hidden"}) {
        SCOPED_TRACE(change);
        database_.client("DROP TABLE IF EXISTS t; CREATE TABLE t (id INTEGER PRIMARY KEY, v TEXT) PARTITION BY RANGE (id);"
                         "CREATE TABLE part PARTITION OF t DEFAULT;");
        describe(TCOLUMNKIND::TEXT);
        database_.client(change + ";");
        // Rows that were rolled back still take up space in the table. So the position of the next row shows how many rows were
        // tried.
        const Transcript seen = both_ways([&] {
            database_.client("TRUNCATE part;");
            const std::string result = insert(rows);
            return result + database_.client("INSERT INTO t (id) VALUES (0); SELECT ctid FROM part;");
        });
        EXPECT_TRUE(seen[0].starts_with("failed") && seen[0].ends_with("(0,51)\n")) << seen[0];
    }
}

TEST_F(RoundTrips, AnInsertDoesWithoutTheCatalogue) {
    database_.client("CREATE TABLE t (id INTEGER, v TEXT, n SERIAL); GRANT ALL ON t, t_n_seq TO PUBLIC;"
                     "REVOKE SELECT ON pg_trigger FROM PUBLIC;");
    describe(TCOLUMNKIND::TEXT);
    ASSERT_TRUE(ExecDirect("SET ROLE pg_monitor", connection_, script_.caller).success);
    EXPECT_EQ(both_ways([&] { return insert(numbered(50)); })[0], "done");
    EXPECT_EQ(database_.client("SELECT count(*), max(n) FROM t;"), "100|100\n");
}

// A second attempt would succeed here, but must not be made.
TEST_F(RoundTrips, AnInterruptedInsertIsNotRepeated) {
    make_moody_table();
    for (const char* const state : {"57014", "55P03", "40P01"}) { // cancelled or timed out, lock not available, deadlock
        Table rows = numbered(300);
        rows[201][1] = value(state);
        const Transcript seen = both_ways([&] {
            database_.client("ALTER SEQUENCE attempts RESTART;");
            const std::string result = insert(rows);
            return result + " " + take_rows();
        });
        EXPECT_TRUE(seen[0].starts_with("failed 0|")) << state << " " << seen[0];
    }
}

TEST_F(RoundTrips, AnInsertInATransactionLeavesEarlierWorkAlone) {
    make_moody_table();
    connection_.auto_commit = false;
    ASSERT_EQ(insert({{value(INT, 5), value("earlier")}}), "done");
    EXPECT_EQ(insert(numbered(99)), "failed");
    EXPECT_TRUE(Commit(connection_));
    EXPECT_EQ(database_.client("SELECT v FROM t WHERE id = 5;"), "earlier\n");
}

TEST_F(RoundTrips, ASessionThatDiesFailsTheRequest) {
    make_moody_table();
    EXPECT_EQ(both_ways([&] { return end_session(), insert(numbered(300)); })[2], "closed");

    // The driver's error message depends on the call that finds the session ended. With arrays, the message names only the
    // first row of the hundred that were sent together.
    Table rows = numbered(300);
    rows[249][1] = value("die");
    const Transcript long_way = run(false, [&] { return insert(rows); }), by_arrays = run(true, [&] { return insert(rows); });
    ASSERT_EQ(by_arrays.size(), long_way.size()) << testing::PrintToString(by_arrays);
    EXPECT_EQ(by_arrays[0] + " " + by_arrays[2], "failed closed");
    EXPECT_NE(by_arrays[1].find("terminating connection"), std::string::npos) << by_arrays[1];
    EXPECT_NE(by_arrays[4].find("[InsertRecord] SqlExecute, row # 202:"), std::string::npos) << by_arrays[4];

    const Transcript direct = run(true, [&] { return end_session(), select("INSERT INTO t VALUES (1, 'a')"); });
    EXPECT_EQ(direct[0] + " " + direct[2], "failed closed");
    EXPECT_EQ(database_.client("SELECT count(*) FROM t;"), "0\n");
}

// The driver writes the values of arrays into the text of the statement. In a direct execution, it sends the values without
// asking the server for their types. In both cases, the values must mean the same as in a prepared statement.
TEST_F(RoundTrips, ValuesMeanTheSame) {
    nrcalendar::Set_Local_Offsets(3600, 3600);
    const double moment = nrcalendar::odbc::From_Timestamp({2024, 1, 2, 3, 4, 5, 678'000'000});
    const std::pair<TCOLUMNKIND, Row> kinds[] = {
        {TCOLUMNKIND::BOOL, {value(BO, 0), value(BO, 1), value(BO, 3), null(BO)}},
        {TCOLUMNKIND::INT, {value(INT, 1), value(INT, -2147483648.0), value(INT, 70000)}},
        {TCOLUMNKIND::REAL, {value(RE, 20.7), value(RE, -3), value(RE, 0.1234567890123), value(RE, 1e20), value(RE, -1e-7)}},
        {TCOLUMNKIND::TIMA, {value(TMA, moment), null(TMA)}},
        {TCOLUMNKIND::TEXT,
         {value(""), value("1"), value("-2.5"), value("1),(2"), value("it's \\ ?; {fn x} --\r\n\u00DAst\u00ED \U0001F600"),
          value("ab    "), value("2024-01-02 03:04:05.678"), value("{1}"), value(std::string(5000, '\'')), null(TXT)}}};
    database_.client("CREATE TYPE letters AS ENUM ('1', 'ab'); CREATE DOMAIN positive AS INTEGER CHECK (value > 0);");
    for (const std::string type :
         {"BOOLEAN",    "SMALLINT", "INTEGER",   "BIGINT",      "NUMERIC(10,3)", "REAL", "DOUBLE PRECISION", "MONEY", "TEXT",
          "VARCHAR(4)", "CHAR(4)",  "TIMESTAMP", "TIMESTAMPTZ", "DATE",          "TIME", "INTERVAL",         "BYTEA", "JSONB",
          "INTEGER[]",  "letters",  "positive",  "OID",         "BIT(1)",        "UUID"}) {
        database_.client("DROP TABLE IF EXISTS t; CREATE TABLE t (id INTEGER, v " + type + ");");
        for (const auto& [kind, values] : kinds) {
            describe(kind, "2");
            for (const global::TUNIVAL& each : values) {
                SCOPED_TRACE(type + " " + expected({{each}})[0].substr(0, 60));
                const global::TUNIVAL row = record_of({{value(INT, 7), each}});
                const TWHERE keys = Where_Keys(*columns_, row, connection_);
                Table rows(20, {value(INT, 1), null(each.kind())});
                rows.back() = {value(INT, 2), each};
                both_ways([&] {
                    std::string seen = insert(rows);
                    if (keys.keys.key_mode) seen += read(keys);
                    seen += std::to_string(UpdateRecord({*columns_, row}, keys, connection_, script_.caller));
                    seen += select("SELECT id || ' ' || md5(v::text) FROM t WHERE id > 1");
                    seen += std::to_string(DeleteRecord(*columns_, keys, connection_, script_.caller));
                    return seen + select("WITH gone AS (DELETE FROM t RETURNING id) SELECT sum(id) FROM gone");
                });
            }
        }
    }
}

} // namespace round_trips_test
