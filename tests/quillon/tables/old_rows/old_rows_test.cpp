// Rows that are older than the time depth of their table are deleted, and no other rows.
#include <gtest/gtest.h>

#include <ctime>
#include <functional>
#include <string>
#include <vector>

#include "process/arguments/arguments.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/state/databases.h"
#include "quillon/state/process_state.h"
#include "quillon/tables/object_notices.h"
#include "quillon/tables/old_rows/periodic_delete.h"
#include "quillon/tables/own_connection.h"
#include "tests/odbc/data_sources.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/tables/table.h"
#include "tests/support/written_lines.h"
#include "values/nrcalendar/calendar.h"

using namespace utility;
using namespace std::chrono_literals;
using enum global::TCOLUMNKIND;
using Lines = std::vector<std::string>;

namespace {

constexpr int minute = 60, hour = 3600, day = 24 * hour, local_zone = -5 * hour;

// The local time in the zone `seconds` seconds ago, as an SQL literal.
std::string ago(std::time_t seconds, int zone = local_zone, const char* format = "'%F %T'") {
    const std::time_t time = std::time(nullptr) - seconds + zone;
    std::tm fields;
    char text[32];
    return {text, std::strftime(text, sizeof text, format, gmtime_r(&time, &fields))};
}

class OldRows : public testing::Test {
protected:
    explicit OldRows(Engine engine = Engine::sqlite) : database(engine) {
        nrcalendar::Set_Local_Offsets(local_zone, 0);
        periodic_delete_interval = 0ms;
        databases().Insert({database_id, plant});
        define_database("");
        define_structure({{"id", INT}, {"taken", TIMA}});
    }
    ~OldRows() override {
        nrcalendar::Set_Local_Offsets(0, 0);
        nrcalendar::Set_Clock(nrcalendar::Raw_Clock());
        periodic_delete_interval = 1h;
        arguments::Shared_Database = false;
        Redundancy_State = mess32::TRDSTATE::RS_HS;
        periodic_deletes().Clear();
        tables().Clear();
        databases().Clear();
    }

    void define_database(std::string_view parameters, bool in_utc = false, const std::string& data_source = {}) {
        TDBDEFINITION definition;
        definition.object.item.object_name = "PLANT";
        definition.connection.data_source =
            krvu::sbutf8::BOUNDED_32(data_source.empty() ? database.data_source() : data_source);
        definition.connection.times_in_utc = in_utc;
        definition.connection.utc_offset = 2;
        definition.parameters = Parse_Db_Params(parameters);
        plant->definition.set(std::move(definition));
    }
    static void define_table(const std::string& name, std::int32_t depth = 24, std::uint32_t id = table_id) {
        m::d::CDB_TABLEMSG message = table_message();
        message.object.item.object_id = id;
        message.table.table_name = krvu::sbutf8::BOUNDED_64(name);
        message.table.DB_DeepCol = 2;
        message.table.time_depth = depth;
        Handle_Table_Msg(message);
    }
    // Creates a table with a row for each value. The ids begin with 1.
    void create(const std::string& name, const std::string& type, const Lines& values) const {
        std::string statements = "CREATE TABLE " + name + " (id INTEGER, taken " + type + ");";
        for (std::size_t place = 0; place < values.size(); ++place) {
            statements += "INSERT INTO " + name + " VALUES (" + std::to_string(place + 1) + ", " + values[place] + ");";
        }
        database.client(statements);
    }
    std::string time_type() const { return database.engine() == Engine::mariadb ? "DATETIME(3)" : "TIMESTAMP"; }
    std::string ids(const std::string& name) const { return database.client("SELECT id FROM " + name + " ORDER BY id"); }

    // Deletes the old rows of the tables that are due, and returns the lines about them, without the first line for each table.
    Lines clear(const std::vector<CCLEARTABLEOBJ>& due = Due_Tables()) {
        for (const CCLEARTABLEOBJ& table : due) Clear_Table(table);
        Lines said = lines.take();
        std::erase_if(said,
                      [](const auto& line) { return !line.starts_with("W ") || line.starts_with("W Delete data start "); });
        return said;
    }

