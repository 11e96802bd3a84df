// Refreshes of browsers, and the edits that meet them. The tests keep the connection of the browsers busy, so that they know in
// which order the requests are executed.
#include <chrono>
#include <map>
#include <string>
#include <thread>
#include <vector>

#include "messages/m-o/browser.h"
#include "tests/kernel/rows_text.h"
#include "tests/program/browser_run.h"
#include "tests/program/statement_gate.h"
#include "tests/support/eventually.h"
#include "values/global/record.h"

namespace {

using m::o::TBROWSEREDIT;

class Refreshes : public BrowserRun, public testing::WithParamInterface<Engine> {
protected:
    Refreshes() : BrowserRun(GetParam()) {
        run("database PLANT " + database.data_source() + " NTC=1;BRC=0"); // one connection for requests outside transactions
        database.client("CREATE TABLE held (id INTEGER PRIMARY KEY, n INTEGER);"
                        "INSERT INTO held VALUES (1, 0), (2, 0), (3, 0);");
        run("connect script PLANT");
    }

    // The later requests on that connection wait until `let_go`. Until then, the handle "in1" can change the tables; its
    // changes are committed before the requests are executed. The servers can hold several of these locks at the same time.
    void hold(const std::string& lock = "1") {
        const std::string change = "UPDATE held SET n = n + 1 WHERE id = " + lock;
        expect({{"begin t" + lock + " PLANT", "OK"},
                {"connect in" + lock + " PLANT@t" + lock, "OK"},
                {"execute in" + lock + " " + change, "OK, 1 rows"}});
        m::db::CSQL_EXECDIRECT statement;
        statement.Handle = words.number("script");
        statement.Statement = change;
        held[lock] = send(statement);
    }
    void let_go(const std::string& lock = "1") {
        run("commit t" + lock);
        EXPECT_EQ(answer(held.at(lock)), "OK, 1 rows");
    }

    // Sends a request and returns its number, without waiting for the answer.
    template <class Request>
    std::int32_t send(Request request) {
        const std::int32_t number = stand_in::number_of(request) = stand_in::next_request();
        kernel.send(request);
        return number;
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }

    // Send an edit of the browser "b".
    std::int32_t remove(std::int32_t row) { return edit(TBROWSEREDIT::DELETE, row, 0, {}); }
    std::int32_t set(std::int32_t row, std::int32_t column, std::string value) {
        return edit(TBROWSEREDIT::UPDATE, row, column, global::Rec_Get_Element(stand_in::next_rows(value), 1, 1));
    }
    std::int32_t edit(TBROWSEREDIT action, std::int32_t row, std::int32_t column, const global::TUNIVAL& value) {
        m::o::DBSNV request;
        request.ConnectId = words.number("b");
        request.Action = action;
        request.Row = row;
        request.Col = column;
        request.value = value;
        return send(request);
    }
    // The answers to these edits, each with a line end.
    std::string answers(std::initializer_list<std::int32_t> edits) {
        std::string text;
        for (const std::int32_t number : edits) text += answer(number) + "\n";
        return text;
    }

    std::int32_t announce_change() {
        m::db::CREFRESHTAB change;
        change.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
        return send(change);
    }

