// The requests of scripts, on real databases.
#include "quillon/nrstruct_sql/login.h"
#include "tests/quillon/script/script_run.h"

using namespace utility;
using enum global::TUNIVALKIND;

namespace {

class ScriptRequests : public ScriptRun, public testing::WithParamInterface<Engine> {
protected:
    ScriptRequests() {
        nrstruct_sql::Initialize(); // sets the locale that SQLite's driver needs for SQL texts
        database.client("CREATE TABLE t (a INTEGER PRIMARY KEY, b VARCHAR(20));");
        define("MR=3", database.data_source());
    }

    std::string keys() const {
        std::string found = database.client("SELECT a FROM t ORDER BY a;");
        std::ranges::replace(found, '\n', ' ');
        return found;
    }

    const TestDatabase database{GetParam()};
};

} // namespace

TEST_P(ScriptRequests, GoFromTheConnectToTheRows) {
    Worker worker(plant.con(-1));
    const auto connected = answer_to(worker, connect_request());
    EXPECT_EQ(connected->status.result, TRESULTCODE::OK);
    EXPECT_EQ(dynamic_cast<m::db::CSQL_ANSCONNECTMSG&>(*connected).TransactId, handle);

    const std::string by_key = "SELECT a, b FROM t WHERE a > #PAR# ORDER BY a";
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (1, 'x'), (2, '\u017E'), (3, NULL), (4, 'z')")), "OK 4");
    EXPECT_EQ(answered(worker, exec("UPDATE t SET b = 'y' WHERE a = 1")), "OK 1");
    EXPECT_EQ(answered(worker, select("SELECT a, b FROM t ORDER BY a", {INT, TXT}, 100)),
              "TOO_MANY_ROWS_IN_SELECT [INT 1, TXT 'y'] [INT 2, TXT '\u017E'] [INT 3, TXT null]");
    EXPECT_EQ(answered(worker, select("SELECT a FROM t ORDER BY a", {INT}, 2)), "OK [INT 1] [INT 2]");
    EXPECT_EQ(answered(worker, prepare(by_key, {INT, TXT}, true)), "OK");
    EXPECT_EQ(answered(worker, bind({value(INT, 1)})), "OK");
    EXPECT_EQ(answered(worker, fetch(2)), "OK [INT 2, TXT '\u017E'] [INT 3, TXT null]");
    EXPECT_EQ(answered(worker, fetch(2)), "OK [INT 4, TXT 'z']");
    EXPECT_EQ(answered(worker, fetch(2)), "OK");
    EXPECT_EQ(answered(worker, bind({value(INT, 3)})), "OK");
    EXPECT_EQ(answered(worker, fetch(2)), "OK [INT 4, TXT 'z']");
    EXPECT_EQ(answered(worker, prepare("DELETE FROM t WHERE a = #PAR#", {}, true)), "OK");
    EXPECT_EQ(answered(worker, bind({value(INT, 2)})), "OK");
    EXPECT_EQ(keys(), "1 3 4 ");

    EXPECT_EQ(answered(worker, select("DELETE FROM t WHERE a = 4", {}, 2)), "OK");
    EXPECT_EQ(keys(), "1 3 ");

    // A request that fails changes nothing, and its answer gives the reason.
    const auto failed = answer_to(worker, exec("INSERT INTO t VALUES (9, 'x'), (1, 'x')"));
    EXPECT_EQ(failed->status.status, mess32::TTRANSSTATUS::TR_ERROR);
    EXPECT_EQ(failed->status.result, TRESULTCODE::ODBC_ERROR);
    EXPECT_NE(failed->status.text, "");
    EXPECT_EQ(dynamic_cast<m::db::CSQL_ANSEXECDIRECT&>(*failed).RowCount, -1);
    EXPECT_EQ(answered(worker, select("SELECT nothing", {INT}, 2)), "ODBC_ERROR");
    EXPECT_EQ(answered(worker, prepare("SELECT nothing", {INT}, false)), "ODBC_ERROR");
    EXPECT_EQ(answered(worker, fetch(1)), "QLN_SEQUENCE_ERROR"); // the earlier statement has been freed, too
    EXPECT_EQ(answered(worker, prepare("INSERT INTO t VALUES (#PAR#, 'x')", {}, true)), "OK");
    EXPECT_EQ(answered(worker, bind({value(INT, 1)})), "ODBC_ERROR");
    EXPECT_EQ(keys(), "1 3 ");
    EXPECT_EQ(worker.con.handles.count(), 1);
    expect_no_more_answers();
}

