// Which connection a request gets. Each rule is recognised by the line that it writes to the log.
#include "quillon/databases/connection_choice.h"

#include <gtest/gtest.h>

#include "messages/m/connection.h"
#include "quillon/state/queued_request.h"
#include "tests/odbc/data_sources.h"
#include "tests/quillon/databases/end_workers.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using enum TCONNECTSTATE;
using mess32::TRESULTCODE;

namespace {

enum class Kind : std::uint8_t { transactional, pool, browser };

// A connection that exists before the choice.
struct Given {
    std::int32_t connect_id;
    std::int32_t number;
    Kind kind;
    TCONNECTSTATE state = AVAIL;
    std::int64_t last_alive = 10;
    bool busy = false;
    int waiting = 0;
    bool has_locked_tables = false;
};

std::shared_ptr<TCONDETAIL> make(Plant& plant, const Given& given) {
    auto con = plant.con(given.connect_id, given.number);
    con->Task_NTC = given.kind != Kind::transactional;
    con->IsBrowseConn = given.kind == Kind::browser;
    con->state = given.state;
    con->last_alive = given.last_alive;
    con->busy = given.busy;
    if (given.has_locked_tables) con->lock_holder = 7;
    for (int i = 0; i < given.waiting; ++i) {
        auto request = std::make_unique<TMSGQUEUEEL>(std::make_unique<m::CCHANGERDSTATUS>());
        EXPECT_TRUE(Queue_Request(*con, request));
    }
    return con;
}

enum class For : std::uint8_t { transaction, pool, browser };

struct Case {
    const char* parameters;
    std::vector<Given> given;
    For wish;
    std::string line; // the last line about the choice
};

TCHOSENCONNECTION choose(const Plant& plant, For wish) {
    if (wish == For::transaction) return XGetMyConnect(plant.database, 70, MayCreate::yes, "a script");
    const std::int32_t browsers = plant.database->definition.get()->parameters.BRC;
    return Get_Free_Connection(plant.database, wish == For::browser ? browsers : 0, "a script");
}

void check(const Case& expected, ProcessLog& log) {
    Plant plant(std::string("debug;CLOSE=9;") + expected.parameters); // a new connection waits for a request
    for (const Given& given : expected.given) make(plant, given);
    log.lines();
    const std::size_t before = plant.database->connects.Count();
    TCHOSENCONNECTION chosen = choose(plant, expected.wish);
    const auto lines = log.lines();
    const auto is_choice = [](const std::string& line) { return line.starts_with("Db PLANT ("); };
    const auto last = std::find_if(lines.rbegin(), lines.rend(), is_choice);
    ASSERT_NE(last, lines.rend()) << expected.line;
    EXPECT_EQ(*last, "Db PLANT " + expected.line);
    if (chosen) {
        // Whatever the connection was used for before, it is now set up for this kind of work.
        EXPECT_EQ(chosen.con->Task_NTC, expected.wish != For::transaction) << expected.line;
        EXPECT_EQ(chosen.con->connect_id == 70, expected.wish == For::transaction) << expected.line;
        EXPECT_EQ(chosen.con->creation_text, "a script");
        EXPECT_EQ(plant.database->connects.Get(chosen.con->connect_id)->Det, chosen.con);
    }
    if (plant.database->connects.Count() > before) end_worker(std::move(chosen.con)); // a new connection has a thread
}

constexpr Kind T = Kind::transactional, P = Kind::pool, B = Kind::browser;

} // namespace

TEST(ConnectionChoice, ForATransaction) {
    ProcessLog log;
    const For wish = For::transaction;
    for (const Case& each : std::vector<Case>{
             {"", {{5, 5, T, AVAIL, 20}, {6, 6, T, AVAIL, 15}, {-1, 1, P}}, wish, "(Y1) got free TC 6"},
             {"", {{-1, 1, P, AVAIL, 20}, {-2, 2, P, AVAIL, 15}}, wish, "(Y2) has 2 NTC,reusing NTC con 2"},
             {"BRC=2", {{-1, 1, B}, {-2, 2, B, NORMAL}}, wish, "(Y6) has 2 browse NTC,reusing NTC con 1"},
             {"", {{-1, 1, P}}, wish, "(Y3) has 1 cons, 1 NTC,creating new TC"}, // the pool keeps its last connection
             {"MAX=4", {{7, 7, T, NORMAL}, {8, 8, T, NORMAL}}, wish, "(Y3) has 2 cons, 0 NTC,creating new TC"},
             {"MAX=2", {{7, 7, T, NORMAL}, {-1, 1, P, NORMAL}}, wish, "(Y4) has 2 cons,limit is 2,error creating new T con"},
             {"MAX=3",
              {{7, 7, T, NORMAL}, {8, 8, T, NORMAL}},
              wish,
              "(Y5) has 2 T cons,limit is 3,one is reserved for NTC,can't create new T con"},
             {"MAX=-1", {}, wish, "(Y5) has 0 T cons,limit is-1,one is reserved for NTC,can't create new T con"},
         }) {
        check(each, log);
    }
}

