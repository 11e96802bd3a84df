// Table requests, which read and write rows, from the request to its answer.
#include "quillon/tables/column_check.h"
#include "quillon/tables/executors.h"
#include "tests/odbc/script.h"
#include "tests/quillon/tables/table.h"
#include "tests/quillon/worker/worker_run.h"

using namespace utility;
using m::db::CDB_ANSREADMSG;
using m::db::TDBCTRLREC;
using mess32::TTRANSSTATUS;
using enum m::db::TDBOPERATION;
using enum global::TCOLUMNKIND;
using enum mess32::TRESULTCODE;

namespace {

class TableRequests : public WorkerRun {
protected:
    TableRequests() {
        Set_Table_Executors();
        define_structure({{"id", INT}, {"name", TEXT}, {"level", REAL}});
        define_table(TTABLEDEFINITION::read_and_write);
    }

    static void define_table(std::uint8_t access_right) {
        m::d::CDB_TABLEMSG message = table_message("1,2");
        message.table.access_right = access_right;
        message.table.not_null_columns = "1";
        Handle_Table_Msg(message);
    }

    static Row row(std::int32_t id, std::string name, double level = 0) {
        return {value(global::TUNIVALKIND::INT, id), value(std::move(name)), value(global::TUNIVALKIND::RE, level)};
    }
    static global::TUNIVAL rows(const Table& values) {
        global::TUNIVAL record = record_of(values);
        record.record().word = structure_id;
        return record;
    }

    template <class Message>
    static void serve_table(Worker& worker, Message message) {
        auto request = std::make_unique<TMSGQUEUEEL>(std::make_unique<Message>(std::move(message)));
        request->table = Find_Table(table_id);
        serve(worker, std::move(request));
    }
    std::unique_ptr<m::CTRANSSTATUS> connect(Worker& worker, std::int32_t id, std::uint8_t access) {
        m::db::CDB_CONNECTMSG message;
        message.TransactId = id;
        message.accessMode = access;
        serve_table(worker, std::move(message));
        return kernel.wait_for<m::CTRANSSTATUS>();
    }
    std::unique_ptr<m::CTRANSSTATUS> ask(Worker& worker, TDBCTRLREC request) {
        m::db::CDB_CTRLMSG message;
        message.ctrlData = std::move(request);
        serve_table(worker, std::move(message));
        return kernel.wait_for<m::CTRANSSTATUS>();
    }
    TRESULTCODE result(Worker& worker, TDBCTRLREC request) { return ask(worker, std::move(request))->status.result; }

    // A request that uses the handle, or the table directly when `handle` is 0.
    static TDBCTRLREC request(m::db::TDBOPERATION operation, const Table& values, std::int32_t handle = 7) {
        TDBCTRLREC request;
        request.bDbsOperation = handle == 0;
        request.Handle = handle;
        request.operation = operation;
        request.dataValue = rows(values);
        request.TransactId = 11;
        request.MaxRows = -1;
        return request;
    }
};

// Table requests with a real database.
class StoredRows : public TableRequests {
protected:
    StoredRows() {
        database.client("CREATE TABLE t (id INTEGER, name VARCHAR(20), level REAL, PRIMARY KEY (id, name));"
                        "INSERT INTO t VALUES (1, 'a', 0), (1, 'b', 0), (2, 'a', 0);");
        define("", database.data_source());
    }

    std::string stored() const { return database.client("SELECT id, name, level FROM t ORDER BY id, name;"); }

    const TestDatabase database{Engine::sqlite};
};

} // namespace