TEST_P(ScriptRequests, EndTheirTransactionsAsTheySay) {
    Worker worker(plant.con(40));
    EXPECT_EQ(answered(worker, start(40)), "OK");
    EXPECT_EQ(answered(worker, connect_request()), "OK");
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (1, 'x')")), "OK 1");
    EXPECT_EQ(answered(worker, select("SELECT a FROM t", {INT}, 9)), "OK [INT 1]");
    EXPECT_EQ(worker.con.handles.count(), 2); // the select has left no handle
    EXPECT_EQ(keys(), "");
    EXPECT_EQ(answered(worker, control(40, commit)), "OK");
    EXPECT_EQ(keys(), "1 ");
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (2, 'x')")), "OK 1");
    EXPECT_EQ(answered(worker, control(40, rollback)), "OK");
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (3, 'x')")), "OK 1");
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (1, 'x')")), "ODBC_ERROR-1");
    EXPECT_EQ(answered(worker, control(40, commit)), "OK");
    EXPECT_EQ(keys(), "1 3 ");
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (4, 'x')")), "OK 1");
    serve(worker, end_of(40));
    EXPECT_EQ(keys(), "1 3 ");
}

// No column and no answer can contain such a value, but a parameter can.
TEST_P(ScriptRequests, SendAStateAsItsCode) {
    Worker worker(plant.con(-1));
    answered(worker, connect_request());
    const auto state = [](global::TUNIVALKIND kind, std::uint8_t code) {
        global::TUNIVAL value(kind, code);
        value.status = global::TSTATUSBIT::VALID;
        return value;
    };
    EXPECT_EQ(answered(worker, exec("INSERT INTO t VALUES (0, 'x'), (1, 'x'), (2, 'x'), (3, 'x'), (4, 'x'), (5, 'x')")),
              "OK 6");
    EXPECT_EQ(answered(worker, prepare("DELETE FROM t WHERE a = #PAR#", {}, true)), "OK");
    for (const global::TUNIVAL& value : {state(ST, 5), state(AL, 2), state(PR, 3), state(QX, 4)})
        EXPECT_EQ(answered(worker, bind({value})), "OK");
    EXPECT_EQ(keys(), "0 1 ");
    answered(worker, call("INSERT INTO t VALUES (in ?, 'x')", {state(ST, 5)}));
    EXPECT_EQ(keys(), "0 1 5 ");
}

INSTANTIATE_TEST_SUITE_P(, ScriptRequests, testing::ValuesIn(engines), engine_name);

TEST_F(ScriptRun, CallsProcedures) {
    const TestDatabase database(Engine::postgresql);
    database.client("CREATE PROCEDURE twice(INOUT a INTEGER) LANGUAGE plpgsql AS $$ BEGIN a := 2 * a; END $$;");
    define("", database.data_source());
    Worker worker(plant.con(-1));
    answered(worker, connect_request());
    EXPECT_EQ(answered(worker, call("CALL twice(inout ?)", {value(INT, 7)})), "OK [INT 14]");
    EXPECT_EQ(answered(worker, call("CALL thrice(inout ?)", {value(INT, 7)})), "ODBC_ERROR [INT 7]");
    // The procedure returns a value that an answer cannot contain.
    EXPECT_EQ(answered(worker, call("CALL thrice(inout ?)", {global::TUNIVAL(AL)})), "ODBC_ERROR");
}
