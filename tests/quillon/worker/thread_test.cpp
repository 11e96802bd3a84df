// The thread of a worker: how it begins, waits for requests and ends.
#include "quillon/worker/thread.h"

#include "messages/m-o/values.h"
#include "quillon/reports/connection_count.h"
#include "quillon/state/process_state.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/worker/worker_run.h"

using namespace utility;

namespace {

class Threads : public WorkerRun {
protected:
    static void queue(TCONDETAIL& con, std::unique_ptr<TMSGQUEUEEL> request) { EXPECT_TRUE(Queue_Request(con, request)); }

    static std::unique_ptr<TMSGQUEUEEL> start_of_transaction(std::int32_t id) {
        auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
        start->TransactId = id;
        return std::make_unique<TMSGQUEUEEL>(std::move(start));
    }
};

} // namespace

TEST_F(Threads, WaitNoLongerThanTheWatchdogAllows) {
    struct Case {
        const char* parameters;
        std::int32_t number;
        std::int32_t time;
    };
    for (const Case& expected :
         {Case{"PRE=1", 1, 30'000}, Case{"PRE=1", 2, 500}, Case{"CLOSE=60", 1, 60'000}, Case{"CLOSE=3600", 1, 59'400},
          Case{"CLOSE=3000000", 1, 59'400}, Case{"CLOSE=-1", 1, 59'400}}) {
        define(expected.parameters);
        const TCONDETAIL con({.database = plant.database, .number = expected.number, .connect_id = -1});
        EXPECT_EQ(Wait_Time(con), expected.time) << expected.parameters;
    }
}

TEST_F(Threads, ServeTheirQueueAndEndWhenNobodyNeedsThem) {
    const ScriptedDriver driver;
    std::weak_ptr<TCONDETAIL> weak_con;
    platform::Thread thread;
    {
        const auto con = plant.con(40);
        weak_con = con;
        thread = Start_Worker(con, FirstConnect::by_first_request);
        queue(*con, start_of_transaction(40));
        EXPECT_EQ(result_of(40), TRESULTCODE::OK);
        queue(*con, statement(1, 40));
        EXPECT_EQ(result_of(1), TRESULTCODE::OK);
        queue(*con, end_of(40));
    }
    thread.join(); // ends after half a second without requests
    settle(kernel);
    int published = 0;
    while (kernel.next<m::o::NV>({}, [](const m::o::NV& count) { return count.value.integer() == 0; })) ++published;
    EXPECT_EQ(published, 1);
    EXPECT_TRUE(weak_con.expired());
    EXPECT_TRUE(plant.database->connects.Is_Empty());
    EXPECT_EQ(driver.calls({"SQLDisconnect"}), Lines{"SQLDisconnect"});
}

// This is also true when the transaction could not begin.
TEST_F(Threads, GoToThePoolAfterADatabaseTransaction) {
    ProcessLog log;
    define("PRE=2;DEBUG");
    Watchdog_Period = 1; // makes the workers check their connections twice as often
    const ScriptedDriver driver("answer SQLConnectW ERROR 08001 0 no server\n");
    plant.con(-2, 7);
    const auto con = plant.con(40, 2);
    platform::Thread thread = Start_Worker(con, FirstConnect::by_first_request);
    queue(*con, start_of_transaction(40));
    EXPECT_EQ(result_of(40), TRESULTCODE::DATABASE_OPEN_ERROR);
    while (con->connect_id != -3) std::this_thread::yield();
    EXPECT_EQ(con->state, TCONNECTSTATE::AVAIL);
    define("off");
    thread.join();
    EXPECT_EQ(con->state, TCONNECTSTATE::ZOMBIE);
    EXPECT_EQ(std::ranges::count(log.lines(), "Db PLANT con 2:Thread no. 2, reinserted as -3"), 1);
    Watchdog_Period = 60;
}

// A connection that stayed in the state `INIT` would take up a place in the pool, but would never be chosen.
TEST_F(Threads, CanBeChosenAfterTheyHaveRefusedTheirFirstRequest) {
    define("CLOSE=-1;off");
    const auto con = plant.con(-1);
    for (const std::int32_t id : {1, 2}) queue(*con, statement(id, 40));
    platform::Thread thread = Start_Worker(con, FirstConnect::by_first_request);
    for (const std::int32_t id : {1, 2}) EXPECT_EQ(result_of(id), TRESULTCODE::QLN_OFF);
    while (con->state != TCONNECTSTATE::AVAIL) std::this_thread::yield();
    Connect_Ending(*con);
    con->queue.wake();
    thread.join();
}

TEST_F(Threads, EndWithTheirDatabaseSwitchedOffAlthoughHandlesAreOpen) {
    const ScriptedDriver driver;
    const auto con = plant.con(40);
    platform::Thread thread = Start_Worker(con, FirstConnect::at_once);
    queue(*con, start_of_transaction(40));
    EXPECT_EQ(result_of(40), TRESULTCODE::OK);
    define("off");
    queue(*con, statement(1, 40)); // the connection is open, so the worker finishes its requests
    EXPECT_EQ(result_of(1), TRESULTCODE::OK);
    thread.join();
    EXPECT_EQ(Trans_Find2(40), nullptr);
    EXPECT_EQ(driver.calls({"SQLEndTran"}).back(), "SQLEndTran COMMIT"); // after the rollback, so it commits nothing
    auto late = statement(2, 40);
    EXPECT_FALSE(Queue_Request(*con, late));
}
