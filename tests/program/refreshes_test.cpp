// Refreshes of browsers, and the edits that meet them. The tests keep the connection of the browsers busy, so that they know in
// which order the requests are executed.
#include <map>
#include <string>

#include "messages/m-o/browser.h"
#include "tests/kernel/rows_text.h"
#include "tests/program/browser_run.h"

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
        held_[lock] = send(statement);
    }
    void let_go(const std::string& lock = "1") {
        run("commit t" + lock);
        EXPECT_EQ(answer(held_.at(lock)), "OK, 1 rows");
    }

    // Sends a request and returns its number, without waiting for the answer.
    template <class Request>
    std::int32_t send(Request request) {
        const std::int32_t number = stand_in::number_of(request) = stand_in::next_request();
        kernel.send(request);
        return number;
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }

    std::int32_t announce_change() {
        m::db::CREFRESHTAB change;
        change.DbTableId = static_cast<std::uint32_t>(words.number("ITEMS"));
        return send(change);
    }

private:
    std::map<std::string, std::int32_t> held_;
};
INSTANTIATE_TEST_SUITE_P(Databases, Refreshes, testing::ValuesIn(engines), engine_name);

struct RefreshesOnServers : Refreshes {};
INSTANTIATE_TEST_SUITE_P(Databases, RefreshesOnServers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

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
