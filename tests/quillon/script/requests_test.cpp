// What scripts are allowed to do, and what happens to their requests when something fails.
#include "tests/quillon/databases/process_log.h"
#include "tests/quillon/script/script_run.h"

using namespace utility;
using enum global::TUNIVALKIND;

namespace {

class Scripts : public ScriptRun {
protected:
    ~Scripts() override { tables().Clear(); }

    static std::shared_ptr<TTABLEDETAIL> table(std::uint8_t access_right) {
        TTABLEDEFINITION definition;
        definition.object.item.object_name = "PUMPS";
        definition.table.access_right = access_right;
        const auto defined = std::make_shared<TTABLEDETAIL>(900U, definition);
        tables().Insert({900U, defined});
        return defined;
    }
    static std::unique_ptr<m::db::CSQL_CONNECTMSG> connect_request(std::int32_t id = handle, std::string_view string = "") {
        auto message = ScriptRun::connect_request(id);
        message->connectString = krvu::sbutf8::BOUNDED_200(string);
        return message;
    }
};

} // namespace

TEST_F(Scripts, ChangeNothingThroughATableThatTheyMayOnlyRead) {
    const TestDatabase database(Engine::sqlite);
    database.client("CREATE TABLE t (a INTEGER); INSERT INTO t VALUES (1);");
    define("", database.data_source());
    Worker worker(plant.con(-1));
    const auto read_only = table(1);
    EXPECT_EQ(answered(worker, connect_request(), read_only), "OK");
    const std::string change = "UPDATE t SET a = 2";
    auto refused = exec(change);
    refused->bSendDebug = true;
    EXPECT_EQ(answered(worker, std::move(refused)), "EDIT_DISABLE");
    EXPECT_EQ(
        kernel.wait_for<m::db::CDB_DBG_STR>()->text,
        "Db PLANT con 1:SQL_EXEC_DIRECT - insufficient permission (need WRITE) to access object PUMPS (opened in Report 3)");
    EXPECT_EQ(answered(worker, call(change, {value(INT, 1)})), "EDIT_DISABLE");
    EXPECT_EQ(answered(worker, prepare(change, {}, false)), "EDIT_DISABLE");
    EXPECT_EQ(answered(worker, prepare(change + " WHERE a = #PAR#", {}, true)), "EDIT_DISABLE");
    EXPECT_EQ(answered(worker, select(change, {INT}, 1), read_only), "EDIT_DISABLE");
    EXPECT_EQ(answered(worker, prepare("SELECT a FROM t", {INT}, false)), "OK");
    EXPECT_EQ(answered(worker, fetch(5)), "OK [INT 1]");
    EXPECT_EQ(answered(worker, select("SELECT a FROM t", {INT}, 5), read_only), "OK [INT 1]");

    EXPECT_EQ(answered(worker, connect_request(), table(2)), "OK"); // opens the same handle again, now with write access
    EXPECT_EQ(answered(worker, exec(change)), "OK 1");
    EXPECT_EQ(database.client("SELECT a FROM t;"), "2\n");
}

TEST_F(Scripts, HaveConnectionsOfTheirOwn) {
    const ScriptedDriver driver;
    const auto independent = [](std::int32_t number, const std::string& string) {
        return std::make_shared<TCONDETAIL>(
            TNEWCONNECTION{.database = Independent_Db(), .number = number, .connect_id = handle, .connect_string = string});
    };
    const std::string string = "dsn=scripted;uid=joe;pwd=secret";
    Worker worker(independent(1, string));
    EXPECT_EQ(answered(worker, connect_request(handle, string)), "OK");
    const auto opened = Trans_Find2(handle);
    ASSERT_NE(opened, nullptr);
    EXPECT_EQ(opened->kind, THANDLEKIND::SQL_INDEPENDENT);
    EXPECT_EQ(opened->dbTransId, 0);
    EXPECT_EQ(opened->name.find("secret"), std::string::npos) << opened->name;
    EXPECT_EQ(driver.calls({"SQLConnectW"}).size(), 1U);
    EXPECT_EQ(answered(worker, exec("UPDATE t")), "OK 0");
    EXPECT_EQ(driver.calls({"SQLEndTran"}).front(), "SQLEndTran COMMIT");

    // Without automatic commit, the changes that a SELECT has made are rolled back.
    Worker manual(independent(2, string + ";acd"));
    driver.add("answer SQLExecute SUCCESS\nrow 5\n");
    EXPECT_EQ(answered(manual, select("SELECT nextval('s')", {INT}, 1)), "OK [INT 5]");
    EXPECT_EQ(driver.calls({"SQLEndTran"}).front(), "SQLEndTran ROLLBACK");
    End_Worker(worker.con);
    End_Worker(manual.con);
}

