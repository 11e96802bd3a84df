// Requests that test tables and databases, and requests for the columns that a table has in the database.
#include <chrono>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

#include "messages/m-log/log.h"
#include "messages/m-o/notices.h"
#include "platform/process_figures.h"
#include "tests/odbc/data_sources.h"
#include "tests/program/database_run.h"

namespace {

const std::string long_schema = std::string(40, 's') + ".items";

struct TableTests : DatabaseRun {
    TableTests() : DatabaseRun(Engine::sqlite) {
        database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(20)); INSERT INTO items VALUES (1, 'one');"
                        "CREATE TABLE empty (id INTEGER, name VARCHAR(20));"
                        "CREATE TABLE narrow (id INTEGER);"
                        "CREATE TABLE huge (id BIGINT, name VARCHAR(20)); INSERT INTO huge VALUES (5000000000, 'x')");
        run("structure ITEM id:INT name:TEXT");
        run("table ITEMS PLANT ITEM items");
    }
    bool logged(const std::string& text) const { return text_log().find(text) != std::string::npos; }
};

struct TableInformation : DatabaseRun, testing::WithParamInterface<Engine> {
    TableInformation() : DatabaseRun(GetParam()) {
        const std::string binary = GetParam() == Engine::postgresql ? "bytea" : "blob";
        database.client("CREATE TABLE items (a integer, b varchar(9), c double precision, d timestamp, picture " + binary +
                        ", e numeric(9,2), úsek text); CREATE TABLE pictures (picture " + binary + ")");
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, TableInformation, testing::ValuesIn(engines), engine_name);

// Not on PostgreSQL, because its driver always loads all rows.
struct TestRead : TableInformation {};
INSTANTIATE_TEST_SUITE_P(Databases, TestRead, testing::Values(Engine::sqlite, Engine::mariadb), engine_name);

} // namespace

TEST_F(TableTests, SayWhatDoesNotFit) {
    run("structure GONE id:INT");
    for (const std::string line : {"EMPTY PLANT ITEM empty", "NARROW PLANT ITEM narrow", "HUGE PLANT ITEM huge",
                                   "MISSING PLANT ITEM missing", "ORPHAN PLANT GONE items"}) {
        run("table " + line);
    }
    run("table LONG PLANT ITEM " + long_schema);
    run("withdraw GONE");
    run("database BARE " + database.data_source());
    run("database IDLE " + database.data_source() + " OFF");
    run("table RESTING IDLE ITEM items");
    run("database LOST nowhere");
    run("table FAR LOST ITEM items");
    expect({
        {"test ITEMS", "OK ;;;"},
        {"test EMPTY", "OK ;;;"},
        {"test NARROW", "OK ;;;name,"},
        {"test HUGE", "TR_ERROR PAGE_ERROR ;;;"},
        {"test MISSING", "TR_ERROR OTHER_ERROR"},
        {"test ORPHAN", "TR_ERROR OBJECT_NOT_FOUND"},
        {"test LONG", "TR_ERROR OTHER_ERROR"},
        {"test 987654", "TR_ERROR OBJECT_NOT_FOUND"},
        {"test RESTING", "TR_ERROR QLN_OFF"},
        {"test IDLE", "TR_ERROR QLN_OFF"},
        {"test FAR", "TR_ERROR DATABASE_OPEN_ERROR"},
        {"test LOST", "TR_ERROR DATABASE_OPEN_ERROR"},
        {"test PLANT alone", "OK"},
        {"test BARE", "OK, all tables"},
        {"test PLANT", "TR_ERROR OTHER_ERROR, all tables\nNARROW|OK|;;;name,\n"
                       "HUGE|PAGE_ERROR|;;;\nMISSING|OTHER_ERROR|\nORPHAN|OBJECT_NOT_FOUND|\nLONG|OTHER_ERROR|"},
        {"columns IDLE items", "TR_ERROR QLN_OFF"},
        {"columns LOST items", "TR_ERROR DATABASE_OPEN_ERROR"},
        {"columns 987654 items", "TR_ERROR OBJECT_NOT_FOUND"},
    });
    for (const std::string line :
         {"Db PLANT Table items (ITEMS) keys: 1 optional: (none) not null: (none)\r\n",
          "Db PLANT Table narrow (NARROW) missing mandatory columns:name,\r\n",
          "Db ID= 987654 Independent Test ERR: Db not found\r\n", "Db IDLE Independent Test END\r\n"}) {
        EXPECT_TRUE(logged(line)) << line << text_log();
    }
    quillon.wait_for("%NRQLN-E-Table test failed!!! HOBJ: " + std::to_string(words.number("NARROW")) + "\r\n");
    EXPECT_TRUE(std::string(kernel.wait_for<m::log::CSYSTEMERROR>()->alarm_text).starts_with("Independent Test exception: "));
}