TEST_F(StoredRows, AreReadAndWrittenThroughAHandle) {
    Worker worker(plant.con(-1));
    const auto opened = connect(worker, 7, 2);
    const auto* const answer = dynamic_cast<const m::db::CDB_ANSCONNECTMSG*>(opened.get());
    ASSERT_TRUE(answer);
    EXPECT_EQ(answer->status.status, TTRANSSTATUS::TR_SUCCESS);
    EXPECT_EQ(answer->TransactId, 7);
    EXPECT_EQ(answer->ConnectId, structure_id);

    EXPECT_EQ(result(worker, request(DB_INSERT, {row(3, "c")})), OK);
    EXPECT_EQ(result(worker, request(DB_UPDATE, {row(1, "a", 5), row(3, "c", 6)})), OK);
    EXPECT_EQ(result(worker, request(DB_INSUPD, {row(4, "d", 7), row(2, "a", 8)})), OK);
    EXPECT_EQ(result(worker, request(DB_DELETE, {row(1, "b")})), OK);
    EXPECT_EQ(stored(), "1|a|5.0\n2|a|8.0\n3|c|6.0\n4|d|7.0\n");

    const auto read = [&](TDBCTRLREC wanted) {
        const auto status = ask(worker, std::move(wanted));
        const auto* const found = dynamic_cast<const CDB_ANSREADMSG*>(status.get());
        return found ? shown(found->Rows.Get_Value()) : Lines{std::string(enumeration::image(status->status.result))};
    };
    EXPECT_EQ(read(request(DB_READ, {row(3, "c")})), expected({row(3, "c", 6)}));
    TDBCTRLREC keys_apart = request(DB_READ, {});
    keys_apart.dataValue = {};
    keys_apart.conditionValue = rows({row(2, "a")});
    EXPECT_EQ(read(keys_apart), expected({row(2, "a", 8)}));
    TDBCTRLREC condition = request(DB_READ, {});
    condition.Condition = "level < ? ORDER BY id DESC";
    condition.conditionValue = record_of({{value(global::TUNIVALKIND::RE, 7)}});
    EXPECT_EQ(read(condition), expected({row(3, "c", 6), row(1, "a", 5)}));
    TDBCTRLREC missing = request(DB_READ, {row(9, "x")});
    missing.MaxRows = 0;
    EXPECT_EQ(read(missing), Lines{"ODBC_ERROR"});

    define("MR=3", database.data_source());
    Row any = row(0, "");
    any[0] = null(global::TUNIVALKIND::INT);
    any[1] = null(global::TUNIVALKIND::TXT);
    EXPECT_EQ(result(worker, request(DB_READ, {any})), TOO_MANY_ROWS_IN_SELECT);
}

TEST_F(StoredRows, StayAsTheyWereAfterABadRequest) {
    Worker worker(plant.con(-1));
    EXPECT_EQ(connect(worker, 7, 2)->status.result, OK);
    EXPECT_EQ(connect(worker, 8, 1)->status.result, OK);
    const std::string long_name(4000, 'x');
    const std::string before = stored();

    struct Case {
        const char* name;
        TDBCTRLREC request;
        TRESULTCODE result;
    };
    TDBCTRLREC other_structure = request(DB_INSERT, {row(5, "x")});
    other_structure.dataValue.record().word = 1;
    TDBCTRLREC number = request(DB_INSERT, {});
    number.dataValue = value(global::TUNIVALKIND::INT, 5);
    TDBCTRLREC two_by_condition = request(DB_UPDATE, {row(1, "x"), row(2, "x")});
    two_by_condition.Condition = "id = 1";
    Row no_id = row(0, "a");
    no_id[0] = null(global::TUNIVALKIND::INT);
    Row no_name = row(1, "");
    no_name[1] = null(global::TUNIVALKIND::TXT);
    const Case cases[] = {
        {"unknown handle", request(DB_DELETE, {row(1, "a")}, 9), QLN_SEQUENCE_ERROR},
        {"reading handle", request(DB_DELETE, {row(1, "a")}, 8), EDIT_DISABLE},
        {"no operation", request(m::db::TDBOPERATION{9}, {row(1, "a")}), OTHER_ERROR},
        {"unusable key of a delete", request(DB_DELETE, {row(1, long_name)}), BAD_CONDITION},
        {"unusable key of an update", request(DB_UPDATE, {row(1, long_name, 5)}), BAD_CONDITION},
        {"key that only the second row has", request(DB_UPDATE, {no_name, row(1, "a", 5)}), BAD_CONDITION},
        {"no keys", request(DB_DELETE, {{no_id[0], no_name[1], no_id[2]}}), BAD_CONDITION},
        {"third row fails", request(DB_INSERT, {row(5, "x"), row(6, "x"), row(1, "a")}), ODBC_ERROR},
        {"third row is missing", request(DB_UPDATE, {row(1, "a", 5), row(1, "b", 5), row(9, "a", 5)}), ODBC_ERROR},
        {"second half fails", two_by_condition, ODBC_ERROR},
        {"no value", request(DB_INSERT, {row(5, "x"), no_id}), ODBC_ERROR},
        {"other structure", other_structure, QLN_SEQUENCE_ERROR},
        {"no record", number, QLN_SEQUENCE_ERROR},
        {"too few columns", request(DB_INSERT, {{value(global::TUNIVALKIND::INT, 5)}}), QLN_SEQUENCE_ERROR},
    };
    for (const Case& expected : cases) {
        SCOPED_TRACE(expected.name);
        EXPECT_EQ(result(worker, expected.request), expected.result);
        EXPECT_EQ(result(worker, request(DB_UPDATE, {row(2, "a", 0)})), OK); // would commit changes that were left
        EXPECT_EQ(stored(), before);
    }
    two_by_condition.operation = DB_INSUPD; // the second row is inserted before the request fails
    two_by_condition.dataValue = rows({row(1, "a"), row(5, "x")});
    EXPECT_EQ(result(worker, two_by_condition), ODBC_ERROR);
    EXPECT_EQ(result(worker, request(DB_UPDATE, {row(2, "a", 0)})), OK);
    EXPECT_EQ(stored(), before);
    expect_no_more_answers();
}

