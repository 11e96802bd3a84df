// The parameters of a client, which a worker writes to a temporary table in the database session.
#include "client/transactions/transaction_store.h"
#include "process/diagnostics/debug_categories.h"
#include "quillon/state/process_state.h"
#include "quillon/worker/dbctx.h"
#include "quillon/worker/thread.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/worker/worker_run.h"
#include "tests/support/eventually.h"

using namespace utility;

namespace {

constexpr m::db::TOWNER ann{5, 7}, bob{5, -7}, nobody{};

class SessionContexts : public WorkerRun {
protected:
    ~SessionContexts() override {
        for (const auto& owner : {ann, bob}) end_context(owner);
        vacuum_period = std::chrono::hours(1);
    }

    // Each owner has a transaction of its own.
    static std::uint32_t transaction_of(const m::db::TOWNER& owner) { return owner == ann ? 1 : 2; }

    static void end_context(const m::db::TOWNER& owner) {
        const auto abort = transstore::data::Make_Abort(transstore::BEGIN, transaction_of(owner), true);
        const auto context = transstore::data::pgTransStoreData()->Receiver({abort.header.transKind, abort.header.transNr});
        if (context) context->Handle_Message(abort);
    }
    // Replaces the owner's context with a new one.
    static void declare(const m::db::TOWNER& owner, const std::map<std::string, std::string>& parameters) {
        end_context(owner);
        const auto declaration = message<m::db::CDBCTX_SETPARAMS>(transstore::BEGIN, transaction_of(owner));
        declaration->idOwner = owner;
        for (const auto& [name, value] : parameters) declaration->params.push_back(name + "=" + value);
        dbctx::Handle_Set_Params(client::CH_Server(), *declaration);
    }

    // The statements that the worker sends to the driver before an operation of this owner.
    static Lines written(Worker& worker, const ScriptedDriver& driver, const m::db::TOWNER& owner,
                         TCONTEXTKIND kind = TCONTEXTKIND::SQL_FETCH) {
        driver.calls();
        worker.set_context(kind, 7, owner);
        Lines calls;
        for (const std::string& call : driver.calls({"SQLExecDirectW", "SQLEndTran"})) {
            calls.push_back(call.substr(call.find(' ') + 1));
        }
        return calls;
    }
};

const std::string emptied = "DELETE FROM Norda_PROCESS_PARAMS";
std::string inserted(const std::string& values) {
    return "INSERT INTO Norda_PROCESS_PARAMS (\"PARAM_NAME\",\"PARAM_VALUE\") VALUES (?,?) " + values;
}

} // namespace

TEST_F(SessionContexts, AreWrittenWhenSomethingHasChanged) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    EXPECT_EQ(written(worker, driver, ann), Lines{}); // the owner has no parameters yet

    declare(ann, {{"B", "2"}, {"A", "it's"}});
    const Lines anns = {emptied, inserted("A|it's"), inserted("B|2"), "COMMIT"};
    EXPECT_EQ(written(worker, driver, ann), anns);
    EXPECT_EQ(written(worker, driver, ann), Lines{});
    declare(ann, {{"A", "3"}}); // a new context with the same version number
    EXPECT_EQ(written(worker, driver, ann), (Lines{emptied, inserted("A|3"), "COMMIT"}));

    declare(bob, {});
    EXPECT_EQ(written(worker, driver, bob), (Lines{emptied, "COMMIT"}));
    EXPECT_EQ(written(worker, driver, ann), (Lines{emptied, inserted("A|3"), "COMMIT"}));
    EXPECT_EQ(written(worker, driver, nobody), (Lines{emptied, "COMMIT"}));
    EXPECT_EQ(written(worker, driver, nobody), Lines{});

    // While a client's transaction has no work, its parameters are committed. Later, a rollback may restore parameters that
    // were deleted, so they must be deleted again after it.
    worker.con.auto_commit = false;
    EXPECT_EQ(written(worker, driver, ann), (Lines{emptied, inserted("A|3"), "COMMIT"}));
    EXPECT_EQ(written(worker, driver, nobody), (Lines{emptied, "COMMIT"}));
    worker.con.transaction.has_work = true;
    EXPECT_EQ(written(worker, driver, ann), (Lines{emptied, inserted("A|3")}));
    EXPECT_EQ(written(worker, driver, nobody), Lines{emptied});
    EXPECT_EQ(written(worker, driver, nobody), Lines{});
    EXPECT_EQ(written(worker, driver, nobody, TCONTEXTKIND::ROLLBACK), Lines{});
    EXPECT_EQ(written(worker, driver, nobody), Lines{emptied});

    // A new session has no parameters, so there is nothing to delete.
    worker.con.auto_commit = true;
    CloseDatabase(worker.con, true);
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    EXPECT_EQ(written(worker, driver, nobody), Lines{});
}

