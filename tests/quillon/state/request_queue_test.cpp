// Which requests a worker gets, and in which order.
#include "quillon/state/request_queue.h"

#include <gtest/gtest.h>

#include <functional>
#include <thread>

#include "quillon/nrstruct_sql/login.h"
#include "quillon/state/queued_request.h"
#include "tests/odbc/data_sources.h"
#include "tests/quillon/state/records.h"

using namespace utility;
using namespace std::chrono_literals;

namespace {

using Ids = std::vector<std::int32_t>;

class RequestQueues : public testing::Test {
protected:
    RequestQueues() { data_sources(); }
    ~RequestQueues() override { hanging_time = 5s; }

    // A request that opens a handle, and that any connection of the pool can execute.
    static std::unique_ptr<TMSGQUEUEEL> connect(std::int32_t id) {
        auto message = std::make_unique<m::db::CSQL_CONNECTMSG>();
        message->TransactId = id;
        auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
        request->any_connection = true;
        return request;
    }
    // One that needs the connection of its handle.
    static std::unique_ptr<TMSGQUEUEEL> fetch(std::int32_t id) {
        auto message = std::make_unique<m::db::CSQL_FETCH>();
        message->TransactId = id;
        auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
        return request;
    }
    static void queue(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL> request) { EXPECT_TRUE(Queue_Request(con, request)); }

    static std::shared_ptr<TCONDETAIL> open(Plant& place, std::int32_t number) {
        const auto con = place.con(-number, number);
        EXPECT_TRUE(OpenDatabase("scripted", *con, "", "", "a test", false));
        Note_Opened(*con);
        return con;
    }
    // Begins a request that does not end.
    static void be_busy(TCONDETAIL& con) {
        queue(con, fetch(1));
        EXPECT_EQ(taken_by(con), 1);
    }

    static std::int32_t taken_by(TCONDETAIL& con) {
        const auto request = con.queue.next(0);
        if (!request) return 0;
        con.queue.done(*request);
        return request->fields().TransactId;
    }
    static Ids all_taken_by(TCONDETAIL& con) {
        Ids ids;
        while (const std::int32_t id = taken_by(con)) ids.push_back(id);
        return ids;
    }

    const ScriptedDriver driver;
    Plant plant{{}, 500, "scripted"};
};

} // namespace