    std::map<std::string, std::int32_t> held; // the request that waits for each lock
};
INSTANTIATE_TEST_SUITE_P(Databases, Refreshes, testing::ValuesIn(engines), engine_name);

struct RefreshesOnServers : Refreshes {};
INSTANTIATE_TEST_SUITE_P(Databases, RefreshesOnServers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

struct RefreshesOnPostgresql : Refreshes {};
INSTANTIATE_TEST_SUITE_P(Databases, RefreshesOnPostgresql, testing::Values(Engine::postgresql), engine_name);

} // namespace

// If a table changes faster than its browsers can be refreshed, each browser needs only one more refresh.
TEST_P(RefreshesOnServers, DoNotPileUp) {
    create_items(3);
    run("browse b ITEMS 3 order id");
    hold("1");
    const std::int32_t first = announce_change();
    hold("2");
    const std::int32_t second = announce_change(); // waits behind the refresh for the first change, and needs none of its own
    let_go("1");
    answer(first);
    EXPECT_NE(run("not_refreshed b").outcome, "");
    hold("3");
    const std::int32_t third = announce_change();
    let_go("2");
    answer(second);
    const std::int32_t fourth = announce_change();
    let_go("3");
    answer(third);
    answer(fourth);
    EXPECT_NE(run("not_refreshed b").outcome, "");
    EXPECT_EQ(run("not_refreshed b").outcome, "");
}

// Otherwise the pages would fill the queue to the kernel, and the answers to everybody would wait behind them.
TEST_P(Refreshes, DoNotPileUpBeforeASlowNetwork) {
    create_items(100);
    database.client("UPDATE items SET name = '" + std::string(3000, 'x') + "';");
    run("browse b ITEMS 100 order id");
    run("read_slowly 100000"); // one page in three seconds
    constexpr int changes = 40;
    std::vector<std::int32_t> requests;
    for (int change = 1; change <= changes; ++change) {
        const std::string number = std::to_string(change);
        database.client("UPDATE items SET level = " + number + " WHERE id = 100;");
        requests.push_back(announce_change());
        m::db::CSQL_EXECDIRECT next; // on the same connection, so it is executed after the refresh
        next.Handle = words.number("script");
        next.Statement = "UPDATE held SET n = " + number + " WHERE id = 1";
        requests.push_back(send(next));
        const auto is_stored = [&] { return database.client("SELECT n FROM held WHERE id = 1;") == number + "\n"; };
        ASSERT_TRUE(eventually(is_stored));
    }
    run("read_slowly 0");
    for (const std::int32_t request : requests) EXPECT_TRUE(answer(request).starts_with("OK"));
    int pages = 1;
    while (run("refreshed b").rows.back().at(2) != std::to_string(changes)) ++pages;
    EXPECT_LT(pages, changes / 2) << "more than the buffers of the network can take";
    while (!run("not_refreshed b").rows.empty()) { // the last change can be announced just after it was read
    }
}

// The table request refreshes the browser, too, so its page is still on the way when the second refresh comes.
TEST_P(Refreshes, FollowEachOtherAtOnceOverAFastNetwork) {
    create_items(100);
    database.client("UPDATE items SET name = '" + std::string(300, 'x') + "';");
    run("browse b ITEMS 100 order id");
    const auto late_changes = [&] {
        int late = 0;
        for (int change = 0; change < 40; ++change) {
            const auto start = std::chrono::steady_clock::now();
            expect({{"update ITEMS (1, 'changed', 1.5, NULL)", "OK"}});
            EXPECT_EQ(answer(announce_change()), "OK");
            if (std::chrono::steady_clock::now() - start > std::chrono::milliseconds(200)) ++late;
        }
        return late;
    };
    int late = late_changes();
    // If each waited for its turn, nearly all would be late in every attempt. A busy machine is late now and then.
    for (int attempt = 1; attempt < 6 && late >= 8; ++attempt) late = late_changes();
    EXPECT_LT(late, 8);
    while (!run("not_refreshed b").rows.empty()) {
    }
}

// A client that asks for a refresh may use what the operator sees as soon as it has the answer.
TEST_P(Refreshes, AreAnsweredAfterThePageOverASlowNetwork) {
    create_items(400);
    database.client("UPDATE items SET name = '" + std::string(6000, 'x') + "';");
    run("browse b ITEMS 400 order id");
    run("read_slowly 5000000"); // two pages in a second
    std::vector<std::int32_t> requests;
    for (int change = 1; change <= 8; ++change) {
        database.client("UPDATE items SET level = " + std::to_string(change) + " WHERE id = 400;");
        requests.push_back(announce_change());
    }
    EXPECT_EQ(answer(requests.back()), "OK");
    std::string level;
    for (stand_in::Reply page = run("not_refreshed b"); !page.rows.empty(); page = run("not_refreshed b"))
        level = page.rows.back().at(2);
    EXPECT_EQ(level, "8");
    run("read_slowly 0");
    requests.pop_back();
    for (const std::int32_t request : requests) EXPECT_EQ(answer(request), "OK");
}

// The rows of the first page are selected before others know the browser.
TEST_P(RefreshesOnPostgresql, ReachABrowserThatIsBeingOpened) {
    create_items(3);
    const StatementGate gate(database);
    m::db::CREFRESHTAB change;
    change.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
    const std::jthread other([&] {
        EXPECT_TRUE(eventually([&] {
            return database.client("SELECT 1 FROM pg_stat_activity WHERE state = 'active' AND pid <> pg_backend_pid() "
                                   "AND query LIKE '%wait_for_gate%';") != "";
        }));
        database.client("INSERT INTO items VALUES (4, 'late', 0.5, NULL);");
        answer(send(change));
        gate.open();
    });
    EXPECT_EQ(run("browse b ITEMS 9 where wait_for_gate() = 1 order id").rows.size(), 3U);
    EXPECT_EQ(run("refreshed b").rows.size(), 4U);
}

TEST_P(Refreshes, StopWhenTheBrowserWantsNoMore) {
    create_items(3);
    run("browse b ITEMS 3 order id");
    hold();
    run("auto_refresh b off");
    const std::int32_t change = announce_change();
    let_go();
    EXPECT_EQ(answer(change), "OK");
    EXPECT_EQ(run("not_refreshed b").outcome, "");
}

// --- edits that arrive before the new page was sent, and are executed after that

TEST_P(Refreshes, LeaveAnEditTheRowThatItsOperatorHasSeen) {
    for (const std::string keys : {"1", "0"}) {
        SCOPED_TRACE(keys);
        create_items(5);
        run("table ITEMS PLANT ITEM " + table("items") + " " + keys);
        run("browse b ITEMS 5 edit order id");
        expect_brief({{"remove_row b 1", "OK"}, {"set_cell b 5 1 (50)", "OK"}});
        hold();
        run("execute in1 INSERT INTO items VALUES (0, 'item 0', 0.5, '" + time + "')");
        run("execute in1 DELETE FROM items WHERE id = 3");
        const std::int32_t change = announce_change();
        const auto changed = {set(4, 1, "(40)"), set(4, 2, "('forty')"), set(5, 2, "('fifty')"), remove(2)};
        const auto refused = {set(1, 2, "('deleted before')"), remove(2), remove(3), remove(6)};
        let_go();
        answer(change);
        EXPECT_EQ(answers(changed), "OK\nOK\nOK\nOK\n");
        EXPECT_EQ(answers(refused), no_row + "\n" + no_row + "\n" + no_row + "\n" + no_row + "\n");
        EXPECT_EQ(stored(), "0|item 0\n40|forty\n50|fifty\n");

        EXPECT_EQ(brief("refreshed b"), "4 = 0 + 4 + 0: 0..50");
        EXPECT_EQ(run_when_seen("set_cell b 1 2 ('zero')").outcome, "OK");
        expect_brief({{"remove_row b 2", no_row}, {"remove_row b 3", "OK"}});
        EXPECT_EQ(stored(), "0|zero\n50|fifty\n");
        run("end_browser b");
        database.client("DROP TABLE items;");
    }
}

// The driver delivers different values, although they look the same on the page.
TEST_P(Refreshes, GiveAnEditNoRowThatOnlyLooksTheSame) {
    database.client("CREATE TABLE items (id VARCHAR(9) PRIMARY KEY, name VARCHAR(9));"
                    "INSERT INTO items VALUES ('007', 'seen'), ('7', 'other');");
    EXPECT_EQ(names("browse b ITEMS 1 edit order id"), "7|seen\n");
    hold();
    run("execute in1 DELETE FROM items WHERE id = '007'");
    const std::int32_t change = announce_change();
    const std::int32_t edit = remove(1);
    let_go();
    answer(change);
    EXPECT_EQ(answer(edit), no_row);
    EXPECT_EQ(names("refreshed b"), "7|other\n");
    EXPECT_EQ(stored(), "7|other\n");
}

TEST_P(RefreshesOnServers, LeaveAnEditItsRowAfterTheLossOfTheSession) {
    create_items(4);
    run("browse b ITEMS 4 edit order id");
    hold();
    database.client("DELETE FROM items WHERE id = 1;");
    const std::int32_t change = announce_change();
    const auto edits = {set(2, 2, "('two')"), remove(3), remove(1)};
    run("ping 0"); // waits until they have arrived
    end_sessions();
    EXPECT_NE(answer(held.at("1")), "OK, 1 rows");
    answer(change);
    EXPECT_EQ(answers(edits), "OK\nOK\n" + no_row + "\n");
    EXPECT_EQ(stored(), "2|two\n4|item 4\n");
    run("refreshed b");
}

TEST_P(Refreshes, AreFollowedByCommandsWhosePageTheNextEditMeans) {
    create_items(6);
    run("browse b ITEMS 2 edit order id");
    hold();
    run("execute in1 DELETE FROM items WHERE id = 1");
    const std::int32_t change = announce_change();
    const std::int32_t first = remove(2);
    m::o::CDBPCTRL command;
    command.ConnectId = words.number("b");
    command.Control = mess32::TLISTCOMMAND::NEXTLST;
    kernel.send(command);
    const std::int32_t second = remove(1);
    let_go();
    answer(change);
    EXPECT_EQ(answers({first, second}), "OK\nOK\n");
    EXPECT_EQ(stored("id"), "3\n5\n6\n");
    EXPECT_EQ(brief("refreshed b"), "5 = 0 + 2 + 3: 2..3");
    EXPECT_EQ(kernel.wait_for<m::o::DBNV>()->rows_before, 2);
}

TEST_P(Refreshes, EndTheMeaningOfAnEditIfTheColumnsHaveChanged) {
    database.client("CREATE TABLE items (id INTEGER, low INTEGER, high INTEGER); INSERT INTO items VALUES (1, 10, 90);");
    run("structure ITEM id:INT low:INT high:INT");
    run("browse b ITEMS 2 edit");
    hold();
    run("structure ITEM id:INT high:INT low:INT");
    run("read ITEMS@t1"); // waits for the definition, which the edits could overtake
    std::string row = "(2, 20, 80)";
    const auto edits = {set(1, 2, "(11)"), edit(TBROWSEREDIT::INSERT, 0, 0, stand_in::next_rows(row))};
    let_go();
    EXPECT_EQ(answers(edits), no_row + "\n" + no_row + "\n");
    EXPECT_EQ(stored("*"), "1|10|90\n");
    run("refreshed b");
    EXPECT_EQ(run_when_seen("set_cell b 1 2 (91)").outcome, "OK");
    EXPECT_EQ(stored("*"), "1|10|91\n");
}

// The page shows the times in the system's own form, so after the change, another row shows the old time.
TEST_P(Refreshes, GiveAnEditNoOtherRowAfterAChangeOfTheTimeZone) {
    const auto store_times_in = [&](std::int32_t zone) {
        stand_in::define(kernel, stand_in::Database{.id = static_cast<std::uint32_t>(words.number("PLANT")),
                                                    .name = "PLANT",
                                                    .data_source = database.data_source(),
                                                    .parameters = "NTC=1;BRC=0",
                                                    .utc_offset = zone});
    };
    create_items(4);
    for (const char id : {'1', '2', '3', '4'})
        database.client(std::string("UPDATE items SET taken = '2024-07-02 0") + id + ":00:00' WHERE id = " + id + ";");
    run("table ITEMS PLANT ITEM " + table("items") + " 4"); // the key is the time
    store_times_in(1);
    run("read ITEMS"); // waits for the definition, which the browser could overtake
    std::string two = run("browse b ITEMS 10 edit order id").rows.at(1).at(3);
    for (const std::int32_t zone : {2, 3}) {
        if (zone == 3) {
            EXPECT_EQ(run_when_seen("set_cell b 2 4 (" + two + ")").outcome, "OK");
        }
        hold();
        store_times_in(zone);
        run("read ITEMS@t1");
        const std::int32_t change = announce_change();
        const std::int32_t edit = remove(2);
        let_go();
        answer(change);
        EXPECT_EQ(answer(edit), no_row);
        two = run("refreshed b").rows.at(1).at(3);
    }
    EXPECT_EQ(stored("id"), "1\n2\n3\n4\n");
}
