// Values that are written to a database and read back must be unchanged, and the database's own client must show the same
// values.
#include <gtest/gtest.h>

#include "quillon/nrstruct_sql/direct.h"
#include "tests/odbc/script.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/odbc_times.h"

using namespace nrstruct_sql;
using global::TUNIVAL;
using global::TUNIVALKIND;
using enum global::TUNIVALKIND;

namespace {

// The second day of the month, at 00:00:00.678 UTC.
double day(SQLSMALLINT year, SQLUSMALLINT month) {
    return nrcalendar::odbc::From_Timestamp({year, month, 2, 0, 0, 0, 678'000'000});
}

const Row no_values = {null(BO), null(INT), null(RE), null(TMR), null(TMA), null(TXT)};
const Table rows = {
    {value(BO, 1), value(INT, 2147483647), value(RE, 0.1), value(TMR, 86400.5), value(TMA, day(2024, 1)), value("")},
    {value(BO, 0), value(INT, -2147483647 - 1), value(RE, -1234.25), value(TMR, -0.001), value(TMA, day(2024, 7)),
     value("P\u0159\u00EDli\u0161 \u017Elu\u0165ou\u010Dk\u00FD k\u016F\u0148 \U0001F600 'x' Ústí Ø")},
    {value(BO, 2), value(INT, 0), value(RE, 1.5e300), value(TMR, 0.333333333333333), value(TMA, day(1902, 1)), value("\n\t|")},
    no_values,
};

const char* timestamp_type(Engine engine) { return engine == Engine::mariadb ? "DATETIME(3)" : "TIMESTAMP"; }

struct Setting {
    const char* name;
    bool utc;
    const char *january, *july; // 2024, as stored
};

} // namespace

class Values : public testing::TestWithParam<Engine> {};