    const WrittenLines lines;
    ProcessLog log;
    const TestDatabase database;
    const std::shared_ptr<TDBDETAIL> plant = std::make_shared<TDBDETAIL>(database_id, TDBDEFINITION{});
};

struct OldRowsOfDatabases : OldRows, testing::WithParamInterface<Engine> {
    OldRowsOfDatabases() : OldRows(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Databases, OldRowsOfDatabases, testing::ValuesIn(engines), engine_name);

struct OldRowsOfServers : OldRowsOfDatabases {};
INSTANTIATE_TEST_SUITE_P(Databases, OldRowsOfServers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

const std::string done = "W Delete data end", error = "W Delete data error: ";

} // namespace

TEST_P(OldRowsOfDatabases, GoByTheDatabasesClock) {
    for (const bool in_utc : {false, true}) {
        const std::string name = in_utc ? "in_utc" : "in_local_time";
        const int zone = in_utc ? 2 * hour : local_zone;
        create(name, time_type(), {ago(day + minute, zone), ago(day - minute, zone), ago(-day, zone), "NULL", ago(900 * day)});
        define_database("", in_utc);
        define_table(name);
        EXPECT_EQ(clear(), Lines{done});
        EXPECT_EQ(ids(name), "2\n3\n4\n") << name;
        EXPECT_EQ(clear(), Lines{done}) << "when there are none";
    }
}

TEST_P(OldRowsOfDatabases, GoOnlyWhereTheColumnHoldsTimes) {
    const auto date = [](int days) { return ago(days * day, local_zone, "'%F'"); };
    create("dates", "DATE", {date(3), date(-1), "NULL"});
    define_table("dates");
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("dates"), "2\n3\n");

    // The definition of the table stays the same, but its column in the database changes to other types.
    const Lines types_of_engines[] = {
        {"BLOB"}, {"BYTEA"}, {"BIT(1)", "BIT(8)", "BIT(64)", "BINARY(10)", "VARBINARY(30)", "BLOB"}};
    Lines types = types_of_engines[enumeration::code(database.engine())];
    types.insert(types.end(), {"INTEGER", "BIGINT", "SMALLINT", "DOUBLE PRECISION", "NUMERIC(12,2)", "TIME"});
    create("other", time_type(), {ago(2 * day)});
    define_table("other");
    EXPECT_EQ(clear(), Lines{done});
    for (const std::string& type : types) {
        database.client("DROP TABLE other;");
        create("other", type, {type == "TIME" ? "'10:00:00'" : type == "BYTEA" ? "'1'" : "1"});
        EXPECT_EQ(clear(), Lines{error + "time column taken holds no time in database"}) << type;
        EXPECT_EQ(ids("other"), "1\n") << type;
    }

    create("ancient", time_type(), {"'1910-01-01 00:00:00'", "'1950-01-01 00:00:00'"});
    define_table("ancient", 2'147'483'647);
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("ancient"), "1\n2\n");
    define_table("ancient", 110 * 365 * 24);
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("ancient"), "2\n");
}

TEST_P(OldRowsOfDatabases, StayWhenAVeryEarlyDateMeansNoTime) {
    const std::string earliest = database.engine() == Engine::postgresql ? "'-infinity'" : "'0000-00-00 00:00:00'";
    create("t", time_type(), {earliest, "'1900-01-01 00:00:00'", "'1901-01-01 00:00:00'", ago(2 * day)});
    define_table("t");
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("t"), "1\n2\n3\n");
}

TEST_P(OldRowsOfDatabases, TextsThatAreNoTimesStay) {
    create("t", "VARCHAR(30)", {"'17'", "'01.01.2999'", ago(2 * day), ago(0)});
    define_table(database.engine() == Engine::postgresql ? "public.t" : "t");
    clear();
    EXPECT_EQ(ids("t"),
              database.engine() == Engine::postgresql ? "1\n2\n3\n4\n" : "1\n2\n4\n"); // cannot compare a text with a time
}

TEST_P(OldRowsOfDatabases, TextsThatNameTheirZoneStay) {
    define_database("", true);
    create("t", "VARCHAR(30)",
           {ago(23 * hour, 0, "'%F %TZ'"), ago(23 * hour, 0, "'%F %T+00:00'"), ago(15 * hour, -8 * hour, "'%F %T-08:00'"),
            ago(2 * day, 2 * hour)});
    define_table(database.engine() == Engine::postgresql ? "public.t" : "t");
    clear();
    EXPECT_EQ(ids("t"), database.engine() == Engine::postgresql ? "1\n2\n3\n4\n" : "1\n2\n3\n");
}

