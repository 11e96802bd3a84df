// What a worker does when a handle is closed.
#include "quillon/reports/refresh.h"
#include "tests/quillon/worker/worker_run.h"

using namespace utility;

namespace {

class Closes : public WorkerRun {
protected:
    static void with_statement(Worker& worker, std::int32_t id) {
        open_handle(worker, id);
        TOPENHANDLE* const handle = worker.con.handles.find(id);
        handle->script = std::make_unique<nrstruct_sql::TSCRIPTSTMT>();
        EXPECT_EQ(MyAllocStmt(worker.con, handle->script->statement), SQL_SUCCESS);
    }
};

} // namespace

TEST_F(Closes, OfATransactionTakeBackEverything) {
    define("debug");
    const ScriptedDriver driver;
    Worker worker(plant.con(40));
    auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
    start->TransactId = 40;
    serve(worker, std::make_unique<TMSGQUEUEEL>(std::move(start)));
    kernel.wait_for<m::db::CSTARTDBTRANSACTIONANS>();
    for (const std::int32_t id : {41, 42, 43}) with_statement(worker, id);

    serve(worker, end_of(41));
    EXPECT_EQ(worker.con.statements.size(), 2U);
    EXPECT_EQ(Trans_Find2(41), nullptr);
    driver.calls();
    serve(worker, end_of(40));
    EXPECT_EQ(driver.calls({"SQLEndTran"}), Lines{"SQLEndTran ROLLBACK"});
    EXPECT_TRUE(worker.con.statements.empty());
    for (const std::int32_t id : {40, 41, 42, 43}) EXPECT_EQ(Trans_Find2(id), nullptr) << id;
    EXPECT_EQ(worker.con.state, TCONNECTSTATE::AVAIL);
    serve(worker, end_of(41)); // this handle is already closed
    expect_no_more_answers();
}

TEST_F(Closes, RefreshWhoeverShowsTheTable) {
    const ScriptedDriver driver;
    TTABLEDEFINITION definition;
    definition.object.item.object_name = "PUMPS";
    const auto table = std::make_shared<TTABLEDETAIL>(900U, definition);
    Worker worker(plant.con(-1)), browsing(plant.con(-2, 2));
    const auto open = [&](Worker& on, std::int32_t id, THANDLEKIND kind) {
        on.open_handle(
            {.id = id, .kind = kind, .dbTransId = on.con.connect_id, .table = table, .comment = "editor", .browser_mark = id});
        return Trans_Find2(id);
    };
    open(browsing, 8, THANDLEKIND::BROWSER);
    open(browsing, 9, THANDLEKIND::BROWSER)->auto_refresh = false;
    table->browser = 7;

    open(worker, 7, THANDLEKIND::TABLE)->refresh_pending = true;
    worker.execute(*end_of(7));
    EXPECT_EQ(table->browser, 0);
    const auto refresh = browsing.con.queue.next(0);
    ASSERT_NE(refresh, nullptr);
    EXPECT_EQ(refresh->handle->id, 8);
    EXPECT_EQ(refresh->fields().Comment, "Triggered by DB_DISCONNECTeditor");
    EXPECT_EQ(browsing.con.queue.length(), 0);

    open(worker, 7, THANDLEKIND::TABLE); // this handle has changed nothing
    worker.execute(*end_of(7));
    EXPECT_EQ(browsing.con.queue.length(), 0);
}
