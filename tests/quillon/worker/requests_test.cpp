// What a worker does before and after it calls the executor of a request.
#include "messages/m-o/browser.h"
#include "tests/quillon/worker/worker_run.h"

using namespace utility;

namespace {
class Requests : public WorkerRun {};
} // namespace

TEST_F(Requests, GetTheirOneAnswerWhateverTheirExecutorDoes) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    open_handle(worker, 7);
    driver.calls();

    serve(worker, statement(1, 7, "raise"));
    EXPECT_EQ(result_of(1), TRESULTCODE::OTHER_ERROR);
    EXPECT_EQ(driver.calls({"SQLEndTran"})[1], "SQLEndTran ROLLBACK"); // after the commit of the statement itself
    EXPECT_TRUE(wrote("SQL_EXEC_DIRECT - exception"));
    serve(worker, statement(2, 7, "forget"));
    EXPECT_EQ(result_of(2), TRESULTCODE::OTHER_ERROR);
    EXPECT_EQ(served(worker, 3, 8), TRESULTCODE::OBJECT_NOT_FOUND);

    auto fetch = std::make_unique<m::db::CSQL_FETCH>(); // there is no executor for this request here
    fetch->TransactId = 4;
    serve(worker, std::make_unique<TMSGQUEUEEL>(std::move(fetch)));
    const auto rows = kernel.wait_for<m::db::CDB_ANSREADMSG>();
    EXPECT_EQ(rows->status.result, TRESULTCODE::OTHER_ERROR);
    EXPECT_EQ(rows->counter, m::db::CDB_ANSREADMSG::last_block);

    EXPECT_EQ(served(worker, 5, 7), TRESULTCODE::OK);
    expect_no_more_answers();
    EXPECT_EQ(worker.con.comment, "");
    EXPECT_FALSE(worker.con.busy);
    EXPECT_EQ(worker.con.utility_position, U_NONE);
}

TEST_F(Requests, LeaveTheConnectionAsOthersNeedIt) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    driver.calls();

    // A connection is available when it has no handles and no requests.
    worker.After_Request();
    EXPECT_EQ(worker.con.state, TCONNECTSTATE::AVAIL);
    auto waiting = statement(1, 7);
    EXPECT_TRUE(Queue_Request(worker.con, waiting));
    worker.After_Request();
    EXPECT_EQ(worker.con.state, TCONNECTSTATE::NORMAL);
    worker.con.queue.next(0);
    open_handle(worker, 7);
    worker.After_Request();
    EXPECT_EQ(worker.con.state, TCONNECTSTATE::NORMAL);
    EXPECT_EQ(driver.calls({"SQLEndTran"}), Lines(3, "SQLEndTran COMMIT")); // so no transaction stays open

    // There is no commit when it would close an open result.
    worker.con.cursor_commit_behavior = SQL_CB_CLOSE;
    TOPENHANDLE* const handle = worker.con.handles.find(7);
    handle->script = std::make_unique<nrstruct_sql::TSCRIPTSTMT>();
    handle->script->is_executed = true;
    EXPECT_EQ(MyAllocStmt(worker.con, handle->script->statement), SQL_SUCCESS);
    worker.After_Request();
    EXPECT_EQ(driver.calls({"SQLEndTran"}), Lines{});

    lines.take();
    worker.con.auto_commit = false; // as after a connect request with ACD
    worker.After_Request();
    EXPECT_TRUE(worker.con.auto_commit);
    worker.con.Task_NTC = false;
    worker.After_Request();
    EXPECT_FALSE(worker.con.auto_commit);
    EXPECT_EQ(log_lines(), (Lines{"AutoCommit isFALSE, Task_NTC is TRUE, resetting AutoCommit", "Extra commit done ok",
                                  "AutoCommit isTRUE, Task_NTC is FALSE, resetting AutoCommit",
                                  "Not doing extra commit due to transactional task"}));
}

// The requests of others avoid a connection with locked tables.
TEST_F(Requests, ShowUntilWhenTheyKeepTablesLocked) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    open_handle(worker, 7);
    auto is_locked_after = [&, id = 0](const std::string& text) mutable {
        worker.con.lock_holder = 7;
        serve(worker, statement(++id, 7, {}, text));
        result_of(id);
        return worker.con.lock_holder.load().has_value();
    };
    for (const std::string text : {"UNLOCK TABLES", "/* done */ unlock tables; "}) EXPECT_FALSE(is_locked_after(text)) << text;
    for (const std::string text :
         {"UPDATE t", "SELECT 'UNLOCK TABLES'", "IF 0 THEN UNLOCK TABLES; END IF", "UNLOCK TABLES; LOCK TABLES t READ"})
        EXPECT_TRUE(is_locked_after(text)) << text;
    driver.add("answer SQLExecDirectW ERROR HY000 1 no\n");
    EXPECT_TRUE(is_locked_after("UNLOCK TABLES"));
    CloseDatabase(worker.con, true);
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    EXPECT_FALSE(worker.con.lock_holder.load()) << "a new session has no locks";
}

TEST_F(Requests, AreCountedAndLoggedWhenTheyAreSlow) {
    define("LO=1");
    Worker worker(plant.con(-1));
    plant.database->execution_limit.seconds = 1;
    worker.execute(*statement(1, 7));
    lines.take();
    EXPECT_EQ(result_of(1), TRESULTCODE::OBJECT_NOT_FOUND);
    const auto statistics = plant.database->statistics.get();
    EXPECT_EQ(statistics[enumeration::code(TREQUESTKIND::SQL_EXEC_DIRECT)].executions, 1);

    // A change of a browser's refresh setting does not count as database work.
    auto wish = std::make_unique<m::o::CCHANGEBROWSERAUTOREFRESH>();
    wish->ConnectId = 7;
    wish->auto_refresh = false;
    open_handle(worker, 7);
    worker.execute(*std::make_unique<TMSGQUEUEEL>(std::move(wish)));
    EXPECT_FALSE(Trans_Find2(7)->auto_refresh);
    EXPECT_EQ(plant.database->statistics.get(), statistics);
    EXPECT_EQ(log_lines(), Lines{});
}
