// When a client ends, everything that it has opened must end, too: no transaction, handle or mark stays. No change is announced
// twice.
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "messages/m-o/browser.h"
#include "messages/m-o/notices.h"
#include "messages/m-o/values.h"
#include "messages/m-registertabtrigger/table_triggers.h"
#include "tests/kernel/words/page_words.h"
#include "tests/program/database_run.h"
#include "tests/program/statement_gate.h"
#include "tests/support/eventually.h"

namespace {

struct Ends : DatabaseRun {
    Ends() : DatabaseRun(Engine::postgresql) {
        run("database PLANT " + database.data_source() + " NTC=1;BRC=0"); // one connection for requests outside transactions
        database.client("CREATE TABLE items (id INTEGER PRIMARY KEY); CREATE TABLE others (id INTEGER PRIMARY KEY);");
        run("structure ITEM id:INT");
        run("table ITEMS PLANT ITEM " + table("items"));
        run("table OTHERS PLANT ITEM " + table("others"));
    }

    std::uint32_t id(const std::string& name) const { return static_cast<std::uint32_t>(words.number(name)); }

    // Sends a request with the given number, without waiting for the answer.
    template <class Request>
    void ask_as(std::int32_t number, Request request) {
        stand_in::number_of(request) = number;
        kernel.send(request);
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }

    m::db::CSQL_EXECDIRECT statement(const std::string& handle, const std::string& text) const {
        m::db::CSQL_EXECDIRECT request;
        request.Handle = words.number(handle);
        request.Statement = text;
        return request;
    }
    m::db::CDB_CONNECTMSG connect_to(const std::string& table, std::int32_t transaction = 0) const {
        m::db::CDB_CONNECTMSG request;
        request.DbTableId = id(table);
        request.dbTransId = transaction;
        request.accessMode = stand_in::Table::writable;
        return request;
    }
    m::o::CGETDBP browser_of(const std::string& table, std::uint8_t access_mode) const {
        m::o::CGETDBP request;
        request.User = stand_in::browsing_user;
        request.TableId = id(table);
        request.PageSize = 5;
        request.access_mode = access_mode;
        return request;
    }

    // The requests that open a handle in the pool, except for those of browsers. Each function sends one with this number.
    std::map<std::string, std::function<void(std::int32_t)>> openings(const std::string& select_text) {
        m::db::CSQL_CONNECTMSG connect;
        connect.DbTableId = id("PLANT");
        m::db::CSQL_SELECTMSG select;
        select.DbTableId = id("PLANT");
        select.colKinds.push_back(global::TUNIVALKIND::INT);
        select.MaxRows = 1;
        select.Statement = select_text;
        m::db::CPG_CONNECTMSG pages;
        pages.DbTableId = id("OTHERS");
        pages.pgSize = 5;
        return {{"SQL connect", [=, this](std::int32_t number) { ask_as(number, connect); }},
                {"select", [=, this](std::int32_t number) { ask_as(number, select); }},
                {"table connect", [=, this](std::int32_t number) { ask_as(number, connect_to("OTHERS")); }},
                {"page connection", [=, this](std::int32_t number) { ask_as(number, pages); }}};
    }

    bool has_open_transactions() const {
        return database.client("SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND "
                               "state LIKE 'idle in transaction%';") != "0\n";
    }
    void expect_no_notice() {
        run("ping 0");
        EXPECT_EQ(kernel.next<m::registertabtrigger::CTABOPERATION>(), nullptr);
    }
};

} // namespace

TEST_F(Ends, ACommitTellsOfEachTableOnceAndDirectWritesLeaveNoHandle) {
    expect({{"trigger items ITEMS", "TAB_TRIGGER_INSTALLED"},
            {"trigger others OTHERS", "TAB_TRIGGER_INSTALLED"},
            {"begin t PLANT", "OK"},
            {"insert ITEMS@t (1)", "OK"},
            {"insert ITEMS@t (2)", "OK"},
            {"hark SHOW_HANDLE ITEMS", "TR_ERROR"},
            {"commit t", "OK"},
            {"notice items", "TAB_CHANGED"},
            {"commit t", "OK"}});
    expect_no_notice();

    // The commit announces the change once, whatever happens to the handle through which it was written.
    const auto take_over = [&](std::int32_t handle) {
        ask_as(handle, connect_to("OTHERS", words.number("t")));
        EXPECT_EQ(answer(handle), "OK");
    };
    const auto close = [&](std::int32_t handle) { stand_in::close(kernel, handle); };
    const auto close_and_open_another = [&](std::int32_t handle) {
        close(handle);
        take_over(handle);
    };
    int row = 3;
    for (const auto& end : std::initializer_list<std::function<void(std::int32_t)>>{take_over, close, close_and_open_another}) {
        expect({{"open h ITEMS@t", "OK"}, {"insert h (" + std::to_string(row++) + ")", "OK"}});
        end(words.number("h"));
        expect({{"commit t", "OK"}, {"notice items", "TAB_CHANGED"}});
        expect_no_notice();
    }
}