TEST_F(Scripts, AreToldWhyTheyGetNoHandle) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1)), other(plant.con(-2, 2)), transaction(plant.con(40, 3));
    driver.add("answer SQLConnectW ERROR 08001 17 no server\nanswer SQLConnectW ERROR 08001 17 no server\n");
    for (const bool selects : {false, true}) {
        const auto refused = selects ? answer_to(worker, select("SELECT 1", {INT}, 1)) : answer_to(worker, connect_request());
        EXPECT_EQ(refused->status.result, TRESULTCODE::DATABASE_OPEN_ERROR);
        EXPECT_EQ(refused->status.ExtErrorCode, 17);
        EXPECT_NE(refused->status.text.find("no server"), std::string::npos);
    }
    EXPECT_EQ(answered(worker, connect_request()), "OK");
    EXPECT_EQ(answered(other, connect_request()), "OBJECT_ALLREADY_EXIST");

    // The connection of a database transaction is not opened again.
    EXPECT_EQ(answered(transaction, start(40)), "OK");
    CloseDatabase(transaction.con, true);
    transaction.con.state = TCONNECTSTATE::NORMAL;
    EXPECT_EQ(answered(transaction, connect_request(41)), "QLN_CONNECTION_BROKEN_ERROR");

    // A request with the number 0 gets no answer, except that a select still returns its rows.
    EXPECT_EQ(Trans_Find2(0), nullptr);
    serve(other, std::make_unique<TMSGQUEUEEL>(connect_request(0)));
    EXPECT_NE(Trans_Find2(0), nullptr);
    auto rows = select("SELECT 1", {INT}, 1);
    rows->TransactId = 0;
    driver.add("answer SQLExecute SUCCESS\nrow 1\n");
    EXPECT_EQ(answered(other, std::move(rows)), "OK [INT 1]");
    auto mistake = select("SELECT", {INT}, 1);
    mistake->TransactId = 0;
    driver.add("answer SQLPrepareW ERROR 42000 1 no\n");
    serve(other, std::make_unique<TMSGQUEUEEL>(std::move(mistake)));
    expect_no_more_answers();
}

TEST_F(Scripts, LoseTheirStatementWithTheConnection) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    EXPECT_EQ(answered(worker, connect_request()), "OK");
    EXPECT_EQ(answered(worker, fetch(1)), "QLN_SEQUENCE_ERROR");
    EXPECT_EQ(answered(worker, bind({value(INT, 1)})), "ODBC_ERROR");
    driver.add("answer SQLExecute SUCCESS\nrow 1\nrow 2\nrow 3\n");
    EXPECT_EQ(answered(worker, prepare("SELECT x", {INT}, false)), "OK");
    EXPECT_EQ(answered(worker, fetch(1)), "OK [INT 1]");

    // The connection breaks in another request, and is repaired after it.
    driver.add("answer SQLExecDirectW DEAD 08S01 0 gone\n");
    EXPECT_EQ(answered(worker, exec("UPDATE t")), "QLN_CONNECTION_BROKEN_ERROR-1");
    EXPECT_FALSE(Is_Not_Open(worker.con));
    driver.calls();
    EXPECT_EQ(answered(worker, fetch(1)), "QLN_CONNECTION_BROKEN_ERROR");
    EXPECT_EQ(answered(worker, bind({value(INT, 1)})), "QLN_CONNECTION_BROKEN_ERROR");
    EXPECT_EQ(driver.calls({"SQLAlloc", "SQLFree", "SQLExec", "SQLBind", "SQLFetch"}), Lines{});

    // A new statement can be prepared, even when the connection is still closed.
    CloseDatabase(worker.con, true);
    EXPECT_EQ(answered(worker, prepare("SELECT x", {INT}, false)), "OK");
    driver.add("answer SQLEndTran ERROR HY000 0 no\n");
    driver.calls();
    EXPECT_EQ(answered(worker, prepare("SELECT x", {INT}, false)), "ODBC_ERROR");
    EXPECT_EQ(driver.calls({"SQLPrepareW"}), Lines{});
}