TEST(ConnectionChoice, ForThePool) {
    ProcessLog log;
    const For wish = For::pool;
    for (const Case& each : std::vector<Case>{
             {"NTC=2", {{-1, 1, P, AVAIL, 20}, {-2, 2, P, AVAIL, 10}, {-3, 3, P, AVAIL, 10}}, wish, "(X0) got free NTC 3"},
             {"NTC=2", {{-1, 1, P, NORMAL}, {-2, 2, B}}, wish, "(X1) has 1/2 NTC,reusing browser NTC con 2"},
             {"NTC=2", {{-1, 1, P, NORMAL}, {9, 2, T}}, wish, "(X2) has 1/2 NTC,reusing T con 2"},
             {"NTC=2", {{-1, 1, P, NORMAL}, {9, 2, T, NORMAL}}, wish, "(X3) has 1/2 NTC,creating new"},
             {"NTC=2",
              {{-1, 1, P, NORMAL, 10, true, 3}, {-2, 2, P, NORMAL, 10, true, 1}},
              wish,
              "(X4) has 2/2 NTC,reusing con 2"},
             {"NTC=2",
              {{-1, 1, P, NORMAL, 10, false, 1}, {-2, 2, P, NORMAL, 10, true, 1}},
              wish,
              "(X4) has 2/2 NTC,reusing con 1"}, // the idle connection
             {"NTC=2",
              {{-1, 1, P, NORMAL, 10, false, 0, true}, {-2, 2, P, NORMAL, 10, true, 3}},
              wish,
              "(X4) has 2/2 NTC,reusing con 2"},
             {"NTC=1", {{-1, 1, P, NORMAL, 10, false, 0, true}}, wish, "(X4) has 1/1 NTC,reusing con 1"}, // there is no other
             {"NTC=1", {{-1, 1, P, INIT}}, wish, "(X5) has 1/1 NTC,not found any good, hardpanic!"},
             {"MAX=2;NTC=2",
              {{-1, 1, P, NORMAL}, {9, 2, T, NORMAL}},
              wish,
              "(X6) has 2 cons,limit is 2,can't create NTC, reusing con 1"},
             {"MAX=1",
              {{9, 2, T, NORMAL}},
              wish,
              "(X7) has 1 cons,limit is 1,can't create NTC, not found any good, hardpanic!"},
         }) {
        check(each, log);
    }
}

TEST(ConnectionChoice, ForABrowser) {
    ProcessLog log;
    const For wish = For::browser;
    for (const Case& each : std::vector<Case>{
             {"BRC=1", {{-1, 1, B}, {-2, 2, P}}, wish, "(Z0) got free browser NTC 1"},
             {"BRC=1", {{-2, 2, P}}, wish, "(Z1) has 0/1 browser NTC,reusing NTC con 2"},
             {"BRC=1", {{9, 2, T}}, wish, "(Z2) has 0/1 browser NTC,reusing T con 2"},
             {"BRC=1", {{9, 2, T, NORMAL}}, wish, "(Z3) has 0/1 browser NTC,creating new"},
             {"BRC=1", {{-1, 1, B, NORMAL}}, wish, "(Z4) has 1/1 browser NTC,reusing con 1"},
             {"BRC=1", {{-1, 1, B, INIT}, {-2, 2, P}}, wish, "(Z5) has 1/1 browser NTC,not found any good, hardpanic!"},
             {"MAX=1;BRC=2",
              {{-1, 1, B, NORMAL}},
              wish,
              "(Z6) has 1 cons,limit is 1,can't create browser NTC, reusing browser con 1"},
             {"MAX=1;BRC=2",
              {{9, 1, T, NORMAL}},
              wish,
              "(Z7) has 1 cons,limit is 1,can't create NTC, not found any good, hardpanic!"},
             {"BRC=0", {{-2, 2, P}}, wish, "(X0) got free NTC 2"},
         }) {
        check(each, log);
    }
}