TEST_F(Ends, AnEndIsForAllThatWasAskedForUnderItsNumber) {
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    const std::int32_t transaction = words.number("t"), slow = stand_in::next_request(), insert = stand_in::next_request();
    ask_as(slow, statement("in", "SELECT pg_sleep(1)"));
    stand_in::close(kernel, transaction);
    m::db::CSTARTDBTRANSACTION again;
    again.DatabaseId = id("PLANT");
    ask_as(transaction, again);
    m::db::CDB_CTRLMSG write;
    write.ctrlData.DbTableId = id("ITEMS");
    write.ctrlData.bDbsOperation = true;
    write.ctrlData.dbTransId = transaction;
    write.ctrlData.operation = m::db::TDBOPERATION::DB_DELETE;
    write.ctrlData.Condition = "id = 0";
    ask_as(insert, write);
    stand_in::close(kernel, transaction);
    EXPECT_EQ(answer(slow).substr(0, 2), "OK");
    for (const std::int32_t request : {transaction, insert}) EXPECT_EQ(answer(request).substr(0, 8), "TR_ERROR");
    EXPECT_TRUE(eventually([&] { return !has_open_transactions(); }));

    expect({{"connect c PLANT", "OK"}, {"browse b ITEMS 5 edit", "editable, 0 = 0 + 0 + 0"}});
    ask_as(slow, statement("c", "SELECT pg_sleep(1)"));
    run("end_browser b");
    ask_as(words.number("b"), browser_of("ITEMS", 2));
    run("end_browser b");
    EXPECT_EQ(answer(slow).substr(0, 2), "OK");
    expect({{"browse next ITEMS 5 edit", "editable, 0 = 0 + 0 + 0"}});
}

// Nobody waits for such a request any more, and its work would delay all others.
TEST_F(Ends, WhatIsGivenUpBeforeItsTurnIsNotExecuted) {
    const StatementGate gate(database);
    expect({{"connect c PLANT", "OK"}});
    const std::int32_t busy = stand_in::next_request(), browser = stand_in::next_request();
    ask_as(busy, statement("c", "SELECT wait_for_gate()"));
    std::vector<std::int32_t> given_up;
    for (const auto& [name, open] : openings("INSERT INTO items VALUES (1) RETURNING id")) {
        given_up.push_back(stand_in::next_request());
        open(given_up.back());
    }
    ask_as(browser, browser_of("ITEMS", 2));
    for (const std::int32_t number : given_up) stand_in::close(kernel, number);
    stand_in::close(kernel, browser);
    // The number 0 is that of all who want no answer to a failure, so its end says nothing about one of them.
    openings("INSERT INTO items VALUES (2) RETURNING id").at("select")(0);
    stand_in::close(kernel, 0);
    for (const std::int32_t number : given_up) EXPECT_EQ(answer(number), "TR_ERROR OTHER_ERROR");
    EXPECT_EQ(kernel.wait_for<m::o::CERRCODERESP>()->Error, mess32::TRESULTCODE::OTHER_ERROR);
    gate.open();
    EXPECT_EQ(answer(busy).substr(0, 2), "OK");
    EXPECT_EQ(answer(0), "OK");
    EXPECT_EQ(database.client("SELECT id FROM items;"), "2\n");
}

TEST_F(Ends, WhoeverTakesAHandleOverGivesTheTableFree) {
    for (const auto& [name, open] : openings("SELECT 1")) {
        SCOPED_TRACE(name);
        expect({{"browse b ITEMS 5 edit", "editable, 0 = 0 + 0 + 0"}});
        const std::int32_t number = words.number("b");
        open(number);
        EXPECT_EQ(answer(number), "OK");
        stand_in::close(kernel, number);
        expect({{"browse next ITEMS 5 edit", "editable, 0 = 0 + 0 + 0"}, {"end_browser next", ""}});
    }
}

