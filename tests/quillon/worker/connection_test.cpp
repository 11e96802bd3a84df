// Connections that cannot be opened, that break, and that are repaired.
#include "quillon/nrstruct_sql/scripts/script_fetch.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/worker/worker_run.h"

using namespace utility;

namespace {

const std::string failure = " ERROR 08001 0 no server\n";
std::string failing_logins(int count) {
    std::string script;
    for (int i = 0; i < count; ++i) script += "answer SQLConnectW" + failure;
    return script;
}

class Connections : public WorkerRun {
protected:
    static std::size_t logins(const ScriptedDriver& driver) { return driver.calls({"SQLConnectW"}).size(); }
};

} // namespace

TEST_F(Connections, AreTriedAsOftenAsTheyAreNeeded) {
    define("PRE=1");
    const ScriptedDriver driver(failing_logins(9));
    Worker surplus(plant.con(-2, 2)), permanent(plant.con(-1, 1));
    EXPECT_FALSE(surplus.Connect_With_Retries(Attempts::once, "a request"));
    EXPECT_EQ(logins(driver), 1U);
    lines.take();
    EXPECT_FALSE(surplus.Connect_With_Retries(Attempts::several, "<Preinit 2>"));
    EXPECT_EQ(logins(driver), 4U);
    EXPECT_EQ(log_lines(), Lines{"error connecting to database"});
    EXPECT_TRUE(permanent.Connect_With_Retries(Attempts::several, "<Preinit 1>"));
    EXPECT_EQ(logins(driver), 5U);
}

TEST_F(Connections, WaitWhileTheirDatabaseIsOff) {
    const ScriptedDriver driver;
    define("off");
    const auto con = plant.con(-1);
    open_handle(*std::make_unique<Worker>(con), 7);
    con->handles.find(7)->Det->Doomed = true;
    for (auto request : {statement(1, 8).release(), end_of(7).release()}) {
        std::unique_ptr<TMSGQUEUEEL> element(request);
        EXPECT_TRUE(Queue_Request(*con, element));
    }
    std::jthread thread([&] {
        Worker worker(con);
        EXPECT_FALSE(worker.Connect_With_Retries(Attempts::once, "a request"));
        EXPECT_TRUE(worker.Connect_With_Retries(Attempts::several, "<Preinit 1>"));
        CloseDatabase(worker.con, false);
    });
    EXPECT_EQ(result_of(1), TRESULTCODE::QLN_OFF);
    while (Trans_Find2(7)) std::this_thread::yield();
    EXPECT_EQ(logins(driver), 0U);
    define("");
    thread.join();
    EXPECT_EQ(logins(driver), 1U);
}

// In each case, the connection breaks in one step of a request. It must be repaired before the next request.
TEST_F(Connections, AreRepairedAndCostOneRequestAtMost) {
    struct Case {
        const char* step;
        TRESULTCODE result;
        const char* repaired_by;
    };
    const Case cases[] = {
        {"SQLAllocHandle", TRESULTCODE::OK, "Broken connection detected, reopening .."},
        {"SQLExecDirectW", TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR, "[A] reconnected"},
        {"SQLRowCount", TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR, "[A] reconnected"},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.step);
        const ScriptedDriver driver;
        Worker worker(plant.con(-1)), other(plant.con(-2, 2));
        EXPECT_EQ(worker.make_ready(), Readiness::ready);
        EXPECT_EQ(other.make_ready(), Readiness::ready);
        open_handle(worker, 7);
        lines.take();
        driver.add("answer " + std::string(expected.step) + " DEAD 08S01 0 gone\n");
        EXPECT_EQ(served(worker, 1, 7), expected.result);
        EXPECT_TRUE(wrote(expected.repaired_by));
        EXPECT_EQ(served(worker, 2, 7), TRESULTCODE::OK);

        // The other workers check their connections once.
        other.Recheck_Connection(true);
        other.Recheck_Connection(true);
        EXPECT_EQ(log_lines(), Lines{"[B] checking if disconnected.."});
        worker.Recheck_Connection(true);
        EXPECT_EQ(log_lines(), Lines{});
        End_Worker(worker.con);
        End_Worker(other.con);
    }
}