TEST_F(StoredRows, AreWrittenWithoutAHandleAsTheTableAllows) {
    Worker worker(plant.con(-1)), in_transaction(plant.con(40, 2));
    const Table new_row{row(5, "x")};
    EXPECT_EQ(result(worker, request(DB_INSERT, new_row, 0)), OK);
    EXPECT_EQ(result(worker, request(DB_INSERT, new_row, 0)), ODBC_ERROR);
    EXPECT_EQ(worker.con.handles.count(), 0);

    // In a database transaction, other connections do not see the change before the commit.
    in_transaction.con.Task_NTC = false;
    auto start = std::make_unique<m::db::CSTARTDBTRANSACTION>();
    start->TransactId = 40;
    serve(in_transaction, std::make_unique<TMSGQUEUEEL>(std::move(start)));
    EXPECT_EQ(result_of(40), OK);
    const std::string before = stored();
    EXPECT_EQ(result(in_transaction, request(DB_DELETE, new_row, 0)), OK);
    EXPECT_EQ(result(in_transaction, request(DB_READ, new_row, 0)), OK);
    EXPECT_EQ(in_transaction.con.handles.count(), 1);
    EXPECT_EQ(stored(), before);
    serve(in_transaction, end_of(40));
    EXPECT_EQ(stored(), before);
    EXPECT_EQ(in_transaction.con.handles.count(), 0);
    EXPECT_EQ(result(in_transaction, request(DB_DELETE, new_row, 0)), DATABASE_OPEN_ERROR);

    define_table(1);
    EXPECT_EQ(result(worker, request(DB_INSERT, new_row, 0)), EDIT_DISABLE);
    EXPECT_EQ(result(worker, request(DB_READ, new_row, 0)), OK);
    define_table(TTABLEDEFINITION::no_access);
    TDBCTRLREC reading = request(DB_READ, new_row, 0);
    reading.bSendDebug = true;
    reading.Comment = "a report";
    EXPECT_EQ(result(worker, reading), INVALID_ACCESS);
    EXPECT_EQ(
        kernel.wait_for<m::db::CDB_DBG_STR>()->text,
        "Db PLANT con 1:DBS_READ - insufficient permission (need at least READ) to access object Samples (opened in a report)");
    EXPECT_EQ(worker.con.handles.count(), 0);
}