TEST_P(OldRowsOfDatabases, GoByAClockWithSummerTime) {
    nrcalendar::Set_Local_Offsets(hour, hour);
    const struct {
        std::time_t now; // the limit is one hour earlier
        Lines readings;  // the times of the rows, with their offset from UTC
        std::string left;
    } cases[] = {
        {1'814'443'200, {"2027-07-01 12:59:00+02", "2027-07-01 13:01:00+02"}, "2\n"}, // it is 14:00 in summer
        // When summer time ends, there are two times 02:50. It is the second one, and the first one is the limit.
        {1'824'947'400,
         {"2027-10-31 01:59:00+02", "2027-10-31 02:55:00+02", "2027-10-31 02:05:00+01", "2027-10-31 02:49:00+01"},
         "2\n3\n4\n"},
        // It is 03:50, and the second 02:50 is the limit.
        {1'824'951'000, {"2027-10-31 02:49:00+02", "2027-10-31 02:49:00+01", "2027-10-31 02:51:00+01"}, "3\n"},
    };
    Lines types{time_type()};
    if (database.engine() == Engine::postgresql) { // has a type with a time zone, too, and reads 02:50 as the second one
        types.push_back("TIMESTAMPTZ");
        database.client("DO $do$ BEGIN EXECUTE 'ALTER DATABASE ' || current_database() || ' SET timezone = $$Europe/Prague$$'; "
                        "END $do$;");
    }
    int number = 0;
    for (const std::string& type : types) {
        for (const auto& [now, readings, left] : cases) {
            Lines values;
            for (const std::string& reading : readings)
                values.push_back("'" + reading.substr(0, type == "TIMESTAMPTZ" ? reading.npos : 19) + "'");
            const std::string name = "t" + std::to_string(++number);
            create(name, type, values);
            define_table(name, 1);
            nrcalendar::Set_Clock(static_cast<double>(now) - nrcalendar::seconds_from_1970);
            EXPECT_EQ(clear(), Lines{done});
            EXPECT_EQ(ids(name), left) << type << ", " << readings[0];
        }
    }
}

TEST_F(OldRows, NumbersStayWhereAColumnHoldsAnything) {
    for (const std::string type : {"TIMESTAMP", "DECIMAL", "TEXT", ""}) {
        const std::string name = "of_" + type;
        create(name, type, {"1800000000", "2461400.5", ago(2 * day), ago(0)});
        define_table(name);
        EXPECT_EQ(clear(), Lines{done});
        EXPECT_EQ(ids(name), "1\n2\n4\n") << type;
    }
}

TEST_F(OldRows, StayWhenSomethingHasChangedSinceTheScan) {
    create("t", time_type(), {ago(2 * day)});
    m::o::COBJECTDELETE deletion;
    deletion.object_id = table_id;
    const std::pair<const char*, std::function<void()>> changes[] = {
        {"switched off", [&] { define_database("OFF"); }},
        {"deleted", [&] { Handle_Object_Delete(deletion); }},
        {"without a depth", [] { define_table("t", 0); }},
        {"with a longer one", [] { define_table("t", 1000); }},
        {"standby of a shared database",
         [] {
             Redundancy_State = mess32::TRDSTATE::RS_SBS;
             arguments::Shared_Database = true;
         }},
    };
    for (const auto& [what, change] : changes) {
        define_database("");
        define_table("t");
        const auto due = Due_Tables();
        ASSERT_EQ(due.size(), 1U);
        change();
        EXPECT_EQ(clear(due), Lines{}) << what;
        EXPECT_EQ(ids("t"), "1\n") << what;
    }
    arguments::Shared_Database = false; // now a standby process has its own database
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("t"), "");
}

TEST_P(OldRowsOfServers, AForgottenLockDelaysOnlyItsTable) {
    longest_lock_wait = 1s;
    define_database("");
    for (const auto& [name, id] : {std::pair("locked", 1), std::pair("other", 2)}) {
        create(name, time_type(), {ago(2 * day)});
        define_table(name, 24, static_cast<std::uint32_t>(id));
    }
    const bool is_mariadb = database.engine() == Engine::mariadb;
    OwnConnection reopened(*plant, "", "");
    ASSERT_TRUE(reopened.open());
    ExecDirect(is_mariadb ? "KILL CONNECTION_ID()" : "SELECT pg_terminate_backend(pg_backend_pid())", reopened.con, {});
    ASSERT_TRUE(reopened.repair({}));

    OwnConnection holder(*plant, "", "");
    ASSERT_TRUE(holder.open());
    holder.con.auto_commit = false;
    for (const std::string lock : {"UPDATE locked SET id = 5", is_mariadb ? "LOCK TABLES locked READ" : "LOCK TABLE locked"}) {
        ASSERT_TRUE(ExecDirect(lock, holder.con, {}).success);
        EXPECT_EQ(clear(), (Lines{error + "rows were not deleted", done})) << lock;
        EXPECT_FALSE(ExecDirect("DELETE FROM locked", reopened.con, {}).success) << lock;
        nrstruct_sql::Rollback(holder.con);
    }
    if (is_mariadb) ExecDirect("UNLOCK TABLES", holder.con, {});
    EXPECT_EQ(clear(), (Lines{done, done}));
    EXPECT_EQ(ids("locked") + ids("other"), "");
    longest_lock_wait = 60s;
}

TEST_F(OldRows, TheColumnIsKnownByItsName) {
    database.client("CREATE TABLE t (id INTEGER, taken TIMESTAMP, checked TIMESTAMP); INSERT INTO t VALUES (1, " +
                    ago(2 * day) + ", " + ago(0) + "), (2, " + ago(0) + ", " + ago(2 * day) + ")");
    define_table("t");
    define_structure({{"id", INT}});
    EXPECT_EQ(clear(), Lines{error + "time column taken not present in database"});
    // The table may have been defined for this structure before it arrived. Then its time column is `checked`.
    define_structure({{"id", INT}, {"checked", TIMA}, {"taken", TIMA}});
    EXPECT_EQ(clear(), Lines{error + "column 2 is no longer taken, correct its number and define the table again"});
    EXPECT_EQ(ids("t"), "1\n2\n");
    define_structure({{"checked", TIMA}, {"id", INT}, {"TAKEN", TIMA}});
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(ids("t"), "2\n");

    structures().Remove(structure_id);
    EXPECT_EQ(clear(), Lines{error + "error querying structure definition information"});
}

TEST_F(OldRows, ATableInTroubleCostsOnlyItself) {
    create("t", time_type(), {ago(2 * day)});
    database.client("CREATE TABLE narrow (id INTEGER)");
    define_table("missing", 24, 1);
    define_table(std::string(33, 's') + ".t", 24, 2);
    define_table("narrow", 24, 3);
    define_table("t", 24, 4);
    EXPECT_EQ(clear(),
              (Lines{error + "error querying column info", error + "time column taken not present in database", done}));
    EXPECT_EQ(ids("t"), "");
    const std::string errors = content_of(log.path("process_ERR"));
    EXPECT_NE(errors.find("Db --- TBackExec_Task Task exception in Periodic delete " + database.data_source() + ":"),
              errors.npos)
        << errors;
}

TEST_F(OldRows, AFailureIsNeverCalledAnEnd) {
    const ScriptedDriver driver("always SQLColumnsW SUCCESS\nrow c|s|t|taken|93|X|19|16|NULL|10|1|r|d|1|1|1|1|YES\n");
    define_database("DEBUG", false, "scripted");
    define_table("t");
    log.lines();
    EXPECT_EQ(clear(), Lines{done});
    EXPECT_EQ(log.lines(),
              (Lines{"Db PLANT table t periodic delete BEG", "Delete data start DELETE FROM \"t\" WHERE \"taken\"<?",
                     "Delete data end", "Db PLANT table t periodic delete END"}));
    for (const std::string call : {"SQLBindParameter", "SQLExecDirectW", "SQLEndTran"}) {
        if (call == "SQLEndTran") driver.add("answer SQLEndTran SUCCESS\n"); // for the query for the columns
        driver.add("answer " + call + " ERROR HY000 5 no\n");
        EXPECT_EQ(clear(), Lines{error + "rows were not deleted"}) << call;
    }
    driver.add("answer SQLConnectW ERROR 08001 5 no\n");
    EXPECT_EQ(clear(), Lines{});
    EXPECT_EQ(clear(), Lines{done});
}

TEST_F(OldRows, EachTableHasItsHour) {
    periodic_delete_interval = 1h;
    define_table("t");
    nrcalendar::Set_Clock(nrcalendar::Clock() + day);
    EXPECT_TRUE(Due_Tables().empty());

    periodic_deletes().Iterate([](CCLEARTABLEOBJ& table) { table.last_run -= std::chrono::nanoseconds(61min).count(); });
    EXPECT_EQ(Due_Tables().size(), 1U);
    EXPECT_TRUE(Due_Tables().empty());
}