TEST_F(Connections, StayClosedUntilTheirDatabaseIsBack) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1)), other(plant.con(-2, 2));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    EXPECT_EQ(other.make_ready(), Readiness::ready);
    open_handle(worker, 7);
    lines.take();
    driver.add("answer SQLExecDirectW DEAD 08S01 0 gone\n" + failing_logins(5));
    EXPECT_EQ(served(worker, 1, 7), TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    EXPECT_EQ(worker.con.state, TCONNECTSTATE::NORMAL);
    const Lines log = log_lines();
    EXPECT_EQ(std::ranges::count(log, "[A] error reconnecting"), 3) << testing::PrintToString(log);
    EXPECT_EQ(std::ranges::count(log, "[A] reconnected"), 0);

    EXPECT_EQ(served(worker, 2, 7),
              TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR); // the fifth login fails, the one after it succeeds
    EXPECT_EQ(served(worker, 3, 7), TRESULTCODE::OK);

    // A connection that was idle all the time is repaired, too.
    driver.add("answer SQLExecDirectW DEAD 08S01 0 gone\n");
    log_lines();
    other.Recheck_Connection(true);
    EXPECT_EQ(log_lines(),
              (Lines{"[B] checking if disconnected..", "[B] disconnected, trying to repare ..", "[B] reconnected"}));
    EXPECT_EQ(other.con.state, TCONNECTSTATE::AVAIL);
    EXPECT_EQ(plant.database->reconnect_generation, 1);
}

TEST_F(Connections, OfADatabaseTransactionLoseItWhenTheyBreak) {
    const ScriptedDriver driver;
    Worker worker(plant.con(40));
    auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
    start->TransactId = 40;
    serve(worker, std::make_unique<TMSGQUEUEEL>(std::move(start)));
    EXPECT_EQ(kernel.wait_for<m::db::CSTARTDBTRANSACTIONANS>()->status.result, TRESULTCODE::OK);
    open_handle(worker, 41);
    EXPECT_EQ(served(worker, 1, 41), TRESULTCODE::OK);

    driver.calls();
    driver.add("answer SQLExecDirectW DEAD 08S01 0 gone\n");
    EXPECT_EQ(served(worker, 2, 41), TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    EXPECT_EQ(driver.calls({"SQLEndTran COMMIT"}), Lines{});
    EXPECT_EQ(Trans_Find2(40), nullptr);
    EXPECT_EQ(Trans_Find2(41), nullptr);
    EXPECT_EQ(worker.con.handles.count(), 0);
    EXPECT_TRUE(wrote("[A] reconnected"));
    EXPECT_EQ(worker.make_ready(), Readiness::lost); // without the transaction, nothing could commit the work of a new handle

    // An interrupted statement is not repeated in another session, whichever handle it came from.
    open_handle(worker, 42);
    CloseDatabase(worker.con, true);
    EXPECT_EQ(served(worker, 3, 42), TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
}

TEST_F(Connections, ShowASignOfLifeThatCostsNobodyAResult) {
    const ScriptedDriver driver("name MySQL\ncursor 1\nanswer SQLExecDirectW SUCCESS\nrow 1\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    worker.EmptyOperation();
    EXPECT_EQ(driver.calls({"SQLExecDirectW"}), Lines{"SQLExecDirectW SELECT 1"});
    open_handle(worker, 7);
    nrstruct_sql::TSCRIPTSTMT& script = *(worker.con.handles.find(7)->script = std::make_unique<nrstruct_sql::TSCRIPTSTMT>());
    script.is_executed = true;
    worker.EmptyOperation();
    EXPECT_EQ(driver.calls(), Lines{});
}

// Checks in the server's own list of sessions that a session has no open transaction while it is idle. Then the server ends the
// session.
TEST_F(Connections, LeaveNoTransactionOpenAndSurviveTheirServer) {
    const TestDatabase database(Engine::postgresql);
    define("", database.data_source());
    const std::string others = " FROM pg_stat_activity WHERE datname = current_database() AND pid <> pg_backend_pid()";
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    open_handle(worker, 7);
    const auto serve_text = [&](std::int32_t id, const std::string& text) {
        serve(worker, statement(id, 7, "", text));
        return result_of(id);
    };
    EXPECT_EQ(serve_text(1, "CREATE TABLE t AS SELECT * FROM generate_series(1, 3000) a"), TRESULTCODE::OK);
    EXPECT_EQ(serve_text(2, "SELEKT"), TRESULTCODE::ODBC_ERROR);
    EXPECT_EQ(database.client("SELECT state" + others), "idle\n");

    // This is also true while a script is reading rows.
    TOPENHANDLE* const handle = worker.con.handles.find(7);
    const std::vector kinds{global::TUNIVALKIND::INT};
    handle->script = PrepareSqlStmt({.text = "SELECT a FROM t", .columns = kinds}, worker.con, worker.caller()).statement;
    worker.After_Request();
    EXPECT_EQ(database.client("SELECT state" + others), "idle\n");
    const auto fetched = FetchSqlStmt(worker.con, handle->script, 2500, 10'000, "fetching", worker.caller());
    EXPECT_TRUE(fetched.success);

    database.client("SELECT pg_terminate_backend(pid)" + others);
    EXPECT_EQ(serve_text(3, "DELETE FROM t"), TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    EXPECT_EQ(serve_text(4, "DELETE FROM t"), TRESULTCODE::OK);
    EXPECT_FALSE(handle->script->statement); // the statement of the lost session
    CloseDatabase(worker.con, true);
}