// When a pool cannot grow any more, its requests share a connection of the other pool. The connection stays in that pool.
TEST(ConnectionChoice, LeavesSharedConnectionsInTheirPool) {
    ProcessLog log;
    Plant plant("MAX=1;NTC=1;BRC=1");
    const auto pool = make(plant, {-1, 1, P, NORMAL});
    EXPECT_EQ(Get_Free_Connection(plant.database, 1, "").con, pool);
    EXPECT_FALSE(pool->IsBrowseConn);
    pool->IsBrowseConn = true;
    EXPECT_EQ(Get_Free_Connection(plant.database, 0, "").con, pool);
    EXPECT_TRUE(pool->IsBrowseConn);
    EXPECT_TRUE(log.lines().empty()); // there is no DEBUG, and no mark was wrong
}

TEST(ConnectionChoice, FindsTheConnectionOfAnOpenTransactionOnly) {
    ProcessLog log;
    Plant plant("PRE=9");
    const auto transaction = make(plant, {40, 1, T, NORMAL});
    make(plant, {4, 4, T}); // permanent, and not in use at the moment
    EXPECT_EQ(XGetMyConnect(plant.database, 40, MayCreate::no, "").con, transaction);
    make(plant, {-1, 2, P, NORMAL}); // belongs to a pool, so no transaction may take it
    for (const std::int32_t unknown : {0, -1, 4, 41}) {
        const auto chosen = XGetMyConnect(plant.database, unknown, unknown < 0 ? MayCreate::yes : MayCreate::no, "");
        EXPECT_FALSE(chosen);
        EXPECT_EQ(chosen.result, TRESULTCODE::QLN_SEQUENCE_ERROR);
    }
    const std::string mismatch = "Db PLANT (Y7) XGetMyConnect: Mismatch transaction and database connection";
    EXPECT_EQ(log.lines(),
              (std::vector<std::string>{"Db PLANT (Y6) XGetMyConnect was called with DBTransactId=0",
                                        "Db PLANT (Y6) XGetMyConnect was called with DBTransactId=-1", mismatch, mismatch}));
    // A new transaction with this number takes the connection.
    EXPECT_EQ(XGetMyConnect(plant.database, 4, MayCreate::yes, "").con->number, 4);
}

TEST(ConnectionChoice, OpensThePermanentConnectionsAhead) {
    data_sources();
    Plant plant("PRE=4;NTC=2;BRC=1;MAX=5;CLOSE=9", 500, "scripted");
    PreConnect(plant.database);
    std::vector<std::string> opened;
    plant.database->connects.Iterate([&](const CLOGCONNECT& element) {
        const TCONDETAIL& con = *element.Det;
        while (con.last_alive == 0) std::this_thread::yield(); // the worker is still connecting
        opened.push_back(std::to_string(element.connect_id) + " number " + std::to_string(con.number) +
                         (con.IsBrowseConn ? " browser"
                          : con.Task_NTC   ? " pool"
                                           : " transactional"));
    });
    EXPECT_EQ(opened, (std::vector<std::string>{"-3 number 3 browser", "-2 number 2 pool", "-1 number 1 pool",
                                                "4 number 4 transactional"}));
    const auto create = [&](std::int32_t id) {
        return CreateNewTDB_Task({.database = plant.database, .connect_id = id}, FirstConnect::by_first_request);
    };
    EXPECT_EQ(create(50).con->number, 5);
    EXPECT_EQ(create(51).result, TRESULTCODE::QLN_MAX_CONNECTIONS);
    end_workers(*plant.database);
}

TEST(ConnectionChoice, SharesIndependentConnectionsOfOneConnectString) {
    const auto choose = [](std::string_view text, std::int32_t id) { return Get_Independent_Connection(text, id, "a script"); };
    auto first = choose("DSN=a;UID=b;CLOSE=9", 7).con, second = choose("DSN=a;UID=c;CLOSE=9", 7).con;
    ASSERT_TRUE(first && second);
    EXPECT_EQ(second->number, first->number + 1);
    EXPECT_EQ(first->connect_id, 7);
    EXPECT_LT(second->connect_id, 0); // the id was already in use
    EXPECT_EQ(std::string_view(second->login().user), "c");

    first->state = AVAIL; // set here by hand; the tests of the program show that a worker does it
    EXPECT_EQ(choose("DSN=a;UID=b;CLOSE=9", 8).con, first);
    EXPECT_EQ(first->connect_id, 8);
    first->state = NORMAL; // now it has a request
    auto third = choose("DSN=a;UID=b;CLOSE=9", 0).con;
    EXPECT_NE(third, first);

    EXPECT_EQ(choose("DSN=" + std::string(300, 'x'), 9).result, TRESULTCODE::OTHER_ERROR);
    for (auto* const con : {&first, &second, &third}) end_worker(std::move(*con));
}