TEST_F(SessionContexts, MakeTheirTableAndNeverStopTheOperation) {
    Register_Context_Categories();
    debuginfo::Set(context_categories.csv, true, true);
    const ScriptedDriver driver("name Oracle\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    declare(ann, {{"A", "1"}, {"B", "2"}});

    driver.add("answer SQLExecDirectW ERROR 42S02 942 no table\n");
    const Lines calls = written(worker, driver, ann);
    EXPECT_EQ(calls[1],
              "CREATE GLOBAL TEMPORARY TABLE Norda_PROCESS_PARAMS (\"PARAM_NAME\" VARCHAR2( 64 CHAR) NOT NULL PRIMARY "
              "KEY,\"PARAM_VALUE\" VARCHAR2( 64 CHAR) NOT NULL) ON COMMIT PRESERVE ROWS");
    EXPECT_EQ(calls.size(), 5U);

    log_lines();
    declare(ann, {{"A", "1"}, {"B", "2"}});
    driver.add("answer SQLExecDirectW SUCCESS\nanswer SQLExecDirectW ERROR 22001 0 too long\n");
    EXPECT_EQ(written(worker, driver, ann), (Lines{emptied, inserted("A|1") + " -> ERROR", inserted("B|2"), "COMMIT"}));
    EXPECT_TRUE(wrote("con 1: Norda_PROCESS_PARAMS - Cannot update all parameters of dbCtxId =DbCtx[ 5; 7]!"));
    debuginfo::Set(context_categories.csv, false, true);
}

// An operator can cancel any of the statements. The session must not keep the parameters of another client then.
TEST_F(SessionContexts, AreTriedAgainAfterAnInterruption) {
    const ScriptedDriver driver("name PostgreSQL\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    for (const auto& owner : {ann, bob}) declare(owner, {{"A", "1"}});
    const std::string is_cancelled = " ERROR 57014 0 cancelled\n", direct = "answer SQLExecDirectW";
    const std::string row = inserted("A|1"), error = " -> ERROR";
    const struct {
        std::string script;
        m::db::TOWNER owner;
        Lines calls;
    } steps[] = {
        {direct + is_cancelled, ann, {emptied + error, "COMMIT", emptied, row, "COMMIT"}},
        {direct + is_cancelled, nobody, {emptied + error, "COMMIT", emptied, "COMMIT"}},
        {direct + " SUCCESS\n" + direct + is_cancelled, ann, {emptied, row + error, "COMMIT", emptied, row, "COMMIT"}},
        {direct + " SUCCESS\n" + direct + " ERROR HY000 8 internal SAVEPOINT failed\n",
         bob,
         {emptied, row + error, "COMMIT", emptied, row, "COMMIT"}},
        {"answer SQLEndTran" + is_cancelled, nobody, {emptied, "COMMIT" + error, emptied, "COMMIT"}},
    };
    for (const auto& step : steps) {
        driver.add(step.script);
        EXPECT_EQ(written(worker, driver, step.owner), step.calls);
        EXPECT_EQ(written(worker, driver, step.owner), Lines{});
    }
    written(worker, driver, ann);
    driver.add(direct + is_cancelled + direct + is_cancelled);
    written(worker, driver, nobody);
    EXPECT_TRUE(nrstruct_sql::Is_Not_Open(worker.con));
}

// MariaDB and SQLite have no such tables.
TEST_F(SessionContexts, AreTriedOnceInASessionThatCannotHaveTheirTable) {
    const ScriptedDriver driver("always SQLExecDirectW ERROR 42000 0 no\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    declare(ann, {{"A", "1"}});
    declare(bob, {{"B", "2"}});
    const auto attempts = [&] {
        std::vector<std::size_t> counts;
        for (const auto& owner : {ann, bob, nobody}) counts.push_back(written(worker, driver, owner).size());
        return counts;
    };
    const std::vector<std::size_t> one_attempt{3, 0, 0}; // of DELETE, CREATE and COMMIT
    log_lines();
    EXPECT_EQ(attempts(), one_attempt);
    EXPECT_EQ(log_lines().size(), 1U);
    EXPECT_EQ(attempts(), std::vector<std::size_t>(3));
    CloseDatabase(worker.con, true);
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    EXPECT_EQ(attempts(), one_attempt);
}

// With the usual parameters, nearly every request has a session of its own.
TEST_F(SessionContexts, ReportOnceWhyADatabaseRefusesTheirTable) {
    const ScriptedDriver driver;
    declare(ann, {{"A", "1"}});
    std::int32_t connect_id = 0;
    const auto reported = [&](const std::string& answer) { // by a new session
        Worker worker(plant.con(--connect_id));
        EXPECT_EQ(worker.make_ready(), Readiness::ready);
        log_lines();
        driver.add("answer SQLExecDirectW ERROR 42S02 0 no table\nanswer SQLExecDirectW " + answer + "\n");
        worker.set_context(TCONTEXTKIND::SQL_FETCH, 7, ann);
        return log_lines();
    };
    const std::string start = "con 1: Norda_PROCESS_PARAMS - Cannot ", no_table = start + "create temporary table!";
    const Lines refusal{no_table + " (42000)no right ErrorCode= 0"};
    const Lines read_only{no_table, start + "update all parameters of dbCtxId =DbCtx[ 5; 7]!"};
    EXPECT_EQ(reported("ERROR 42000 0 no right"), refusal);
    EXPECT_EQ(reported("ERROR 42000 0 no right"), Lines{});
    EXPECT_EQ(reported("ERROR 25006 0 standby"), read_only);
    EXPECT_EQ(reported("ERROR 25006 0 standby"), read_only);
    EXPECT_EQ(reported("SUCCESS"), Lines{});
    EXPECT_EQ(reported("ERROR 42000 0 no right"), refusal);
    define("", add_data_source("scripted", ""));
    EXPECT_EQ(reported("ERROR 42000 0 no right"), refusal);
}

// The trace shows the version of the owner's parameters that the table had before, and the one that it has now.
TEST_F(SessionContexts, AreTracedWithTheirVersions) {
    ProcessLog log;
    Register_Context_Categories();
    debuginfo::Set(context_categories.csv, true, true);
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    declare(ann, {{"A", "1"}});
    declare(bob, {{"B", "2"}});
    using enum TCONTEXTKIND;
    const struct {
        TCONTEXTKIND kind;
        m::db::TOWNER owner;
        std::string versions;
    } steps[] = {{SQL_FETCH, ann, ";0;1"},   {SQL_FETCH, ann, ";1;1"},   {ROLLBACK, ann, ";1;0"},
                 {SQL_FETCH, ann, ";0;1"},   {SQL_FETCH, bob, ";0;1"},   {SQL_FETCH, ann, ";0;1"},
                 {TRANS_CLOSE, ann, ";1;0"}, {TRANS_CLOSE, ann, ";0;0"}, {SQL_FETCH, nobody, ";0;0"}};
    log.lines();
    for (const auto& step : steps) {
        worker.set_context(step.kind, 7, step.owner);
        const std::string traced = log.lines().at(0) + ";";
        const std::string versions = (step.owner == nobody ? ";FALSE" : ";TRUE") + step.versions + ";";
        EXPECT_NE(traced.find(versions), std::string::npos) << traced << versions;
    }
    debuginfo::Set(context_categories.csv, false, true);
}

// Without a vacuum, the table would grow with every change of client.
TEST_F(SessionContexts, VacuumTheirTableAfterManyChanges) {
    const ScriptedDriver driver("name PostgreSQL\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(worker.make_ready(), Readiness::ready);
    declare(ann, {});
    const auto vacuums = [&](int changes) {
        driver.calls();
        for (int change = 0; change < changes; ++change) {
            worker.set_context(TCONTEXTKIND::SQL_FETCH, 7, change % 2 == 0 ? ann : nobody);
            worker.After_Request();
        }
        return driver.calls({"SQLExecDirectW VACUUM"}).size();
    };
    EXPECT_EQ(vacuums(998), 0U);
    EXPECT_EQ(vacuums(2002), 3U);
}

// As long as a table is neither vacuumed nor dropped, PostgreSQL cannot use the numbers of old transactions again.
TEST_F(SessionContexts, HoldNoTransactionNumbersBack) {
    const TestDatabase database(Engine::postgresql);
    const auto oldest_number = [&] { // of a transaction that the tables hold back
        return std::stoll(database.client(
            "SELECT min(CAST(CAST(relfrozenxid AS text) AS bigint)) FROM pg_class WHERE relname = 'norda_process_params';"));
    };
    const auto use_numbers = [&] {
        database.client("DO 'BEGIN FOR i IN 1..50 LOOP PERFORM txid_current(); COMMIT; END LOOP; END';");
        return oldest_number();
    };
    define("PRE=2", database.data_source());
    declare(ann, {{"A", "1"}});

    const auto start_of_transaction = [](std::int32_t id) {
        auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
        start->TransactId = id;
        start->idOwner = ann;
        return std::make_unique<TMSGQUEUEEL>(std::move(start));
    };

    // A worker that is always busy.
    Worker worker(plant.con(40, 1));
    serve(worker, start_of_transaction(40));
    EXPECT_EQ(result_of(40), TRESULTCODE::OK);
    const auto first = use_numbers();
    serve(worker, statement(1, 40, {}, "CREATE TABLE kept (a INT)"));
    EXPECT_EQ(oldest_number(), first);
    vacuum_period = std::chrono::seconds(0);
    serve(worker, statement(2, 40, {}, "INSERT INTO kept SELECT 1 FROM Norda_PROCESS_PARAMS"));
    EXPECT_EQ(oldest_number(), first); // the transaction has work
    EXPECT_TRUE(Commit(worker.con));
    worker.After_Request();
    EXPECT_GT(oldest_number(), first);
    EXPECT_EQ(database.client("SELECT a FROM kept;"), "1\n");
    serve(worker, end_of(40));
    CloseDatabase(worker.con, true);

    // A worker that has nothing to do.
    vacuum_period = std::chrono::hours(1);
    Watchdog_Period = 1; // so it wakes up every half second
    const auto con = plant.con(50, 2);
    platform::Thread thread = Start_Worker(con, FirstConnect::by_first_request);
    auto start = start_of_transaction(50);
    EXPECT_TRUE(Queue_Request(*con, start));
    EXPECT_EQ(result_of(50), TRESULTCODE::OK);
    const auto next = use_numbers();
    vacuum_period = std::chrono::seconds(0);
    EXPECT_TRUE(eventually([&] { return oldest_number() > next; }));
    define("off");
    thread.join();
    Watchdog_Period = 60;
}

// If the temporary table does not exist yet, the client's transaction must not be lost.
TEST_F(SessionContexts, AreSeenByTheDatabase) {
    const TestDatabase database(Engine::postgresql);
    define("", database.data_source());
    Worker worker(plant.con(40));
    EXPECT_TRUE(worker.is_ready_for_transaction());
    EXPECT_TRUE(nrstruct_sql::Exec_Direct_Once(worker.con, "CREATE TABLE made_before (a INT)"));
    declare(ann, {{"PLACE", "\u017Dilina, it's"}, {"SHIFT", "2"}});
    worker.set_context(TCONTEXTKIND::SQL_EXEC_DIRECT, 7, ann);
    const auto count =
        ExecuteCommand("SELECT count(*) FROM Norda_PROCESS_PARAMS, made_before RIGHT JOIN (SELECT 1) one ON true "
                       "WHERE \"PARAM_VALUE\" = '\u017Dilina, it''s'",
                       worker.con, worker.caller());
    EXPECT_TRUE(count.success);
    EXPECT_EQ(count.value, 1);
    CloseDatabase(worker.con, true);
}