TEST_F(RequestQueues, KeepTheirConnectionForTheirRequests) {
    const auto con = plant.con(-1);
    con->state = TCONNECTSTATE::AVAIL;
    for (const std::int32_t id : {3, 1, 2}) queue(*con, fetch(id));
    EXPECT_EQ(con->state, TCONNECTSTATE::NORMAL); // no other client gets the connection now
    EXPECT_EQ(con->queue.take_peak(), 3);
    EXPECT_EQ(taken_by(*con), 3);
    Connect_Ending(*con);
    con->queue.wake();
    auto late = fetch(4);
    EXPECT_FALSE(Queue_Request(*con, late));
    EXPECT_NE(late->message, nullptr);
    EXPECT_EQ(con->queue.take_peak(), 0);
    EXPECT_EQ(all_taken_by(*con), (Ids{1, 2})) << "its clients need an answer";
    EXPECT_EQ(con->queue.next(60'000), nullptr);
    EXPECT_THROW(TMSGQUEUEEL(std::make_unique<m::db::CDB_DBG_STR>()), errors::PROGRAM_ERROR);
}

TEST_F(RequestQueues, AreWaitedForAsLongAsAsked) {
    const auto con = plant.con(-1);
    auto request = fetch(1);
    EXPECT_TRUE(con->queue.put(request));
    EXPECT_EQ(taken_by(*con), 1);
    con->queue.wake(); // comes too late
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(taken_by(*con), 0);
    EXPECT_EQ(con->queue.next(30), nullptr);
    EXPECT_GE(std::chrono::steady_clock::now() - start, 30ms);
    std::jthread sender([&] { queue(*con, fetch(2)); });
    EXPECT_NE(con->queue.next(60'000), nullptr);
}

TEST_F(RequestQueues, GiveTheirRequestsToWorkersWithoutAny) {
    const auto con = open(plant, 1), slow = open(plant, 2), slower = open(plant, 3);
    for (const auto& each : {con, slow, slower}) be_busy(*each);
    queue(*slower, fetch(1));
    queue(*slower, connect(2));
    queue(*slow, connect(3));
    queue(*con, connect(4));
    queue(*slow, connect(5));
    queue(*slower, connect(6));
    EXPECT_EQ(all_taken_by(*con), (Ids{4, 2, 3, 5, 6})) << "its own come first";
    EXPECT_EQ(taken_by(*slower), 1);

    // The last request of this connection was executed elsewhere, so it is free again.
    EXPECT_EQ(slow->state, TCONNECTSTATE::NORMAL);
    EXPECT_EQ(taken_by(*slow), 0);
    EXPECT_EQ(slow->state, TCONNECTSTATE::AVAIL);
}

TEST_F(RequestQueues, DoNotLetOthersWaitForAHangingOne) {
    const auto con = open(plant, 1), hanging = open(plant, 2);
    for (const auto& each : {con, hanging}) be_busy(*each);
    queue(*hanging, fetch(1));
    for (const std::int32_t id : {2, 3, 4, 5, 6, 7}) queue(id == 3 || id == 6 ? *hanging : *con, connect(id));
    EXPECT_EQ(taken_by(*con), 2);
    EXPECT_EQ(taken_by(*con), 4);
    hanging_time = 0s;
    EXPECT_EQ(all_taken_by(*con), (Ids{3, 5, 6, 7})) << "the oldest first";
    EXPECT_EQ(taken_by(*hanging), 1);
}

TEST_F(RequestQueues, KeepWhatOnlyTheirConnectionCanExecute) {
    struct Given {
        TCONDETAIL& idle;
        TCONDETAIL& busy;
        Plant& plant;
    };
    const auto define = [](const Plant& place, const std::function<void(TDBDEFINITION&)>& change) {
        TDBDEFINITION definition = *place.database->definition.get();
        change(definition);
        place.database->definition.set(std::move(definition));
    };
    const std::pair<const char*, std::function<void(const Given&)>> cases[] = {
        {"it was sent to another data source",
         [&](const Given& g) {
             define(g.plant, [](auto& each) { each.connection.data_source = krvu::sbutf8::BOUNDED_32("new"); });
         }},
        {"it was sent to another user",
         [&](const Given& g) {
             define(g.plant, [](auto& each) { each.connection.user_name = krvu::sbutf8::BOUNDED_32("new"); });
         }},
        {"the database is switched off",
         [&](const Given& g) { define(g.plant, [](auto& each) { each.parameters.OFF = true; }); }},
        {"its connection is for browsers", [](const Given& g) { g.busy.IsBrowseConn = true; }},
        {"its connection belongs to a transaction", [](const Given& g) { g.busy.Task_NTC = false; }},
        {"the other one belongs to a transaction", [](const Given& g) { g.idle.Task_NTC = false; }},
        {"the other one is closed", [](const Given& g) { nrstruct_sql::CloseDatabase(g.idle, true); }},
        {"the other one has locked tables", [](const Given& g) { g.idle.lock_holder = 7; }},
    };
    for (const auto& [reason, change] : cases) {
        SCOPED_TRACE(reason);
        Plant place({}, 500, "scripted");
        const auto idle = open(place, 1), busy = place.con(-2, 2);
        queue(*busy, connect(1)); // for which its worker is just being woken
        queue(*busy, connect(2));
        change({*idle, *busy, place});
        EXPECT_EQ(taken_by(*idle), 0);
        EXPECT_EQ(all_taken_by(*busy), (Ids{1, 2}));
    }
}

TEST_F(RequestQueues, ForgetHandlesThatTheirClientsHaveEnded) {
    const auto con = open(plant, 1), other = open(plant, 2);
    be_busy(*other);
    for (const std::int32_t id : {7, 8, 0, 9}) queue(*con, connect(id));
    const auto executed = con->queue.next(0);
    std::vector<std::unique_ptr<TMSGQUEUEEL>> withdrawn;
    const auto end = [&](std::int32_t but) {
        return con->queue.end_openings([=](const TMSGQUEUEEL& each) { return each.fields().TransactId != but; }, withdrawn);
    };
    EXPECT_EQ(end(9), (Ids{7, 8, 0}));
    EXPECT_EQ(end(9), Ids{});
    EXPECT_TRUE(executed->has_ended);
    ASSERT_EQ(withdrawn.size(), 1U);
    EXPECT_EQ(withdrawn[0]->fields().TransactId, 8);
    EXPECT_EQ(all_taken_by(*other), Ids{9}) << "the closing will wait behind the one that stays";
    con->queue.done(*executed);
    const auto last = con->queue.next(0);
    ASSERT_NE(last, nullptr);
    EXPECT_TRUE(last->has_ended);
    con->queue.done(*last);
    EXPECT_EQ(end(9), Ids{}) << "its handle exists now";
}