// Some databases close an open result at every commit.
TEST_F(Scripts, KeepTheirResultUntilTheyHaveReadIt) {
    const ScriptedDriver driver("cursor 1\n");
    Worker worker(plant.con(-1));
    EXPECT_EQ(answered(worker, connect_request()), "OK");
    driver.calls();
    driver.add("answer SQLExecute SUCCESS\nrow 1\nrow 2\n");
    EXPECT_EQ(answered(worker, prepare("UPDATE t RETURNING x", {INT}, false)), "OK");
    EXPECT_EQ(answered(worker, fetch(1)), "OK [INT 1]");
    EXPECT_EQ(answered(worker, fetch(1)), "OK [INT 2]");
    EXPECT_EQ(driver.calls({"SQLEndTran", "SQLExecute"}), (Lines{"SQLEndTran COMMIT", "SQLExecute"}));
    serve(worker, end_of(handle));
    EXPECT_EQ(driver.calls({"SQLEndTran"}).front(), "SQLEndTran COMMIT");
}

TEST_F(Scripts, LeaveNoHandleOfASelectBehind) {
    const ScriptedDriver driver;
    Worker worker(plant.con(-1));
    for (const char* step : {"SQLAllocHandle", "SQLPrepareW", "SQLExecute", "SQLFetchScroll"}) {
        for (const bool breaks : {false, true}) {
            SCOPED_TRACE(std::string(step) + (breaks ? " breaks" : " fails"));
            EXPECT_EQ(worker.make_ready(), Readiness::ready);
            if (step == std::string("SQLFetchScroll")) driver.add("answer SQLExecute SUCCESS\nrow 1\n");
            driver.add("answer " + std::string(step) + (breaks ? " DEAD" : " ERROR") + " HY000 5 no luck\n");
            const std::string answer = answered(worker, select("SELECT 1", {INT}, 1));
            // A statement that was not executed yet is prepared again on the repaired connection.
            const bool is_repeated = breaks && (step == std::string("SQLAllocHandle") || step == std::string("SQLPrepareW"));
            EXPECT_EQ(answer, is_repeated ? "OK" : breaks ? "QLN_CONNECTION_BROKEN_ERROR" : "ODBC_ERROR");
            EXPECT_EQ(worker.con.handles.count(), 0);
            EXPECT_TRUE(worker.con.statements.empty());
        }
    }
    auto request = select("SELECT \xFF", {INT}, 1); // not valid UTF-8
    const std::int32_t id = request->TransactId;
    EXPECT_EQ(answered(worker, std::move(request)), "OTHER_ERROR");
    EXPECT_EQ(Trans_Find2(id), nullptr);
    EXPECT_EQ(worker.con.handles.count(), 0);
}

TEST_F(Scripts, TellOthersWhatTheirTransactionsHaveChanged) {
    ProcessLog log;
    define("debug");
    const ScriptedDriver driver;
    Worker worker(plant.con(40)), browsing(plant.con(-2, 2));
    const auto pumps = table(2);
    EXPECT_EQ(answered(worker, start(40)), "OK");
    const auto open = [&](Worker& on, std::int32_t id, THANDLEKIND kind) {
        on.open_handle({.id = id, .kind = kind, .dbTransId = on.con.connect_id, .table = pumps});
        return Trans_Find2(id);
    };
    open(browsing, 8, THANDLEKIND::BROWSER);
    worker.con.changed_tables.insert(pumps->id);
    log.lines();

    driver.add("answer SQLEndTran ERROR 40001 0 serialization\n");
    EXPECT_EQ(answered(worker, control(40, commit)), "ODBC_ERROR");
    EXPECT_EQ(answered(worker, control(40, rollback)), "OK");
    EXPECT_EQ(browsing.con.queue.length(), 0);
    EXPECT_EQ(answered(worker, control(40, commit)), "OK");
    EXPECT_EQ(browsing.con.queue.length(), 1);
    EXPECT_EQ(browsing.con.queue.next(0)->fields().Comment, "Triggered by commit of Batch");
    Lines written = log.lines();
    EXPECT_EQ(std::erase(written, "con 1:Commit failed: (40001)serialization ErrorCode= 0"), 1u);
    for (std::string& line : written) line.erase(0, std::string_view("Db PLANT con 1:DB_TRANS_").size());
    EXPECT_EQ(written, (Lines{"COMMIT BEG", "COMMIT END", "ROLLBACK BEG", "ROLLBACK END", "COMMIT BEG",
                              "COMMIT refreshed 1 table(s) with 1 refresh(s)", "COMMIT END"}));
    EXPECT_EQ(answered(worker, control(40, static_cast<m::db::TDBTRANSCONTROL>(7))), "OTHER_ERROR");

    // The session has ended, and the transaction's changes are lost with it.
    worker.con.handles.find(40)->opening = 0;
    driver.calls();
    EXPECT_EQ(answered(worker, control(40, commit)), "QLN_CONNECTION_BROKEN_ERROR");
    EXPECT_EQ(driver.calls(), Lines{});
    EXPECT_EQ(answered(worker, control(44, commit)), "OBJECT_NOT_FOUND");
}