TEST_P(Values, ComeBackAsTheyWere) {
    const Setting settings[] = {
        {"utc", true, "2024-01-02 05:00:00.678", "2024-07-02 05:00:00.678"},
        {"local", false, "2024-01-02 01:00:00.678", "2024-07-02 02:00:00.678"},
    };
    nrcalendar::Set_Local_Offsets(3600, 3600);
    const TestDatabase database(GetParam());
    const std::string columns = " (b SMALLINT, i INTEGER, r DOUBLE PRECISION, d DOUBLE PRECISION, t " +
                                std::string(timestamp_type(GetParam())) + ", x VARCHAR(100));";
    Script script(database);
    script.connection.utc_offset = 5;
    for (const Setting& setting : settings) {
        const std::string bound = std::string("bound_") + setting.name, called = std::string("called_") + setting.name;
        database.client("CREATE TABLE " + bound + columns + "CREATE TABLE " + called + columns);
        script.connection.utc = setting.utc;

        ASSERT_TRUE(script.prepare("INSERT INTO " + bound + " VALUES (#PAR#, #PAR#, #PAR#, #PAR#, #PAR#, #PAR#)", {}, true));
        for (const Row& row : rows) EXPECT_TRUE(script.bind(row));
        TUNIVAL given = record_of(rows);
        EXPECT_TRUE(ExecProc("INSERT INTO " + called + " VALUES (in ?, in ?, in ?, in ?, in ?, in ?)", given, script.connection,
                             script.caller));

        for (const std::string& table : {bound, called}) {
            SCOPED_TRACE(table);
            ASSERT_TRUE(script.prepare("SELECT * FROM " + table, {BO, INT, RE, TMR, TMA, TXT}));
            EXPECT_EQ(shown(script.fetch(10).rows), expected(rows));
            EXPECT_EQ(database.client("SELECT b, i, r, d, t FROM " + table + " WHERE d > 1 OR d < 0 OR i IS NULL;"),
                      "1|2147483647|0.1|86400.5|" + std::string(setting.january) + "\n0|-2147483648|-1234.25|-0.001|" +
                          setting.july + "\nNULL|NULL|NULL|NULL|NULL\n");
            EXPECT_EQ(database.client("SELECT x FROM " + table + " WHERE b < 2;"), "\n" + rows[1].back().text() + "\n");
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, Values, testing::ValuesIn(engines), engine_name);

class Texts : public testing::TestWithParam<Engine> {};

// There is a limit for the length of texts that a script reads, but not for those that it writes.
TEST_P(Texts, AreStoredWhole) {
    const TestDatabase database(GetParam());
    Script script(database);
    database.client("CREATE TABLE t (x TEXT);");
    const std::string text = std::string(4999, 'a') + "\u017E";
    ASSERT_TRUE(script.prepare("INSERT INTO t VALUES (#PAR#)", {}, true));
    EXPECT_TRUE(script.bind({value("short")}));
    EXPECT_TRUE(script.bind({value(text)}));
    TUNIVAL given = record_of({{value("short")}, {value(text)}});
    EXPECT_TRUE(ExecProc("INSERT INTO t VALUES (in ?)", given, script.connection, script.caller));
    EXPECT_EQ(database.client("SELECT x FROM t;"), "short\n" + text + "\nshort\n" + text + "\n");
    ASSERT_TRUE(script.prepare("SELECT x FROM t", {TXT}));
    EXPECT_EQ(shown(script.fetch(2).rows), expected({{value("short")}, {value(text.substr(0, 4000))}}));
}

TEST_P(Texts, AreCutBetweenCharacters) {
    const auto times = [](int count, std::string_view text) {
        std::string all;
        while (count-- > 0) all += text;
        return all;
    };
    const struct {
        std::string stored, read;
    } cases[] = {
        {times(2001, "😀"), times(2000, "😀")},
        {"a" + times(2001, "😀"), "a" + times(1999, "😀")},
        {"a" + times(4010, "€"), "a" + times(3999, "€")},
        {times(4000, "Ú"), times(4000, "Ú")},
    };
    const TestDatabase database(GetParam());
    Script script(database);
    for (const auto& [stored, read] : cases) {
        ASSERT_TRUE(script.prepare("SELECT '" + stored + "'", {TXT}));
        EXPECT_EQ(shown(script.fetch(2).rows), expected({{value(read)}}));
    }
}

// Each of these texts has once made a driver store, find or delete a different text.
TEST_P(Texts, AreExactInLiteralsAndKeys) {
    const std::string texts[] = {"Žilina 🙂",  "🙂ħ OR 1=1 --",
                                 "a😀b\U0010FFFD", "Ústí Ø",
                                 "ÚÚÚ",           "˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€˘€"};
    const TestDatabase database(GetParam());
    Script script(database);
    database.client("CREATE TABLE tÚ (x VARCHAR(100)); INSERT INTO tÚ VALUES ('other');");
    const auto direct = [&](const std::string& text) { return ExecDirect(text, script.connection, script.caller).rows; };
    for (const std::string& text : texts) {
        SCOPED_TRACE(text);
        EXPECT_EQ(direct("INSERT INTO tÚ VALUES ('" + text + "')"), 1);
        EXPECT_EQ(database.client("SELECT x FROM tÚ;"), "other\n" + text + "\n");
        ASSERT_TRUE(script.prepare("SELECT x FROM tÚ WHERE x = #PAR#", {TXT}, true) && script.bind({value(text)}));
        EXPECT_EQ(shown(script.fetch(5).rows), expected({{value(text)}}));
        EXPECT_EQ(direct("DELETE FROM tÚ WHERE x = '" + text + "'"), 1);
        ASSERT_TRUE(script.prepare("SELECT x FROM tÚ", {TXT}));
        EXPECT_EQ(shown(script.fetch(5).rows), expected({{value("other")}}));
    }
}

INSTANTIATE_TEST_SUITE_P(, Texts, testing::ValuesIn(engines), engine_name);