// A client can use a number again as soon as it has ended the handle, whatever the worker of the old handle is doing.
TEST_F(Ends, LeaveTheNumberFreeAtOnce) {
    const StatementGate gate(database);
    const auto opened_browser = [&](std::int32_t number) {
        ask_as(number, browser_of("ITEMS", 2));
        const auto opened = kernel.wait_for<m::CMESSAGE>([](const m::CMESSAGE& message) {
            return dynamic_cast<const m::o::COBJOPENRESP*>(&message) || dynamic_cast<const m::o::CERRCODERESP*>(&message);
        });
        const auto* const browser = dynamic_cast<const m::o::COBJOPENRESP*>(opened.get());
        if (browser) kernel.wait_for<m::o::DBNV>();
        return browser ? browser->access_mode : 0;
    };
    m::db::CSQL_CONNECTMSG connect;
    connect.DbTableId = id("PLANT");
    m::db::CPG_CONNECTMSG pages;
    pages.DbTableId = id("ITEMS");
    pages.pgSize = 5;
    const std::int32_t busy = stand_in::next_request(), waiting = stand_in::next_request(), late = stand_in::next_request();

    expect({{"connect c PLANT", "OK"},
            {"connect s PLANT", "OK"},
            {"open h ITEMS", "OK"},
            {"pages p ITEMS 5", "OK, 0 rows"},
            {"browse b ITEMS 5 edit", "editable, 0 = 0 + 0 + 0"}});
    ask_as(busy, statement("c", "SELECT wait_for_gate()"));
    ask_as(waiting, connect); // it waits behind that statement when its client ends
    for (const char* name : {"s", "h", "p", "b"}) stand_in::close(kernel, words.number(name));
    stand_in::close(kernel, waiting);
    EXPECT_EQ(answer(waiting), "TR_ERROR OTHER_ERROR");

    run("database PLANT " + database.data_source() + " NTC=3;BRC=0");
    const auto open_again = [&](std::int32_t number, auto request) {
        ask_as(number, request);
        return answer(number);
    };
    EXPECT_EQ(open_again(words.number("s"), connect_to("ITEMS")), "OK");
    EXPECT_EQ(open_again(words.number("h"), connect), "OK");
    EXPECT_EQ(open_again(words.number("p"), pages), "OK");
    EXPECT_EQ(open_again(waiting, connect), "OK");
    EXPECT_EQ(opened_browser(words.number("b")), 2) << "the table is free, too";

    // The late end of the old handles changes nothing for the new ones.
    gate.open();
    EXPECT_EQ(answer(busy).substr(0, 2), "OK");
    ask_as(late, statement("c", "SELECT 1"));
    EXPECT_EQ(answer(late).substr(0, 2), "OK");
    expect({{"browse other ITEMS 5 edit", "read-only, 0 = 0 + 0 + 0"}, {"execute h SELECT 1", "OK, 1 rows"}});
    for (const char* name : {"c", "s", "h", "p", "b", "other"}) stand_in::close(kernel, words.number(name));
    stand_in::close(kernel, waiting);
    EXPECT_TRUE(eventually([&] { return run("hark SHOW_HANDLE *").outcome == "TR_ERROR"; }));

    // The end of a database transaction is also the end of all handles that work in it.
    gate.shut();
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    ask_as(busy, statement("in", "SELECT wait_for_gate()"));
    stand_in::close(kernel, words.number("t"));
    EXPECT_EQ(open_again(words.number("in"), connect), "OK");
    gate.open();
    EXPECT_EQ(answer(busy).substr(0, 2), "OK");
    expect({{"execute in SELECT 1", "OK, 1 rows"}});
}

// With the option /KX, the process goes on when it loses its kernel. Nobody else can end what the clients of that kernel had
// open, and the clients of the next one may use the same numbers.
TEST_F(Ends, AllComeWithTheLossOfTheKernel) {
    m::CANSCONNECT offline_allowed = stand_in::accepting();
    offline_allowed.info.properties = "cmdlinearg.1=/KX";
    kernel.send(offline_allowed);
    expect({{"begin t PLANT", "OK"},
            {"connect in PLANT@t", "OK"},
            {"execute in INSERT INTO items VALUES (1)", "OK, 1 rows"},
            {"browse b OTHERS 5 edit", "editable, 0 = 0 + 0 + 0"}});
    kernel.cut();
    EXPECT_TRUE(eventually([&] { return !has_open_transactions(); }));
    EXPECT_EQ(kernel.next<m::CCONNECTMESS>(), nullptr) << "it may take long until there is a kernel again";
    kernel.wait_for<m::CCONNECTMESS>();

    m::db::CSTARTDBTRANSACTION start;
    start.DatabaseId = id("PLANT");
    ask_as(words.number("t"), start);
    EXPECT_EQ(answer(words.number("t")), "OK");
    expect({{"commit t", "OK"}, {"browse next OTHERS 5 edit", "editable, 0 = 0 + 0 + 0"}});
    EXPECT_EQ(database.client("SELECT count(*) FROM items;"), "0\n");
}