TEST_F(TableTests, AWrongColumnForOldRowsIsAWarning) {
    run("table AGED PLANT ITEM items 1 2 1 12");
    EXPECT_EQ(std::string(kernel.wait_for<m::log::CSYSTEMWARNING>()->alarm_text),
              "Error: table AGED has time-depth column id type INT, expecting Absolute time!");
}

TEST_F(TableTests, AreAnsweredAtTheirPriorityAndWithoutAnId) {
    m::db::CDB_TESTMSG request;
    request.testObjectId = static_cast<std::uint32_t>(words.number("ITEMS"));
    request.header.priority = 4;
    kernel.send(request);
    EXPECT_EQ(wait_for_answer(kernel, 0).message->header.priority, 4U);
}

TEST_F(TableTests, AFailedOneDoesNotHarmReads) {
    expect({{"read ITEMS", "OK\n1|one"}});
    database.client("ALTER TABLE items RENAME TO away");
    expect({{"test ITEMS", "TR_ERROR OTHER_ERROR"}});
    database.client("ALTER TABLE away RENAME TO items");
    expect({{"read ITEMS", "OK\n1|one"}});
}

TEST_F(TableTests, ABrokenConnectionIsOpenedAgainOnce) {
    const std::string script = quillon.directory() / "script";
    std::ofstream(script) << "always SQLColumnsW DEAD\n";
    run("database FRAIL " + add_data_source("scripted", "Script=" + script + "\n"));
    expect({{"table WEAK FRAIL ITEM items", ""}, {"test WEAK", "TR_ERROR QLN_CONNECTION_BROKEN_ERROR"}});
    const std::string calls = content_of(script + ".calls");
    int logins = 0;
    for (std::size_t at = 0; (at = calls.find("SQLConnectW", at)) != std::string::npos; ++at) ++logins;
    EXPECT_EQ(logins, 2) << calls;
}

TEST_F(TableTests, AStandbyProcessMakesNone) {
    stand_in::Answers standby;
    standby.connect->info.redundancy_state = mess32::TRDSTATE::RS_SBS;
    stand_in::Kernel other_kernel(standby);
    const QuillonProcess other(other_kernel.options());
    other_kernel.wait_for<m::o::CSENDCHILDRENMSG>();
    stand_in::DatabaseWords objects(other_kernel);
    stand_in::UpkeepWords other_words(other_kernel, objects);
    objects.run("database PLANT " + database.data_source());
    EXPECT_EQ(other_words.run("test PLANT").text(), "TR_ERROR OBJECT_NOT_FOUND");
    EXPECT_EQ(other_words.run("columns PLANT items").text(), "TR_ERROR OBJECT_NOT_FOUND");
}

