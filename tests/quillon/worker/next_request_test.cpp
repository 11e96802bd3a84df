// Which requests a worker takes from other connections, and in which order.
#include "quillon/worker/next_request.h"

#include <functional>

#include "tests/quillon/worker/worker_run.h"

using namespace utility;

namespace {

class NextRequests : public WorkerRun {
protected:
    static std::unique_ptr<TMSGQUEUEEL> connect(std::int32_t id) {
        auto message = std::make_unique<m::db::CSQL_CONNECTMSG>();
        message->TransactId = id;
        auto request = std::make_unique<TMSGQUEUEEL>(std::move(message));
        request->any_connection = true;
        request->arrival = id;
        return request;
    }
    static void queue(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL> request) { EXPECT_TRUE(Queue_Request(con, request)); }
    static std::int32_t taken_by(TCONDETAIL& con) {
        const auto request = Next_Request(con, 0);
        return request ? request->fields().TransactId : 0;
    }
};

} // namespace

TEST_F(NextRequests, AreTheOldestOfThePool) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    const auto slow = plant.con(-2, 2), hanging = plant.con(-3, 3);
    for (const auto& con : {slow, hanging}) {
        con->state = TCONNECTSTATE::NORMAL;
        con->is_idle = false;
    }
    queue(*slow, connect(3));
    queue(*slow, connect(5));
    queue(worker.con, connect(4));
    queue(*hanging, statement(1, 40)); // on a handle, so it stays
    queue(*hanging, connect(2));
    std::vector<std::int32_t> taken;
    while (const std::int32_t id = taken_by(worker.con)) taken.push_back(id);
    EXPECT_EQ(taken, (std::vector{4, 2, 3, 5})) << "its own come first";
    EXPECT_EQ(worker.con.openings.size(), 4U) << "the end of a client must find them here";
    EXPECT_TRUE(slow->openings.empty());
    EXPECT_EQ(taken_by(*hanging), 1);

    // The last request of this connection was executed elsewhere, so it is free again.
    EXPECT_EQ(slow->state, TCONNECTSTATE::NORMAL);
    EXPECT_EQ(taken_by(*slow), 0);
    EXPECT_EQ(slow->state, TCONNECTSTATE::AVAIL);
}

TEST_F(NextRequests, StayWhereOnlyTheirConnectionCanExecuteThem) {
    const ScriptedDriver driver;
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
        {"the closing of the ended handle is behind it", [](const Given& g) { g.busy.openings[1]->has_ended = true; }},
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
        {"the other one was given to somebody else", [](const Given& g) { g.idle.state = TCONNECTSTATE::LIVE; }},
        {"the other one is closed", [](const Given& g) { nrstruct_sql::CloseDatabase(g.idle, true); }},
        {"the other one has locked tables", [](const Given& g) { g.idle.lock_holder = 7; }},
    };
    for (const auto& [reason, change] : cases) {
        SCOPED_TRACE(reason);
        Plant place({}, 500, "scripted");
        Worker worker(place.con(-1));
        EXPECT_EQ(worker.make_ready(), Readiness::ready);
        const auto busy = place.con(-2, 2);
        queue(*busy, connect(1)); // for which its worker is just being woken
        queue(*busy, connect(2));
        change({worker.con, *busy, place});
        EXPECT_EQ(taken_by(worker.con), 0);
        for (const std::int32_t id : {1, 2}) EXPECT_EQ(taken_by(*busy), id);
    }
}
