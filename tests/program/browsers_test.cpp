// Browsers and page connections of the real program, on real databases. The tests check the tables with each database's own
// client.
//
//     tests/odbc/with_databases build/asan/tests/program/tests-program --gtest_filter='*Browsers*'
#include <algorithm>
#include <fstream>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "messages/m-d/database.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m/control.h"
#include "tests/kernel/rows_text.h"
#include "tests/program/browser_run.h"

namespace {

struct Browsers : BrowserRun, testing::WithParamInterface<Engine> {
    Browsers() : BrowserRun(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Databases, Browsers, testing::ValuesIn(engines), engine_name);

struct BrowsersOfServers : Browsers {};
INSTANTIATE_TEST_SUITE_P(Databases, BrowsersOfServers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

struct BrowsersOfPostgreSQL : BrowserRun {
    BrowsersOfPostgreSQL() : BrowserRun(Engine::postgresql) {}
};

struct BrowsersOfSQLite : BrowserRun {
    BrowsersOfSQLite() : BrowserRun(Engine::sqlite) {}
};

} // namespace

// --- paging

TEST_P(Browsers, MoveInEveryDirection) {
    create_items(95);
    expect_brief({
        {"browse b ITEMS 10 order id", "read-only, 95 = 0 + 10 + 85: 1..10"},
        {"previous b", "95 = 0 + 10 + 85: 1..10"},
        {"next b", "95 = 10 + 10 + 75: 11..20"},
        {"last b", "95 = 85 + 10 + 0: 86..95"},
        {"next b", "95 = 85 + 10 + 0: 86..95"},
    });
    for (int before = 75; before > 0; before -= 10) {
        EXPECT_EQ(brief("previous b"), "95 = " + std::to_string(before) + " + 10 + " + std::to_string(85 - before) + ": " +
                                           std::to_string(before + 1) + ".." + std::to_string(before + 10));
    }
    expect_brief({
        {"previous b", "95 = 0 + 10 + 85: 1..10"},
        {"page b 10", "95 = 90 + 5 + 0: 91..95"},
        {"previous b", "95 = 80 + 10 + 5: 81..90"},
        {"next b", "95 = 90 + 5 + 0: 91..95"},
        {"page b 0", "95 = 90 + 5 + 0, not read"},
        {"next b", "95 = 90 + 5 + 0: 91..95"},
        {"page b 11", "0 = 0 + 0 + 0"},
        {"next b", "95 = 0 + 10 + 85: 1..10"},
        {"page b 429496731", "0 = 0 + 0 + 0"}, // with 32 bits, the number of its first row would overflow to 5
        {"refresh b 11 10 order id", "95 = 80 + 10 + 5: 81..90"},
        {"page b -1", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"first b", "95 = 0 + 10 + 85: 1..10"},

        {"browse few ITEMS 10 where id <= 3 order id DESC", "read-only, 3 = 0 + 3 + 0: 3..1"},
        {"last few", "3 = 0 + 3 + 0: 3..1"},
        {"browse none ITEMS 10 where id < 0", "read-only, 0 = 0 + 0 + 0"},
        {"last none", "0 = 0 + 0 + 0"},
        {"next none", "0 = 0 + 0 + 0"},
        {"browse blank ITEMS 10 where #empty#", "read-only, 0 = 0 + 0 + 0, not read"},
        {"next blank", "0 = 0 + 0 + 0, not read"},
        {"refresh blank 2 10 order id", "95 = 10 + 10 + 75: 11..20"},
        {"refresh blank 1 10 where #empty#", "0 = 0 + 0 + 0, not read"},

        {"end_browser b", ""},
        {"next b", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"browse x ITEMS 0", "FATAL_ERROR"},
        {"browse x ITEMS 10 where idd > 0", "FATAL_ERROR"},
    });
    EXPECT_EQ(run("first few").rows.back(), (std::vector<std::string>{"1", "item 1", "0.5", time}));
}

TEST_P(Browsers, AskAgainWithOtherConditions) {
    create_items(95);
    run("database PLANT " + database.data_source() + " MR=30");
    expect_brief({
        {"browse b ITEMS 10 (50) where id > #PAR# order id", "read-only, 45 = 0 + 10 + 35: 51..60"},
        {"refresh b 2 10 (60) where id > #PAR# order id", "35 = 10 + 10 + 15: 71..80"},
        {"refresh b 2 4 (20) where id > #PAR# order id", "75 = 4 + 4 + 67: 25..28"},
        {"refresh b 1 100 where id <= #PAR# * 2 order id", "40 = 0 + 30 + 10: 1..30"}, // uses the last values again
        {"refresh b 1 5 where id <= #PAR# * 2 order id", "40 = 0 + 5 + 35: 1..5"},
        {"refresh b 1 5 where idd > 0", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"next b", "40 = 5 + 5 + 30: 6..10"},
        // The same statement is executed again and fails, so the old result is lost.
        {"refresh b 1 5 ('\xFF') where id <= #PAR# * 2 order id", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"next b", "40 = 10 + 5 + 25: 11..15"},
    });
}

TEST_P(Browsers, GetPastAValueThatTheSystemCannotHold) {
    create_items(30);
    database.client("UPDATE items SET level = id; UPDATE items SET id = 5000000000 WHERE id = 15;");
    expect_brief({
        {"browse b ITEMS 10 edit order level", "editable, 30 = 0 + 10 + 20: 1..10"},
        {"next b", "PAGE_ERROR, 30 = 10 + 10 + 10, not read"},
        {"remove_row b 1", no_row},
        {"next b", "30 = 20 + 10 + 0: 21..30"},
        {"browse c ITEMS 10 where level > 10 order level", "read-only, PAGE_ERROR, 20 = 0 + 10 + 10, not read"},
        {"next c", "20 = 10 + 10 + 0: 21..30"},
        {"pages p ITEMS 10 order level", "OK, 30 rows"},
        {"page_read p 2", failed},
        {"page_read p 3", "OK: 21..30"},
    });
    EXPECT_NE(quillon.log().find("row 15: integer beyond 32 bits: 5000000000"), std::string::npos) << quillon.log();
}

TEST_P(Browsers, ACommentInTheConditionHidesNoOrder) {
    create_items(12);
    for (const std::string comment : {"-- some", "# some"}) {
        if (comment.starts_with('#') && !is(Engine::mariadb)) continue;
        expect_brief({
            {"pages p ITEMS 10 where id > 9 " + comment + " order id DESC", "OK, 3 rows"},
            {"page_read p 1", "OK: 12..10"},
            {"pages p ITEMS 10 where id > 9 " + comment + " order id; DELETE FROM items", failed},
        });
    }
    EXPECT_EQ(stored("COUNT(*)"), "12\n");
}

TEST_P(Browsers, PageConnectionsReadByNumber) {
    create_items(25);
    run("database PLANT " + database.data_source() + " NTC=4");
    expect_brief({
        {"pages p ITEMS 10 order id", "OK, 25 rows"},
        {"page_read p 3", "OK: 21..25"},
        {"page_read p 1", "OK: 1..10"},
        {"page_read p 0", "OK"},
        {"page_read p 4", "OK"},
        {"page_read p 4", "OK"},
        // The pool has idle connections, but only the connection that has the handle can open it again.
        {"pages p ITEMS 5 where id > 20 order id", "OK, 5 rows"},
        {"page_read p 1", "OK: 21..25"},
        {"pages p ITEMS 5 where id > 20 order id", "OK, 5 rows"},
        {"pages p ITEMS 5 where idd > 20", failed},
        {"page_read p 1", "OK: 21..25"},
        {"next p", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
        {"close p", ""},
        {"page_read p 1", "TR_ERROR QLN_SEQUENCE_ERROR"},

        {"pages f ITEMS 10 edit forward order id", "OK, 25 rows"},
        {"page_read f 2", "OK"},
        {"page_read f 1", "OK: 1..10"},
        {"page_read f 2", "OK: 11..20"},
        {"page_delete f 4 1", "OK"},
        {"page_update f 2 2 (12, 'twelve')", "OK"},
        {"page_delete f 1 1", no_row},
        {"page_read f 3", "OK: 21..25"},
    });
    EXPECT_EQ(stored("id, name", "id = 1 OR id = 12 OR name = 'twelve'"), "1|item 1\n12|twelve\n");
}

// --- edits

TEST_P(Browsers, EditExactlyWhatTheyName) {
    create_items(12);
    const std::string long_name = "Ústí " + std::string(4995, 'x');
    database.client("UPDATE items SET name = '" + long_name + "' WHERE id = 2;");
    expect_brief({
        {"browse b ITEMS 6 edit order id", "editable, 12 = 0 + 6 + 6: 1..6"},
        {"add_row b (40, 'new', 4, 2024-01-02 03:04:05.006)", "OK"},
        {"set_cell b 1 2 ('Žďár Ø 🙂')", "OK"},
        {"set_cell b 2 1 (20)", "OK"},
        {"set_cell b 2 3 (2.25)", "OK"},
        {"set_row b 3 (30, NULL, NULL, 2025-03-04 05:06:07.089)", "OK"},
        {"set_cell b 3 3 (3.5)", "OK"},
        {"remove_row b 4", "OK"},
        {"remove_row b 6", "OK"},
        {"remove_row b 4", no_row},
        {"set_cell b 6 2 ('gone')", no_row},
        {"set_cell b 5 2 ('five')", "OK"},
    });
    EXPECT_EQ(stored("*", "id <> 20 AND (id <= 7 OR id > 12)"),
              "1|Žďár Ø 🙂|0.5|" + time + "\n5|five|0.5|" + time + "\n7|item 7|0.5|" + time +
                  "\n30|NULL|3.5|2025-03-04 05:06:07.089\n40|new|" + (is(Engine::sqlite) ? "4.0" : "4") +
                  "|2024-01-02 03:04:05.006\n");
    EXPECT_EQ(stored("*", "id = 20"), "20|" + long_name + "|2.25|" + time + "\n");

    EXPECT_EQ(brief("next b"), "12 = 6 + 6 + 0: 7..12");
    EXPECT_EQ(names("first b"), "1|Žďár Ø 🙂\n20|" + long_name + "\n30|\nNULL|NULL\n5|five\nNULL|NULL\n");
    expect_brief({{"set_cell b 2 2 ('twenty')", "OK"}, {"refresh b 2 6 order id", "11 = 6 + 5 + 0: 11..40"}});
    EXPECT_EQ(stored("id", "name = 'twenty'"), "20\n");
}

TEST_P(Browsers, PageConnectionsEditExactlyWhatTheyName) {
    create_items(12);
    expect_brief({
        {"pages p ITEMS 5 edit order id", "OK, 12 rows"},
        {"page_insert p (40, 'before any read')", "OK"},
        {"page_update p 2 2 (70, 'seventy', 7, 2025-03-04 05:06:07.089)", "OK"},
        {"page_update p 2 2 (71, 'again', 7, 2025-03-04 05:06:07.089)", "OK"},
        {"page_insert p (41, 'on a page')", "OK"},
        {"page_update p 2 1 (6, 'six')", "OK"},
        {"page_delete p 2 3", "OK"},
        {"page_delete p 2 5", "OK"},
        {"page_delete p 2 3", no_row},
        {"page_delete p 1 1", "OK"},

        {"page_delete p 3 5", "OK"}, // after the last row
        {"page_update p 3 5 (99, 'nobody')", no_row},
        {"page_delete p 0 1", no_row},
        {"page_delete p 1 0", no_row},
        {"page_delete p 1 6", no_row},
        {"page_delete p 2 -1", no_row},
    });
    EXPECT_EQ(stored(), "2|item 2\n3|item 3\n4|item 4\n5|item 5\n6|six\n9|item 9\n11|item 11\n12|item 12\n"
                        "40|before any read\n41|on a page\n71|again\n");
    EXPECT_EQ(stored("taken", "id = 71"), "2025-03-04 05:06:07.089\n");
}

TEST_P(Browsers, AScriptsDeleteMakesNoNumberMeanAnotherRow) {
    create_items(8);
    expect_brief({
        {"begin t PLANT", "OK"},
        {"pages p ITEMS@t 2 edit order id", "OK, 8 rows"},
        {"page_delete p 1 1", "OK"},
        {"rollback t", "OK"},
        {"page_delete p 4 2", "OK"},
        {"page_read p 2", "OK: 3..4"},
        {"page_delete p 1 1", "OK"},
        {"commit t", "OK"},
        {"page_delete p 2 1", "OK"},
        {"page_read p 2", "OK: NULL..4"},
        {"page_delete p 3 1", "OK"},
        {"commit t", "OK"},
    });
    EXPECT_EQ(stored("id"), "2\n4\n6\n7\n");
}

TEST_P(Browsers, EditsGoWithTheirTransaction) {
    create_items(6);
    expect_brief({
        {"begin t PLANT", "OK"},
        {"pages p ITEMS@t 4 edit order id", "OK, 6 rows"},
        {"page_update p 1 1 (10, 'kept')", "OK"},
        {"commit t", "OK"},
        {"page_update p 1 1 (11, 'taken back')", "OK"},
        {"page_delete p 1 2", "OK"},
        {"page_insert p (40, 'new')", "OK"},
    });
    EXPECT_TRUE(names("page_read p 1").starts_with("11|taken back\n"));
    expect_brief({{"rollback t", "OK"}, {"page_update p 1 3 (3, 'three')", "OK"}});
    EXPECT_EQ(names("page_read p 1"), "10|kept\n2|item 2\n3|three\n4|item 4\n");
    EXPECT_EQ(names("page_read p 2"), "5|item 5\n6|item 6\n");
    expect_brief({{"page_delete p 1 1", "OK"}, {"commit t", "OK"}});
    EXPECT_EQ(stored(), "2|item 2\n3|three\n4|item 4\n5|item 5\n6|item 6\n");
}

// The browser knows the time that it has written, but not the row's present time in the database.
TEST_P(Browsers, AnEditFindsItsRowOrNoneAfterAChangeOfTheTimeZone) {
    create_items(4);
    const auto store_times_in = [&](std::int32_t zone) {
        stand_in::define(kernel, stand_in::Database{.id = static_cast<std::uint32_t>(words.number("PLANT")),
                                                    .name = "PLANT",
                                                    .data_source = database.data_source(),
                                                    .utc_offset = zone});
        run("read ITEMS"); // waits for the definition, which the requests of browsers could overtake
    };
    for (const char id : {'1', '2', '3', '4'}) {
        const std::string hour = std::string(" SET taken = '2024-07-02 0") + id + ":00:00' WHERE id = " + id;
        database.client("UPDATE items" + hour + ";");
    }
    run("table ITEMS PLANT ITEM " + table("items") + " 4"); // the key is the time
    store_times_in(1);
    const std::string three = run("browse b ITEMS 10 edit order id").rows.at(2).at(3);
    expect_brief({{"auto_refresh b off", ""},
                  {"pages p ITEMS 10 edit order id", "OK, 4 rows"},
                  {"remove_row b 3", "OK"},
                  {"set_cell b 2 4 (" + three + ")", "OK"},
                  {"set_cell b 2 2 ('b')", "OK"},
                  {"page_update p 1 1 (1, 'p', 0, 2024-07-02 09:00:00)", "OK"}});
    EXPECT_EQ(stored(), "1|p\n2|b\n4|item 4\n");

    store_times_in(2);
    expect_brief({{"set_cell b 2 2 ('wrong')", broken},
                  {"remove_row b 2", broken},
                  {"page_delete p 1 1", broken},
                  {"page b 1", "3 = 0 + 3 + 0: 1..4"},
                  {"set_cell b 2 2 ('right')", "OK"}});
    EXPECT_EQ(stored(), "1|p\n2|right\n4|item 4\n");
    store_times_in(3); // since its last refresh, the browser has written no time
    expect_brief({{"remove_row b 2", "OK"}});
    EXPECT_EQ(stored(), "1|p\n4|item 4\n");
}

TEST_P(Browsers, AFailedEditLeavesEarlierWorkAlone) {
    create_items(4);
    database.client(
        "CREATE TABLE parts (item BIGINT, FOREIGN KEY (item) REFERENCES items (id)); INSERT INTO parts VALUES (3);");
    expect_brief({{"begin t PLANT", "OK"},
                  {"pages p ITEMS@t 4 edit order id", "OK, 4 rows"},
                  {"page_update p 1 1 (1, 'one')", "OK"},
                  {"page_insert p (2, 'twice')", failed}});
    if (!is(Engine::sqlite)) expect_brief({{"page_delete p 1 3", failed}});
    expect_brief({{"commit t", "OK"}});
    EXPECT_EQ(stored("name", "id = 1"), "one\n");

    expect_brief({{"update ITEMS@t (4, 'four')", "OK"},
                  {"page_update p 1 2 (3, 'twice')", failed},
                  {"commit t", "OK"},
                  {"page_update p 1 2 (2, 'two')", "OK"},
                  {"commit t", "OK"}});
    EXPECT_EQ(stored(), "1|one\n2|two\n3|item 3\n4|four\n");
}

TEST_P(Browsers, WrongEditsChangeNothing) {
    create_items(5);
    run("table ITEMS PLANT ITEM " + table("items") + " 1 2 0 0 2,3");
    expect_brief({
        {"browse b ITEMS 10 edit order id", "editable, 5 = 0 + 5 + 0: 1..5"},
        {"browse reader ITEMS 10 order id", "read-only, 5 = 0 + 5 + 0: 1..5"},
        {"auto_refresh b off", ""},
        {"auto_refresh reader off", ""},
        {"pages p ITEMS 10 edit order id", "OK, 5 rows"},
        {"page_read p 1", "OK: 1..5"},
        {"pages r ITEMS 10 order id", "OK, 5 rows"},
    });
    database.client("DELETE FROM items WHERE id = 4;");
    const std::string before = stored("*"), read_only = "TR_ERROR EDIT_DISABLE";
    expect_brief({
        {"set_cell b 0 2 ('all')", no_row},
        {"remove_row b 0", no_row},
        {"remove_row b -1", no_row},
        {"remove_row b 6", no_row},
        {"set_cell reader 1 2 ('x')", read_only},
        {"remove_row reader 1", read_only},
        {"add_row reader (9, 'x', 1)", read_only},
        {"page_delete r 1 1", read_only},
        {"set_cell b 1 1 (2)", failed},
        {"add_row b (2, 'twice', 1)", failed},
        {"page_update p 1 1 (2, 'twice', 1)", failed},
        {"set_cell b 1 2 (NULL)", failed},
        {"set_row b 1 (1, 'x', NULL)", failed},
        {"page_insert p (9, NULL, 1)", failed},
        {"set_cell b 1 3 ('no real')", failed},
        {"set_cell b 1 5 (1)", failed},
        {"set_cell b 4 2 ('gone')", failed},
        {"remove_row b 4", failed},
        {"page_update p 1 4 (4, 'gone', 1)", failed},
        {"page_delete p 1 4", failed},
        {"set_cell p 1 2 ('no browser')", "TR_ERROR COMMAND_NOT_ACCEPT"},
        {"page_delete b 1 1", "TR_ERROR QLN_SEQUENCE_ERROR"},
    });
    EXPECT_EQ(stored("*"), before);

    // An edit needs a value only in the column that it writes.
    expect_brief({{"set_cell b 1 4 (NULL)", "OK"}, {"set_cell b 5 2 ('five')", "OK"}, {"page_delete p 1 2", "OK"}});
    EXPECT_EQ(stored("id, name, taken"), "1|item 1|NULL\n3|item 3|" + time + "\n5|five|" + time + "\n");
}

TEST_P(Browsers, WithoutKeysARowIsKnownByAllItsValues) {
    database.client("CREATE TABLE items (id INTEGER, name VARCHAR(20));"
                    "INSERT INTO items VALUES (1, 'twin'), (1, 'twin'), (2, NULL), (2, ''), (NULL, 'Úsek');");
    run("table ITEMS PLANT ITEM " + table("items") + " 0");
    expect_brief({
        {"browse b ITEMS 10 edit", "editable, 5 = 0 + 5 + 0: 1..NULL"},
        {"set_cell b 3 1 (3)", "OK"},
        {"set_cell b 4 2 (NULL)", "OK"},
        {"set_cell b 4 1 (4)", "OK"},
        {"set_cell b 5 1 (5)", "OK"},
        {"set_cell b 5 3 (2.5)", "OK"}, // the table does not have this column
    });
    const std::string twin = run("set_cell b 1 1 (0)").outcome;
    EXPECT_NE(twin.find("found 2 rows"), std::string::npos) << twin;
    EXPECT_EQ(brief("remove_row b 2"), failed);
    EXPECT_EQ(stored(), "1|twin\n1|twin\n3|NULL\n4|NULL\n5|Úsek\n");
}

// The database changes a second column of the edited row. On the page, this row then looks like another one.
TEST_P(Browsers, ARowThatTheDatabaseHasChangedIsNotTakenForAnother) {
    database.client("CREATE TABLE items (id INTEGER, name VARCHAR(9), changes INTEGER);"
                    "INSERT INTO items VALUES (1, 'a', 0), (1, 'b', 0);");
    database.client(is(Engine::sqlite)
                        ? "CREATE TRIGGER counting AFTER UPDATE ON items BEGIN UPDATE items SET changes = OLD.changes + 1 "
                          "WHERE rowid = NEW.rowid; END;"
                    : is(Engine::mariadb)
                        ? "CREATE TRIGGER counting BEFORE UPDATE ON items FOR EACH ROW SET NEW.changes = OLD.changes + 1;"
                        : "CREATE FUNCTION count_up() RETURNS trigger LANGUAGE plpgsql AS 'BEGIN NEW.changes = OLD.changes + "
                          "1; RETURN NEW; "
                          "END'; CREATE TRIGGER counting BEFORE UPDATE ON items FOR EACH ROW EXECUTE FUNCTION count_up();");
    run("structure ITEM id:INT name:TEXT changes:INT");
    run("table ITEMS PLANT ITEM " + table("items") + " 0");
    run("browse b ITEMS 9 edit order name");
    const std::string found = is(Engine::postgresql) ? "OK" : no_row; // this server returns the row as it has stored it
    expect_brief({{"set_cell b 1 2 ('b')", "OK"}, {"set_cell b 1 2 ('c')", found}, {"set_cell b 2 1 (2)", "OK"}});
    EXPECT_EQ(stored("*"), found == "OK" ? "1|c|2\n2|b|1\n" : "1|b|1\n2|b|1\n");
    expect_brief({{"refresh b 1 9 order id", "2 = 0 + 2 + 0: 1..2"}, {"set_cell b 1 2 ('d')", "OK"}});
    EXPECT_EQ(stored("id, name"), "1|d\n2|b\n");
}

TEST_F(BrowsersOfSQLite, AKeyThatThePageCannotShowNamesNoOtherRow) {
    const std::string pump(4000, 'p'); // the program reads at most this number of characters of a text
    database.client("CREATE TABLE items (id INTEGER, name VARCHAR(4));"
                    "INSERT INTO items VALUES (1, '" +
                    pump + "'), (2, '" + pump + " house');");
    run("table ITEMS PLANT ITEM items 2");
    EXPECT_EQ(names("browse b ITEMS 10 edit"), "1|" + pump + "\n2|" + pump + "\n");
    expect_brief({{"remove_row b 2", failed}, {"set_cell b 1 1 (7)", "OK"}});
    EXPECT_EQ(stored(), "2|" + pump + " house\n7|" + pump + "\n");
}

TEST_F(BrowsersOfSQLite, APageHasTheMemoryThatItsTextsNeed) {
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, name TEXT); WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL "
                    "SELECT i + 1 FROM n WHERE i < 11000) INSERT INTO items SELECT i, 'x' FROM n;");
    run("database PLANT " + database.data_source() + " MR=11000");
    expect_brief({{"pages p ITEMS 10 order id", "OK, 11000 rows"}, {"page_read p 1", "OK: 1..10"}});
    const double before = memory("VmRSS");
    expect_brief({{"pages p ITEMS 1000 order id", "OK, 11000 rows"}, {"page_read p 1", "OK: 1..1000"}});
    EXPECT_LT(memory("VmHWM") - before, 50);