TEST_P(TableInformation, TellsTheKindsOfColumns) {
    expect({
        {"columns PLANT " + table("items"), "OK\na|1\nb|5\nc|2\nd|3\ne|2\núsek|5"},
        {"columns PLANT " + table("pictures"), "OK"},
        {"columns PLANT " + table("nothing"), "TR_ERROR OTHER_ERROR BAD_TABLE"},
        {"columns PLANT %", "TR_ERROR OTHER_ERROR BAD_TABLE"},
        {"columns PLANT " + table("item_"), "TR_ERROR OTHER_ERROR BAD_TABLE"},
        {"columns PLANT " + std::string(63, 'x') + "žžž", "TR_ERROR OTHER_ERROR BAD_TABLE"},
        {"columns PLANT " + long_schema, "TR_ERROR OTHER_ERROR"},
        {"structure ITEM a:INT b:TEXT úsek:TEXT", ""},
        {"table ITEMS PLANT ITEM " + table("items"), ""},
        {"insert ITEMS (1, 'one', 'Ústí'), (2, 'two', 'Ø')", "OK"},
        {"test ITEMS", "OK ;;;"},
    });
}

TEST_P(TableInformation, ATestReportsColumnsOfAnotherType) {
    database.client("CREATE TABLE sound (yes BOOLEAN, level DECIMAL(4,2));"
                    "CREATE TABLE texts (id INTEGER, moment VARCHAR(30), yes VARCHAR(5), number TEXT);"
                    "CREATE TABLE times (id TIMESTAMP);");
    run("structure SOUND yes:BOOL level:REAL");
    run("structure OTHER id:INT moment:TIMA yes:BOOL number:REAL more:INT");
    run("table SOUND PLANT SOUND " + table("sound"));
    run("table TEXTS PLANT OTHER " + table("texts"));
    run("table TIMES PLANT OTHER " + table("times"));
    const bool has_types = GetParam() != Engine::sqlite; // in SQLite, a column of any type can contain any value
    expect({{"test SOUND", "OK ;;;"},
            {"test TEXTS", has_types ? "OK ;moment,yes,number,;;more," : "OK ;;;more,"},
            {"test TIMES", "OK ;;" + std::string(has_types ? "id," : "") + ";moment,yes,number,more,"}});
    if (GetParam() != Engine::mariadb)
        expect({{"columns PLANT " + table("sound"), "OK\nyes|0\nlevel|2"}}); // BOOLEAN is a number
}

TEST_P(TestRead, DoesNotLoadTheWholeTable) {
    // The last row of this view causes an error when it is read.
    database.client("INSERT INTO items (a) VALUES (0), (0), (0), (1);"
                    "CREATE VIEW frail AS SELECT a FROM items WHERE abs(-9223372036854775807 - a) > 0");
    expect({{"structure ITEM a:INT", ""}, {"table FRAIL PLANT ITEM frail", ""}, {"test FRAIL", "OK ;;;"}});
    EXPECT_TRUE(run("read FRAIL").outcome.starts_with("TR_ERROR"));
}

// Runs on SQLite, because the many connections would leave a database server without room for other tests.
TEST_F(TableTests, ManyRequestsAtOnceLeaveNothingBehind) {
    const auto figures = [&] {
        return std::pair(platform::thread_count(quillon.id()), platform::descriptor_count(quillon.id()));
    };
    const auto ask_many = [&](int count) {
        std::vector<std::int32_t> numbers;
        for (int number = 0; number < count; ++number) {
            m::db::CDB_GETTABLEDEFMSG request;
            request.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
            request.tableName = number % 5 == 4 ? long_schema : "items";
            request.TransactId = numbers.emplace_back(stand_in::next_request());
            kernel.send(request);
        }
        for (std::size_t number = 0; number < numbers.size(); ++number) {
            EXPECT_EQ(stand_in::outcome_of(*wait_for_answer(kernel, numbers[number]).message),
                      number % 5 == 4 ? "TR_ERROR OTHER_ERROR" : "OK");
        }
    };
    ask_many(5); // starts what the program creates only once
    const auto before = figures();
    ask_many(200);
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    const auto is_back = [&] { return figures().first <= before.first && figures().second <= before.second; };
    while (!is_back() && std::chrono::steady_clock::now() < end) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_TRUE(is_back()) << figures().first << " threads, " << figures().second << " descriptors";
}