TEST_F(StoredRows, ArriveInBlocks) {
    database.client("DELETE FROM t; WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 2500) "
                    "INSERT INTO t SELECT i, 'n', 0 FROM n;");
    Worker worker(plant.con(-1));
    std::vector<std::int32_t> counters, sizes;
    const auto note = [&](const m::CTRANSSTATUS& status) {
        const auto& answer = dynamic_cast<const CDB_ANSREADMSG&>(status);
        EXPECT_EQ(answer.status.TID, 11);
        counters.push_back(answer.counter);
        sizes.push_back(global::Rec_Rows(answer.Rows.Get_Value()));
    };
    note(*ask(worker, request(DB_READ, {}, 0)));
    while (counters.back() != CDB_ANSREADMSG::last_block) note(*kernel.wait_for<CDB_ANSREADMSG>());
    EXPECT_EQ(counters, (std::vector<std::int32_t>{0, 1, CDB_ANSREADMSG::last_block}));
    EXPECT_EQ(sizes, (std::vector<std::int32_t>{1024, 1024, 452}));
}

// When the connection breaks or a deadlock ends the transaction, the rows that were written before are lost. So the request
// must fail, even if all later steps succeed.
TEST_F(TableRequests, FailWhenTheirTransactionIsLost) {
    const auto column = [](const char* name, int type) {
        return "row c|s|t|" + std::string(name) + "|" + std::to_string(type) + "|X|10|20|NULL|10|1|r|d|1|1|1|1|YES\n";
    };
    const std::string catalogue =
        "answer SQLColumnsW SUCCESS\n" + column("id", SQL_INTEGER) + column("name", SQL_VARCHAR) + column("level", SQL_DOUBLE);
    struct Case {
        m::db::TDBOPERATION operation;
        const char* executions;
        TRESULTCODE result;
    };
    const char *const lost = "answer SQLExecute DEAD 08S01 3 lost\n",
                      *const deadlock = "answer SQLExecute ERROR 40001 3 deadlock\n",
                      *const done = "answer SQLExecute SUCCESS\n";
    const std::string lost_later = std::string(done) + lost, deadlock_later = std::string(done) + deadlock;
    // The second update changes no row. The program then counts the rows, to check whether the row has these values already,
    // and loses the connection after that.
    const std::string lost_at_the_count = "answer SQLExecute SUCCESS\ncount 1\nanswer SQLExecute SUCCESS\n"
                                          "answer SQLExecute SUCCESS\ncount 1\nrow 1\n"
                                          "answer SQLPrepareW SUCCESS\nanswer SQLPrepareW DEAD 08S01 3 lost\n";
    const Case cases[] = {{DB_INSERT, lost, QLN_CONNECTION_BROKEN_ERROR},
                          {DB_UPDATE, lost, QLN_CONNECTION_BROKEN_ERROR},
                          {DB_DELETE, lost, QLN_CONNECTION_BROKEN_ERROR},
                          {DB_READ, lost, QLN_CONNECTION_BROKEN_ERROR},
                          {DB_INSUPD, lost_later.c_str(), QLN_CONNECTION_BROKEN_ERROR},
                          {DB_UPDATE, lost_at_the_count.c_str(), QLN_CONNECTION_BROKEN_ERROR},
                          {DB_INSUPD, deadlock_later.c_str(), ODBC_ERROR}};
    for (const Case& expected : cases) {
        SCOPED_TRACE(enumeration::image(expected.operation));
        const ScriptedDriver driver(catalogue + "always SQLExecute SUCCESS\ncount 1\n");
        define_table(TTABLEDEFINITION::read_and_write);
        Worker worker(plant.con(-1));
        EXPECT_EQ(connect(worker, 7, 2)->status.result, OK);
        driver.add(expected.executions);
        const auto failure = ask(worker, request(expected.operation, {row(1, "a"), row(2, "b")}));
        EXPECT_EQ(failure->status.result, expected.result);
        EXPECT_EQ(failure->status.ExtErrorCode, 3) << failure->status.text; // the error code of the driver
        EXPECT_EQ(result(worker, request(expected.operation, {row(1, "a")})), OK);

        EXPECT_EQ(After_Failed_Check(worker, *Find_Table(table_id)).result, FATAL_ERROR);
        CloseDatabase(worker.con, true);
        EXPECT_EQ(After_Failed_Check(worker, *Find_Table(table_id)).result, QLN_CONNECTION_BROKEN_ERROR);
        End_Worker(worker.con);
    }
}