    database.client("UPDATE items SET name = '" + std::string(3000, 'y') + "' WHERE id = 10990;");
    expect_brief({{"pages p ITEMS 11000 order id", "OK, 11000 rows"}});
    const stand_in::Reply page = run("page_read p 1"); // would need 2 GB if each text had room for the longest one
    ASSERT_EQ(page.rows.size(), 11000u);
    EXPECT_EQ(page.rows[10989][1], std::string(3000, 'y'));
}

// The driver delivers each value in a form of its own, by which the program must find the row again, whether the column is the
// key or the table has no key. When that row has been deleted meanwhile, the program must not change the other row in its
// place.
TEST_P(Browsers, RowsThatLookAlikeAreToldApart) {
    struct Case {
        std::string kind, type, value, other;
        std::vector<Engine> where, refused = {};
        bool can_be_key = true;
    };
    using enum Engine;
    const std::string text(9000, 'x');
    const Case cases[] = {
        {"INT", "VARCHAR(9)", "'007'", "'7'", {sqlite, postgresql, mariadb}},
        {"INT", "NUMERIC(6,2)", "1.5", "1.25", {postgresql}},
        {"REAL", "BIGINT", "9007199254740993", "9007199254740992", {sqlite, postgresql}},
        {"REAL", "REAL", "0.1", "0.2", {postgresql}},
        {"REAL", "DOUBLE PRECISION", "0.30000000000000004", "0.5", {sqlite, postgresql, mariadb}},
        {"REAL", "DOUBLE PRECISION", "0.30000000000000004", "0.3", {postgresql, mariadb}}, // SQLite delivers only 15 digits
        {"BOOL", "VARCHAR(5)", "'true'", "'1'", {sqlite, postgresql, mariadb}},
        {"TIMR", "TIME", "'00:01:40'", "'00:01:00'", {postgresql, mariadb}},
        {"TIMR", "TIME(3)", "'00:01:40.25'", "'00:01:40'", {postgresql, mariadb}},
        {"TIMA", "TIMESTAMP", "'2024-01-02 03:04:05'", "'2024-01-02 03:04:05.000'", {sqlite}},
        {"TIMA", "TIMESTAMP", "'2024-01-02 03:04:05.123456'", "'2024-01-02 03:04:05.123'", {postgresql}},
        {"TIMA", "DATE", "'2024-01-02'", "'2024-01-03'", {sqlite, postgresql, mariadb}},
        // When summer time ends, one hour occurs twice.
        {"TIMA", "TIMESTAMPTZ", "'2024-10-27 02:30:00+01'", "'2024-10-27 02:30:00+02'", {postgresql}, {postgresql}},
        {"TIMA", "TIMESTAMPTZ", "'2024-10-27 02:30:00+02'", "'2024-10-27 02:30:00+01'", {postgresql}, {postgresql}},
        {"TIMA", "TIMESTAMPTZ", "'2024-10-27 03:00:00.000001+01'", "'2024-10-27 03:00:00+01'", {postgresql}},
        {"TIMA", "TIMESTAMPTZ", "'2024-03-31 03:00:00+02'", "'2024-03-31 01:00:00+01'", {postgresql}},
        {"TEXT", "VARCHAR(9)", "'PÚMP'", "'pump '", {mariadb}, {}, false},
        {"TEXT", "VARCHAR(9) COLLATE NOCASE", "'PUMP'", "'pump'", {sqlite}, {}, false},
        {"TEXT", "BIT(9)", "262", "0", {mariadb}},
        {"TEXT", "TEXT", "''", "NULL", {postgresql}},
        {"TEXT", "TEXT", "'" + text + "a'", "'" + text + "b'", {postgresql}, {}, false},
        {"TEXT", "TEXT", R"('Úsek '' \ ? {fn}')", "'Úsek'", {postgresql}},
        {"TEXT", "CHAR(6)", "'ab'", "'b'", {postgresql}},
        {"TEXT", "BOOLEAN", "true", "false", {postgresql}},
        {"TEXT", "UUID", "'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'", "'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a12'", {postgresql}},
        {"TEXT", "BYTEA", R"('\xdeadbeef')", R"('\xdeadbeee')", {postgresql}},
        {"TEXT", "MONEY", "1234.5", "1234", {postgresql}},
        {"TEXT", "INTERVAL", "'1 day'", "'24:00:00'", {postgresql}, {}, false},
        {"TEXT", "JSON", R"('{"a": 1}')", R"('{"a":1}')", {postgresql}, {}, false},
    };
    if (is(postgresql))
        database.client("SELECT format('ALTER DATABASE %I SET timezone TO ''Europe/Berlin''', current_database()) \\gexec\n");

    struct Edited {
        std::string name, label;
        bool is_refused;
    };
    std::vector<Edited> tables;
    std::string creation, deletion, question;
    for (const Case& each : cases) {
        if (std::ranges::count(each.where, GetParam()) == 0) continue;
        for (const std::string keys : {"0", "1"}) {
            if (keys == "1" && !each.can_be_key) continue;
            const std::string name = "alike" + std::to_string(tables.size());
            tables.push_back(
                {name, each.kind + " " + each.type + " " + keys, std::ranges::count(each.refused, GetParam()) != 0});
            creation += "CREATE TABLE " + name + " (hidden INTEGER, v " + each.type + ", n INTEGER); INSERT INTO " + name +
                        " VALUES (1, " + each.value + ", 0), (2, " + each.other + ", 0);";
            deletion += "DELETE FROM " + name + " WHERE hidden = 1; UPDATE " + name + " SET n = 7;";
            question += "SELECT '" + tables.back().label + "', hidden, n FROM " + name + " ORDER BY hidden;";
            run("structure S" + name + " v:" + each.kind + " n:INT");
            run("table " + name + " PLANT S" + name + " " + table(name) + " " + keys);
        }
    }
    database.client(creation);
    std::string edited, left;
    for (const Edited& each : tables) {
        run("browse b" + each.name + " " + each.name + " 5 edit");
        EXPECT_EQ(brief("set_cell b" + each.name + " 1 2 (7)"), each.is_refused ? failed : "OK") << each.label;
        edited += each.label + (each.is_refused ? "|1|0\n" : "|1|7\n") + each.label + "|2|0\n";
        left += each.label + "|2|7\n";
    }
    EXPECT_EQ(database.client(question), edited);
    database.client(deletion);
    for (const Edited& each : tables) EXPECT_EQ(brief("remove_row b" + each.name + " 1"), failed) << each.label;
    EXPECT_EQ(database.client(question), left);
}

TEST_P(Browsers, AReadPageLeavesItsTransactionAlone) {
    create_items(5);
    expect_brief({{"begin t PLANT", "OK"},
                  {"insert ITEMS@t (10, 'ten')", "OK"},
                  {"pages p ITEMS@t 2 edit order id", "OK, 6 rows"},
                  {"page_read p 1", "OK: 1..2"},
                  {"upsert ITEMS@t (2, 'two')", "OK"}, // the server refuses the first of its two statements
                  {"commit t", "OK"}});
    EXPECT_EQ(stored("id, name", "id = 2 OR id > 5"), "2|two\n10|ten\n");
}

TEST_F(BrowsersOfPostgreSQL, TheServerReadsWhatIsWritten) {
    const std::string text(9000, 'x'), uuid = "a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11";
    database.client("CREATE TABLE odd (id INTEGER PRIMARY KEY, n NUMERIC(10,2), t TIME, u UUID, x TEXT);"
                    "INSERT INTO odd VALUES (1, 1, '01:02:03');");
    run("structure ODD id:INT n:REAL t:TEXT u:TEXT x:TEXT");
    run("table ODDS PLANT ODD public.odd");
    run("browse b ODDS 4 edit");
    expect_brief({{"set_cell b 1 2 (2.675)", "OK"},
                  {"set_cell b 1 3 ('noon')", failed},
                  {"set_cell b 1 4 ('" + uuid + "')", "OK"},
                  {"set_cell b 1 5 ('" + text + "')", "OK"}});
    EXPECT_EQ(database.client("SELECT * FROM odd;"), "1|2.68|01:02:03|" + uuid + "|" + text + "\n");
}

TEST_F(BrowsersOfPostgreSQL, AnEditThatIsRefusedAtItsCommitSaysWhy) {
    create_items(2);
    database.client("CREATE TABLE parts (item BIGINT CONSTRAINT owner REFERENCES items DEFERRABLE INITIALLY DEFERRED);"
                    "INSERT INTO parts VALUES (1);");
    run("browse b ITEMS 4 edit order id");
    for (const std::string request : {"remove_row b 1", "set_cell b 1 1 (7)", "delete ITEMS (1)", "commit t"}) {
        if (request == "commit t") expect_brief({{"begin t PLANT", "OK"}, {"delete ITEMS@t (1)", "OK"}});
        const std::string outcome = run(request).outcome;
        EXPECT_TRUE(outcome.starts_with(failed) && outcome.find("\"owner\"") != std::string::npos) << request << outcome;
    }
    EXPECT_EQ(stored("id"), "1\n2\n");
}

TEST_F(BrowsersOfPostgreSQL, AColumnMayHaveAQuoteInItsName) {
    database.client(R"(CREATE TABLE pipes (id INTEGER, "3/4""" INTEGER); INSERT INTO pipes VALUES (1, 1);)");
    run("structure PIPE id:INT 3/4\":INT");
    run("table PIPES PLANT PIPE public.pipes");
    run("browse b PIPES 4 edit");
    expect({{"set_cell b 1 2 (7)", "OK"}, {"add_row b (2, 8)", "OK"}});
    EXPECT_EQ(database.client("SELECT * FROM pipes ORDER BY id;"), "1|7\n2|8\n");
}

TEST_P(BrowsersOfServers, ATransactionIsToldOfARowThatAnotherHasDeleted) {
    create_items(3);
    run("begin t PLANT");
    if (is(Engine::mariadb)) { // By default, MariaDB 11.8 would roll back the transaction instead.
        run("connect in PLANT@t");
        expect({{"execute in SET innodb_snapshot_isolation = OFF", "OK, 0 rows"}});
    }
    expect_brief({{"pages p ITEMS@t 4 edit order id", "OK, 3 rows"}, {"page_read p 1", "OK: 1..3"}});
    database.client("DELETE FROM items WHERE id = 2;");
    expect_brief({{"page_update p 1 1 (1, 'one')", "OK"},
                  {"page_update p 1 1 (1, 'one')", "OK"},
                  {"page_update p 1 2 (2, 'two')", failed},
                  {"page_delete p 1 2", failed},
                  {"commit t", "OK"}});
    EXPECT_EQ(stored(), "1|one\n3|item 3\n");
}

TEST_F(BrowsersOfPostgreSQL, AViewIsEditedByStatements) {
    create_items(4);
    database.client("CREATE VIEW shown AS SELECT * FROM items WHERE id > 1;");
    run("table SHOWN PLANT ITEM public.shown");
    expect_brief({
        {"browse b SHOWN 2 edit order id", "editable, 3 = 0 + 2 + 1: 2..3"},
        {"set_cell b 1 2 ('two')", "OK"},
        {"remove_row b 2", "OK"},
        {"add_row b (5, 'five')", "OK"},
        {"next b", "3 = 2 + 1 + 0: 4..4"},
    });
    EXPECT_EQ(names("previous b"), "2|two\nNULL|NULL\n");
    EXPECT_EQ(stored(), "1|item 1\n2|two\n4|item 4\n5|five\n");
}

// The rule of this view returns no rows, so the program's UPDATE must not ask for any.
TEST_F(BrowsersOfPostgreSQL, AViewWithRulesIsEditedWithoutKeys) {
    create_items(2);
    database.client("CREATE VIEW shown AS SELECT id, name FROM items;"
                    "CREATE RULE changing AS ON UPDATE TO shown DO INSTEAD UPDATE items SET name = NEW.name WHERE id = OLD.id;"
                    "CREATE VIEW above AS SELECT * FROM shown;");
    run("begin t PLANT");
    for (const std::string name : {"shown", "above"}) {
        run("table " + name + " PLANT ITEM public." + name + " 0");
        run("pages p " + name + "@t 4 edit order id");
        expect({{"page_update p 1 2 (2, '" + name + "')", "OK"},
                {"page_update p 1 2 (2, '" + name + " again')", "OK"},
                {"commit t", "OK"}});
        EXPECT_EQ(stored(), "1|item 1\n2|" + name + " again\n");
    }
}

TEST_F(BrowsersOfPostgreSQL, RowsWithoutKeysAreEditedWhateverTheirTypes) {
    database.client("CREATE TABLE odd (a json, b char(6), c boolean, d real, e timestamptz, f inet, g numeric(6,2), h int,"
                    " i date, j timestamp, k timestamptz);"
                    "INSERT INTO odd VALUES ('{\"a\": 1}', 'ab', true, 0.1, '2024-01-02 03:04:05.123456', '10.0.0.1', 1.5, 0,"
                    " 'infinity', 'infinity', '-infinity');"
                    "CREATE FUNCTION count_up() RETURNS trigger LANGUAGE plpgsql AS 'BEGIN NEW.h = OLD.h + 1; RETURN NEW; END';"
                    "CREATE TRIGGER counting BEFORE UPDATE ON odd FOR EACH ROW EXECUTE FUNCTION count_up();");
    run("structure ODD a:TEXT b:TEXT c:TEXT d:REAL e:TIMA f:TEXT g:INT h:INT i:TEXT j:TEXT k:TEXT");
    run("table ODDS PLANT ODD public.odd 0");
    run("browse b ODDS 4 edit");
    expect({{"set_cell b 1 2 ('cd')", "OK"}, {"set_cell b 1 4 (0.3)", "OK"}, {"set_cell b 1 4 (0.7)", "OK"}});
    EXPECT_EQ(database.client("SELECT b, d, EXTRACT(microseconds FROM e), g, h, i, j, k FROM odd;"),
              "cd    |0.7|5123456|1.50|3|infinity|infinity|-infinity\n");
}

// Both edits arrive after the table has got other keys, and before the page that was read with them has been sent.
TEST_F(BrowsersOfPostgreSQL, ANewRowNeedsNoKeysOfTheOldPage) {
    create_items(2);
    run("browse b ITEMS 9 edit where (SELECT 1 FROM pg_sleep(0.3)) = 1 order id"); // so that a refresh takes some time
    run("table ITEMS PLANT ITEM public.items 1,2");
    run("defined");
    const auto send = [&](auto request) {
        const std::int32_t number = stand_in::number_of(request) = stand_in::next_request();
        kernel.send(request);
        return number;
    };
    m::db::CREFRESHTAB change;
    change.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
    const std::int32_t refresh = send(change);
    m::o::DBSNV edit;
    edit.ConnectId = words.number("b");
    edit.Row = 1;
    edit.Action = m::o::TBROWSEREDIT::DELETE;
    const std::int32_t removal = send(edit);
    std::string row = "(3, 'item 3', 0.5, NULL)";
    edit.Action = m::o::TBROWSEREDIT::INSERT;
    edit.value = stand_in::next_rows(row);
    const std::int32_t insertion = send(edit);
    const auto answer = [&](std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); };
    EXPECT_EQ(answer(refresh), "OK");
    EXPECT_EQ(answer(removal), no_row);
    EXPECT_EQ(answer(insertion), "OK");
    EXPECT_EQ(stored("id"), "1\n2\n3\n");
    run("refreshed b");
}

// SQLite treats an unknown column name as a text, unless the name is quoted in the right way.
TEST_P(Browsers, ARenamedColumnIsMissed) {
    create_items(2);
    expect_brief({{"read ITEMS (1)", "OK: 1..1"}, {"browse b ITEMS 2 edit", "editable, 2 = 0 + 2 + 0: 1..2"}});
    database.client("ALTER TABLE items RENAME COLUMN name TO label;");
    for (const char* const request : {"read ITEMS", "update ITEMS (1, 'x', 0, NULL)", "insert ITEMS (3, 'x', 0, NULL)"})
        EXPECT_EQ(brief(request), failed) << request;
    EXPECT_EQ(brief("pages p ITEMS 2"), failed);
    EXPECT_EQ(names("refresh b 1 2"), "");
    database.client("ALTER TABLE items RENAME COLUMN id TO number;");
    EXPECT_EQ(brief("delete ITEMS (1)"), failed);
    EXPECT_EQ(stored("number, label"), "1|item 1\n2|item 2\n");
}

TEST_P(Browsers, NamesMayHaveAnyLetter) {
    const std::string quote = is(Engine::mariadb) ? "`" : "\"";
    std::string columns = "id INTEGER PRIMARY KEY";
    for (const std::string name : {"l'eau", "ok?"}) columns += ", " + quote + name + quote + " INTEGER";
    database.client("CREATE TABLE odd (" + columns + ");");
    run("structure ODD id:INT l'eau:INT ok?:INT");
    run("table ODDS PLANT ODD " + table("odd"));
    expect({{"insert ODDS (1, 2, 3)", "OK"}, {"update ODDS (1, 5, 6)", "OK"}, {"read ODDS (1)", "OK\n1|5|6"}});
    expect_brief({{"browse b ODDS 2 edit", "editable, 1 = 0 + 1 + 0: 1..1"}, {"set_cell b 1 3 (8)", "OK"}});
    expect({{"read ODDS", "OK\n1|5|8"}});
}

TEST_P(Browsers, ARowWithoutKeysMayHaveManyColumns) {
    std::string columns = "c0 INTEGER", structure = "c0:INT", values = "0";
    for (int column = 1; column < 20; ++column) {
        const std::string name = "c" + std::to_string(column);
        columns += ", " + name + " VARCHAR(5)";
        structure += " " + name + ":TEXT";
        if (column < 19) values += ", 'é'";
    }
    database.client("CREATE TABLE wide (" + columns + "); INSERT INTO wide VALUES (" + values + ", 'a'), (" + values +
                    ", 'b');");
    run("structure WIDE " + structure);
    run("table WIDES PLANT WIDE " + table("wide") + " 0");
    run("browse b WIDES 4 edit order c19");
    expect({{"set_cell b 2 1 (7)", "OK"}});
    EXPECT_EQ(database.client("SELECT c0, c19 FROM wide ORDER BY c19;"), "0|a\n7|b\n");
}

TEST_F(BrowsersOfPostgreSQL, RowsOfChildTablesAreToldApart) {
    create_items(2);
    database.client("CREATE TABLE more () INHERITS (items); INSERT INTO more (id) VALUES (11), (12);"
                    "CREATE TABLE divided (LIKE items) PARTITION BY RANGE (id);"
                    "CREATE TABLE low PARTITION OF divided FOR VALUES FROM (0) TO (10);"
                    "CREATE TABLE high PARTITION OF divided FOR VALUES FROM (10) TO (20);"
                    "INSERT INTO divided SELECT * FROM items;");
    run("table DIVIDED PLANT ITEM public.divided");
    run("begin t PLANT");
    for (const std::string name : {"ITEMS", "DIVIDED"}) {
        expect_brief({{"pages p " + name + "@t 4 edit order id", "OK, 4 rows"},
                      {"page_delete p 1 2", "OK"},
                      {"page_update p 1 3 (13)", "OK"},
                      {"commit t", "OK"}});
        EXPECT_EQ(database.client("SELECT id FROM " + name + " ORDER BY id;"), "1\n12\n13\n") << name;
    }
}

TEST_P(Browsers, ConditionsOfReadersChangeNothing) {
    create_items(3);
    run("database PLANT " + database.data_source() + " NTC=1");
    run("table ITEMS PLANT ITEM " + table("items") + " 1 1");
    const std::string deletion = "; DELETE FROM items";
    expect_brief({
        {"browse b ITEMS 10 edit where id = 0" + deletion, "FATAL_ERROR"},
        {"browse b ITEMS 10 order id" + deletion, "FATAL_ERROR"},
        {"pages p ITEMS 10 where id = 0" + deletion, failed},
        {"browse b ITEMS 10 edit where name <> ';' order id", "read-only, 3 = 0 + 3 + 0: 1..3"},
        {"refresh b 1 10 where id = 0" + deletion, "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
    });
    EXPECT_EQ(stored("COUNT(*)"), "3\n");
    if (is(Engine::sqlite)) return;

    database.client("CREATE TABLE other (id INTEGER); INSERT INTO other VALUES (1);");
    database.client(is(Engine::postgresql)
                        ? "CREATE FUNCTION wipe() RETURNS INTEGER LANGUAGE SQL AS 'DELETE FROM other; SELECT 0';"
                        : "DELIMITER //\nCREATE FUNCTION wipe() RETURNS INTEGER BEGIN DELETE FROM other; RETURN 0; END//");
    run("connect script PLANT");
    const TemporaryDirectory files;
    const std::string requests[] = {"browse c ITEMS 10", "refresh b 1 10", "pages p ITEMS 10", "read ITEMS",
                                    "get_blob ITEMS name 0 " + files / "name"};
    for (const std::string& request : requests) {
        if (is(Engine::mariadb)) run("execute script SET autocommit = 1"); // the next request has the same connection
        run(request + " where id > wipe()");
    }
    expect_brief({{"refresh b 1 10 order id", "3 = 0 + 3 + 0: 1..3"}, {"select PLANT INT SELECT id FROM other", "OK: 1..1"}});
    EXPECT_EQ(database.client("SELECT id FROM other;"), "1\n");
}

// --- refreshes

TEST_P(Browsers, GetTheirPageAgainWhenTheTableHasChanged) {
    create_items(9);
    expect_brief({
        {"browse b ITEMS 3 (2) where id > #PAR# order id", "read-only, 7 = 0 + 3 + 4: 3..5"},
        {"last b", "7 = 4 + 3 + 0: 7..9"},
        {"browse editor ITEMS 3 edit order id", "editable, 9 = 0 + 3 + 6: 1..3"},
        {"auto_refresh editor off", ""},
        {"add_row editor (10, 'ten')", "OK"},
        {"refresh_all editor", ""},
        {"refreshed b", "8 = 4 + 3 + 1: 7..9"},
        {"pages p ITEMS 10 edit order id", "OK, 10 rows"},
        {"page_update p 1 8 (8, 'eight')", "OK"},
    });
    EXPECT_EQ(names("refreshed b"), "7|item 7\n8|eight\n9|item 9\n");
    expect_brief({
        {"begin t PLANT", "OK"},
        {"pages q ITEMS@t 10 edit order id", "OK, 10 rows"},
        {"page_delete q 1 3", "OK"},
        {"last b", "8 = 5 + 3 + 0: 8..10"},
        {"not_refreshed b", ""},
        {"commit t", "OK"},
        {"refreshed b", "7 = 5 + 2 + 0: 9..10"},
    });
    run("structure ITEM id:INT name:TEXT");
    EXPECT_EQ(run("refreshed b").text(), "7 = 5 + 2 + 0\n9|item 9\n10|ten");

    database.client("DELETE FROM items WHERE id > 7;");
    expect_brief({
        {"refresh_table ITEMS", "OK"},
        {"not_refreshed b", "4 = 1 + 3 + 0: 5..7"}, // the new page has come before the answer
        {"not_refreshed editor", ""},
    });
    database.client("DROP TABLE items;");
    expect_brief({{"refresh_table ITEMS", "OK"}, {"not_refreshed b", "4 = 1 + 3 + 0: 5..7"}});
}

TEST_F(BrowsersOfSQLite, DoNotFollowTheirTableToAnotherDatabase) {
    database.client("CREATE TABLE items (id INTEGER); INSERT INTO items VALUES (1);");
    const TestDatabase other(Engine::sqlite);
    other.client("CREATE TABLE items (id INTEGER, name VARCHAR(9));");
    run("browse b ITEMS 3");
    run("database OTHER " + other.data_source());
    run("table ITEMS OTHER ITEM items");
    expect_brief({{"refresh b 1 3", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
                  {"end_browser b", ""},
                  {"insert ITEMS (2, 'two')", "OK"}});
    EXPECT_EQ(other.client("SELECT * FROM items;"), "2|two\n"); // uses the columns of this database, not those of the first one
}

TEST_P(Browsers, OneAtATimeEditsATable) {
    create_items(1);
    expect_brief({
        {"browse failing ITEMS 3 edit where idd > 0", "FATAL_ERROR"},
        {"browse one ITEMS 3 edit", "editable, 1 = 0 + 1 + 0: 1..1"},
        {"browse two ITEMS 3 edit", "read-only, 1 = 0 + 1 + 0: 1..1"},
        {"browse failing ITEMS 3 edit where idd > 0", "FATAL_ERROR"},
        {"browse three ITEMS 3 edit where #empty#", "read-only, 0 = 0 + 0 + 0, not read"},
        {"set_cell one 1 1 (7)", "OK"},
        {"end_browser one", ""},
        {"refreshed two", "1 = 0 + 1 + 0: 7..7"}, // the edit of browser "one" had not been announced yet
        {"browse four ITEMS 3 edit where #empty#", "editable, 0 = 0 + 0 + 0, not read"},
        {"add_row four (8)", "OK"},
        {"remove_row four 1", no_row},
    });
    EXPECT_EQ(stored("id"), "7\n8\n");
}

// --- what the messages carry

TEST_F(BrowsersOfSQLite, AreAnsweredInTheirOwnForms) {
    create_items(3);
    run("table ITEMS PLANT ITEM items 1,2");
    run("read ITEMS"); // waits for the definition, which the next request could overtake because of its higher priority
    m::o::CGETDBP open;
    open.header = {.headerInt2 = 5, .dsTransId = {}, .transNr = 900'001, .priority = 12};
    open.User = 41;
    open.TableId = static_cast<std::uint32_t>(words.number("ITEMS"));
    open.access_mode = 2;
    open.TransactId = 900'002;
    kernel.send(open);
    for (const std::int32_t id : {900'002, 0}) {
        const auto envelope = kernel.wait_for<m::CPACKEDMESS>();
        EXPECT_EQ(std::tuple(envelope->destination_id, envelope->TID, envelope->header.priority), std::tuple(41u, id, 12u));
    }

    m::o::CDBPCTRL control;
    control.header = open.header;
    control.User = 41;
    control.TableId = open.TableId;
    control.ConnectId = open.TransactId;
    const auto page_after = [&](int command, std::int32_t number) {
        control.Control = static_cast<mess32::TLISTCOMMAND>(command);
        control.PageNr = number;
        kernel.send(control);
        return kernel.wait_for<m::o::DBNV>();
    };
    const auto structure = static_cast<std::uint32_t>(words.number("ITEM"));
    for (const std::int32_t number : {1, -1}) { // the second one is refused
        const auto page = page_after(5, number);
        EXPECT_EQ(std::tuple(page->header.headerInt2, page->header.priority, page->id, page->ConnectId),
                  std::tuple(5, number == 1 ? 12u : 10u, open.TableId, 900'002));
        EXPECT_EQ(std::string_view(page->key_columns), "1,2");
        EXPECT_EQ(std::pair(page->value.record().word, page->value.record().columns), std::pair(structure, 4));
    }
    EXPECT_EQ(std::string_view(kernel.wait_for<m::o::CERRCODERESP>()->object_name), "ITEMS");
    page_after(8, 1);
    EXPECT_EQ(kernel.wait_for<m::o::CERRCODERESP>()->Error, mess32::TRESULTCODE::COMMAND_NOT_ACCEPT);

    m::o::DBSNV edit;
    edit.header = open.header;
    edit.ConnectId = open.TransactId;
    edit.Row = 1;
    edit.Action = m::o::TBROWSEREDIT::DELETE;
    kernel.send(edit); // without a request number, so there is no answer
    edit.Row = 2;
    EXPECT_EQ(ask(kernel, edit).message->header.transNr, 900'001u);
    edit.Row = 3;
    for (const int action : {0, 2, 3}) { // the first two have no row of values
        edit.Action = static_cast<m::o::TBROWSEREDIT>(action);
        EXPECT_EQ(stand_in::outcome_of(*ask(kernel, edit).message), "TR_ERROR COMMAND_NOT_ACCEPT") << action;
    }

    run("pages p ITEMS 10 edit");
    m::db::CPG_CTRLMSG change;
    change.Handle = words.number("p");
    change.pageNr = change.rowInPage = 1;
    change.rowValue = global::TUNIVAL(global::TUNIVALKIND::REC); // belongs to another structure
    for (const auto& [operation, outcome] :
         {std::pair(1, "TR_ERROR QLN_SEQUENCE_ERROR"), std::pair(2, "TR_ERROR QLN_SEQUENCE_ERROR"),
          std::pair(5, "TR_ERROR COMMAND_NOT_ACCEPT"), std::pair(4, "OK")}) {
        change.operation = static_cast<m::db::TDBOPERATION>(operation);
        EXPECT_EQ(stand_in::outcome_of(*ask(kernel, change).message), outcome) << operation;
    }
    EXPECT_EQ(kernel.wait_for<m::o::DBNV>()->header.transNr, 900'001u); // the last change has refreshed the browser
    EXPECT_EQ(stored("id"), "3\n");
}

// The definition of a table contains two descriptions of it.
TEST_F(BrowsersOfSQLite, AreToldWhatTheirTableIs) {
    create_items(1);
    m::d::CDB_TABLEMSG definition;
    definition.table.structure_id = static_cast<std::uint32_t>(words.number("ITEM"));
    definition.table.table_name = "items";
    definition.table.access_right = 2;
    sqlrec32::TOBJITEMDATA& item = definition.object.item;
    item.object_id = static_cast<std::uint32_t>(words.number("ITEMS"));
    item.database_id = static_cast<std::uint32_t>(words.number("PLANT"));
    item.object_name = "ITEMS";
    item.long_text = "All parts";
    item.short_text = "T";
    item.object_type = global::TOBJECTTYPE::NRRECORD;
    item.word_b = 77;
    mess32::TOBJBASEINFO expected;
    expected.object_id = item.object_id;
    expected.object_name = item.object_name;
    expected.long_text = item.long_text;
    expected.short_text = item.short_text;
    expected.object_type = item.object_type;
    expected.word_1 = item.word_b;

    mess32::TOBJBASEINFO& other = definition.object.info;
    other.object_id = 10;
    other.object_name = "N";
    other.long_text = "L";
    other.short_text = "I";
    other.word_1 = 11;
    other.word_2 = 12;
    other.byte_1 = 13;
    other.word_3 = 14;
    other.byte_2 = 15;
    other.element_count = 16;
    other.element_kind = 17;
    other.structure_reference = 18;
    other.word_4 = 19;
    kernel.send(definition);
    run("read ITEMS"); // waits for the definition

    m::o::CGETDBP open;
    open.TableId = item.object_id;
    open.PageSize = 10;
    open.TransactId = stand_in::next_request();
    kernel.send(open);
    const auto answer = kernel.wait_for<m::o::COBJOPENRESP>();
    expected.value = kernel.wait_for<m::o::DBNV>()->value;
    EXPECT_EQ(expected.value.record().elements.elements().size(), 4U);
    EXPECT_TRUE(answer->object == expected) << answer->Image();
}

// --- lost sessions and results

TEST_P(BrowsersOfServers, OutliveTheirSession) {
    create_items(30);
    run("database PLANT " + database.data_source() + " NTC=1");
    expect_brief({
        {"browse b ITEMS 5 edit (2) where id > #PAR# order id", "editable, 28 = 0 + 5 + 23: 3..7"},
        {"next b", "28 = 5 + 5 + 18: 8..12"},
        {"pages p ITEMS 10 edit order id", "OK, 30 rows"},
    });
    end_sessions();
    expect_brief({
        {"next b", "28 = 10 + 5 + 13: 13..17"},
        {"next b", "28 = 15 + 5 + 8: 18..22"},
        {"page_read p 1", is(Engine::postgresql) ? "OK: 1..10" : broken}, // its driver has already loaded all rows
        {"page_delete p 1 1", broken},
        {"pages p ITEMS 10 edit order id", "OK, 30 rows"},
        {"page_read p 1", "OK: 1..10"},
    });
    end_sessions();
    expect_brief({
        {"page_delete p 1 1", broken},
        {"page_read p 2", broken},
        {"page_insert p (50)", broken},
        {"set_cell b 1 2 ('lost')", broken},
        {"remove_row b 1", broken},
        {"add_row b (40, 'forty')", "OK"},
        {"remove_row b 1", "OK"}, // the page has not changed
        {"pages p ITEMS 10 edit order id", "OK, 30 rows"},
        {"page_read p 2", "OK: 11..21"},
    });
    end_sessions();
    expect_brief({
        {"remove_row b 2", failed},
        {"add_row b (41)", "OK"},
        {"remove_row b 2", broken}, // another row is in that place now
        {"previous b", "29 = 10 + 5 + 14: 13..17"},
    });
    end_sessions();
    expect_brief({{"refresh_table ITEMS", "OK"}, {"not_refreshed b", "29 = 10 + 5 + 14: 13..17"}});
    EXPECT_EQ(stored("id", "id > 16 AND id NOT BETWEEN 21 AND 30"), "17\n19\n20\n40\n41\n");
}

TEST_P(BrowsersOfServers, AResultWithUncommittedEditsMayGoAfterItsSession) {
    create_items(4);
    const std::string connect = "pages p ITEMS@t 3 edit order id";
    expect_brief({{"begin t PLANT", "OK"},
                  {connect, "OK, 4 rows"},
                  {"page_update p 1 2 (2, 'kept')", "OK"},
                  {connect, "OK, 4 rows"},
                  {"page_delete p 1 3", "OK"},
                  {"close p", ""},
                  {"commit t", "OK"}});
    int number = 0;
    for (const std::string end : {"pages p1 ITEMS@t 3 edit order id", "close p2", "close t"}) {
        SCOPED_TRACE(end);
        const std::string p = "p" + std::to_string(++number);
        const std::string fresh = "PLANT_" + p; // its pool has no session that has been ended
        run("database " + fresh + " " + database.data_source());
        run("table ITEMS " + fresh + " ITEM " + table("items"));
        expect_brief({{"begin t " + fresh, "OK"},
                      {"pages " + p + " ITEMS@t 3 edit order id", "OK, 3 rows"},
                      {"page_update " + p + " 1 1 (1, 'lost')", "OK"}});
        end_sessions();
        run(end);
        EXPECT_NE(brief("commit t"), "OK");
    }
    EXPECT_EQ(stored(), "1|item 1\n2|kept\n4|item 4\n");
}

// With the setting UseDeclareFetch, the driver would leave the rows on the server, and end the process when it cannot fetch
// them.
TEST_F(BrowsersOfPostgreSQL, TheProgramOutlivesASessionThatEndsInTheMiddleOfAResult) {
    create_items(900);
    database.client(
        "CREATE FUNCTION die(id BIGINT) RETURNS BIGINT LANGUAGE plpgsql AS $$ BEGIN"
        "  IF id = 700 THEN PERFORM pg_terminate_backend(pg_backend_pid()), pg_sleep(60); END IF; RETURN id; END $$;"
        "CREATE VIEW deadly AS SELECT die(id) AS id, name FROM items;");
    run("database PLANT " + database.data_source_with("UseDeclareFetch=1\n") + " NTC=1");
    run("table DEADLY PLANT ITEM public.deadly");
    expect_brief({{"select PLANT INT SELECT id FROM deadly", broken},
                  {"read DEADLY where id > 0", broken},
                  {"browse b DEADLY 10", "FATAL_ERROR"},
                  {"pages p DEADLY 10", failed},
                  {"browse b ITEMS 10 order id", "read-only, 900 = 0 + 10 + 890: 1..10"}});
    const std::string log = quillon.log(), warning = "UseDeclareFetch is not used";
    EXPECT_EQ(log.find(warning), log.rfind(warning));
    EXPECT_NE(log.find(warning), std::string::npos) << log;
}
