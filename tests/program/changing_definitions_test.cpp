// Definitions that change while the program runs. A request must be executed with the definitions that were valid when it was
// sent, or refused.
#include <set>
#include <string>
#include <vector>

#include "tests/kernel/rows_text.h"
#include "tests/program/database_run.h"
#include "tests/support/eventually.h"

namespace {

class ChangingDefinitions : public DatabaseRun {
protected:
    explicit ChangingDefinitions(Engine engine, const std::string& options = {}) : DatabaseRun(engine, options) {
        database.client("CREATE TABLE t (id INTEGER, low INTEGER, high INTEGER);");
        run(structure);
        run("table T PLANT RANGE " + table("t"));
    }

    std::string rows(const std::string& name = "t") const {
        return database.client("SELECT id, low, high FROM " + name + " ORDER BY id, low;");
    }

    // Compares only the beginning of each outcome, without the error message of the database.
    void expect_outcomes(std::initializer_list<Exchange> exchanges) {
        for (const Exchange& exchange : exchanges)
            EXPECT_EQ(run(exchange.request).outcome.substr(0, exchange.answer.size()), exchange.answer) << exchange.request;
    }
    // Opens a handle, a page connection and a browser on the table T, after closing those of an earlier call.
    void open_all() {
        for (const char* const end : {"close h", "end_browser b"})
            if (is_open_) run(end);
        is_open_ = true;
        expect_outcomes({{"open h T", "OK"}, {"pages p T 10 edit", "OK"}, {"browse b T 10 edit", "editable"}});
    }

    const std::string structure = "structure RANGE id:INT low:INT high:INT";
    const std::string reordered = "structure RANGE id:INT high:INT low:INT";
    const std::string changed = "TR_ERROR STRUCT_CHANGE", read_only = "TR_ERROR EDIT_DISABLE";

private:
    bool is_open_ = false;
};

struct OnAll : ChangingDefinitions, testing::WithParamInterface<Engine> {
    OnAll() : ChangingDefinitions(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(ChangingDefinitions, OnAll, testing::ValuesIn(engines), engine_name);

struct OnPostgresql : ChangingDefinitions {
    OnPostgresql() : ChangingDefinitions(Engine::postgresql) {}
};

} // namespace

// --- databases

TEST_P(OnAll, ADatabaseThatMovesIsWrittenInItsNewPlaceOnly) {
    const TestDatabase next(GetParam());
    next.client("CREATE TABLE t (id INTEGER, low INTEGER, high INTEGER);");
    const std::string parameters = " PRE=1;NTC=1;CLOSE=-1";
    run("database PLANT " + database.data_source() + parameters);
    expect_outcomes({{"insert T (1)", "OK"},
                     {"open h T", "OK"},
                     {"connect c PLANT", "OK"},
                     {"begin t PLANT", "OK"},
                     {"insert T@t (2)", "OK"}});

    run("database PLANT " + next.data_source() + parameters);
    expect_outcomes({{"insert T@t (3)", "OK"}, // the transaction ends in the database in which it began
                     {"commit t", "OK"},
                     {"insert T@t (4)", "OK"},
                     {"commit t", "OK"},
                     {"close t", ""},
                     {"insert T (5)", "OK"},
                     {"insert h (6)", "OK"},
                     {"execute c INSERT INTO t VALUES (7, 0, 0)", "OK, 1 rows"},
                     {"begin t PLANT", "OK"},
                     {"insert T@t (8)", "OK"},
                     {"commit t", "OK"},
                     {"close t", ""}});
    EXPECT_EQ(database.client("SELECT id FROM t ORDER BY id;"), "1\n2\n3\n");
    EXPECT_EQ(next.client("SELECT id FROM t ORDER BY id;"), "4\n5\n6\n7\n8\n");

    run("database PLANT " + database.data_source() + parameters + ";OFF");
    run("database PLANT " + database.data_source() + parameters);
    expect_outcomes({{"insert T (9)", "OK"}, {"delete T (1)", "OK"}});
    EXPECT_EQ(database.client("SELECT id FROM t ORDER BY id;"), "2\n3\n9\n");
}

// A table whose name has no schema is searched in the schema of the database's user.
TEST_F(OnPostgresql, AnotherUserHasAnotherSchema) {
    const std::string first = "first_" + database.data_source(), second = "second_" + database.data_source();
    for (const std::string& user : {first, second})
        database.client("CREATE ROLE " + user + " LOGIN SUPERUSER; CREATE SCHEMA " + user + "; CREATE TABLE " + user +
                        ".own (id INTEGER, low INTEGER, high INTEGER);");
    const auto log_in_as = [&](const std::string& user) {
        stand_in::define(kernel, stand_in::Database{.id = static_cast<std::uint32_t>(words.number("PLANT")),
                                                    .name = "PLANT",
                                                    .data_source = database.data_source(),
                                                    .user = user});
    };
    run("table OWN PLANT RANGE own");
    log_in_as(first);
    expect_outcomes({{"insert OWN (1)", "OK"}, {"open h OWN", "OK"}, {"browse b OWN 10 edit", "editable"}});
    log_in_as(second);
    expect_outcomes(
        {{"insert OWN (2)", "OK"}, {"insert h (3)", "OK"}, {"add_row b (4, 0, 0)", "OK"}, {"refresh b 1 10", "3 ="}});
    EXPECT_EQ(database.client("SELECT id FROM " + first + ".own;"), "1\n");
    EXPECT_EQ(database.client("SELECT id FROM " + second + ".own ORDER BY id;"), "2\n3\n4\n");
}

// --- tables and structures

TEST_P(OnAll, WhatIsOpenDoesNotWriteByOldDefinitions) {
    // With one connection, a write has told all browsers of its change before the next one is opened. A later refresh would
    // show it the new definitions.
    run("database PLANT " + database.data_source() + " NTC=1");
    const auto expect_changed = [&](std::initializer_list<const char*> requests) {
        for (const char* const request : requests) expect_outcomes({{request, changed}});
    };
    expect_outcomes({{"insert T (1, 10, 90)", "OK"}});
    open_all();
    run(reordered);
    run("refreshed b"); // so the browser knows the new order of the columns
    expect_changed({"insert h (2, 91, 11)", "read h", "page_insert p (2, 91, 11)", "page_read p 1"});
    EXPECT_EQ(run_when_seen("add_row b (2, 91, 11)").outcome, "OK");
    expect_outcomes({{"insert T (3, 92, 12)", "OK"}});
    EXPECT_EQ(rows(), "1|10|90\n2|11|91\n3|12|92\n");
    open_all();
    expect_outcomes({{"insert h (4, 93, 13)", "OK"}, {"page_insert p (5, 94, 14)", "OK"}});
    EXPECT_EQ(rows(), "1|10|90\n2|11|91\n3|12|92\n4|13|93\n5|14|94\n");

    // The structure is changed and then withdrawn.
    run(structure);
    run("refreshed b");
    run("withdraw RANGE");
    expect_changed({"insert h (6, 15, 95)", "read h", "page_insert p (6, 15, 95)"});
    EXPECT_EQ(rows(), "1|10|90\n2|11|91\n3|12|92\n4|13|93\n5|14|94\n");

    // The table gets another key. Some of these rows differ only in the second key column.
    run(structure);
    database.client("DELETE FROM t; INSERT INTO t VALUES (1, 1, 0), (1, 2, 0), (2, 1, 0);");
    run("refreshed b");
    open_all();
    run("table T PLANT RANGE " + table("t") + " 1,2");
    expect_changed({"delete h (1, 2)", "page_delete p 1 1", "remove_row b 1"});
    expect_outcomes({{"delete T (1, 2)", "OK"}, {"refresh b 1 10", "2 ="}, {"remove_row b 1", "OK"}});
    EXPECT_EQ(rows().size(), 6U);

    // The name and number T now stand for another database table.
    database.client("CREATE TABLE u (id INTEGER, low INTEGER, high INTEGER); DELETE FROM t;");
    for (const bool is_dropped : {false, true}) {
        run("table T PLANT RANGE " + table("t"));
        open_all();
        if (is_dropped) run("drop T");
        run("table T PLANT RANGE " + table("u"));
        expect_changed({"insert h (1)", "read h", "page_insert p (1, 0, 0)", "add_row b (1, 0, 0)"});
        expect_outcomes({{"insert T (2, 0, 0)", "OK"}});
    }
    EXPECT_EQ(rows(), "");
    EXPECT_EQ(rows("u"), "2|0|0\n2|0|0\n");
    EXPECT_NE(text_log().find("definition"), std::string::npos);
}

TEST_P(OnAll, WhatIsOpenOutlivesDefinitionsThatSayTheSame) {
    const TestDatabase other(GetParam());
    open_all();
    expect_outcomes({{"connect c PLANT", "OK"}, {"prepare c INT SELECT 1", "OK"}});
    for (const std::string parameters : {"", " PRE=1;MAX=7;EO=5"}) { // the second definition keeps the connections, too
        run("database PLANT " + database.data_source() + parameters);
        run(structure);
        run("refreshed b");
        run("table T PLANT RANGE " + table("t"));
        run("defined");
    }
    expect_outcomes({{"insert h (1, 10, 90)", "OK"},
                     {"page_insert p (2, 11, 91)", "OK"},
                     {"add_row b (3, 12, 92)", "OK"},
                     {"fetch c 1", "OK"}});
    run(structure + " remark:TEXT");
    run("refreshed b");
    expect_outcomes({{"insert h (4, 13, 93)", "OK"}, {"page_insert p (5, 14, 94)", "OK"}});
    run("withdraw RANGE");
    expect_outcomes({{"insert h (6, 15, 95)", "OK"}, {"page_insert p (7, 16, 96)", "OK"}});
    EXPECT_EQ(rows(), "1|10|90\n2|11|91\n3|12|92\n4|13|93\n5|14|94\n6|15|95\n7|16|96\n");
}

TEST_P(OnAll, ARightThatIsTakenAwayIsGone) {
    database.client("CREATE TABLE u (id INTEGER, low INTEGER, high INTEGER); INSERT INTO t VALUES (1, 0, 0);"
                    "INSERT INTO u VALUES (1, 0, 0);");
    open_all();
    expect_outcomes({{"connect c T", "OK"}});
    for (const std::string right : {"1", "0"}) {
        run("table T PLANT RANGE " + table("t") + " 1 " + right);
        expect_outcomes({{"page_insert p (2, 0, 0)", read_only},
                         {"remove_row b 1", read_only},
                         {"execute c DELETE FROM t", read_only},
                         {"prepare c INT DELETE FROM t", "TR_ERROR"},
                         {"delete h (1)", right == "1" ? read_only : "TR_ERROR INVALID_ACCESS"}});
    }
    // The browser had the right to edit the first table. A refresh must not give it that right for a table that is read-only.
    run("table T PLANT RANGE " + table("u") + " 1 1");
    expect_outcomes({{"refresh b 1 10", "1 ="}, {"remove_row b 1", read_only}});
    EXPECT_EQ(rows() + rows("u"), "1|0|0\n1|0|0\n");

    run("table T PLANT RANGE " + table("t"));
    expect_outcomes({{"insert h (2, 0, 0)", "OK"},
                     {"page_insert p (3, 0, 0)", "OK"},
                     {"refresh b 1 10", "3 ="},
                     {"remove_row b 1", "OK"},
                     {"execute c DELETE FROM t", "OK, 2 rows"}});
}

// --- requests that wait

namespace {

// Another transaction holds a lock, and the only connection of the pool waits for it.
class BehindALock : public ChangingDefinitions {
protected:
    explicit BehindALock(const std::string& options = {}) : ChangingDefinitions(Engine::postgresql, options) {
        database.client("CREATE TABLE gate (id INTEGER); CREATE TABLE u (id INTEGER, low INTEGER, high INTEGER);");
        run("database LOCKS " + database.data_source());
        expect(
            {{"begin lock LOCKS", "OK"}, {"connect l LOCKS@lock", "OK"}, {"execute l LOCK TABLE public.gate", "OK, 0 rows"}});
    }

    // `select` and `insert` send a request and return its number, without waiting for the answer.
    std::int32_t select(const std::string& statement) {
        m::db::CSQL_SELECTMSG request;
        request.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
        request.colKinds.push_back(global::TUNIVALKIND::INT);
        request.MaxRows = 10;
        request.Statement = statement;
        request.TransactId = stand_in::next_request();
        kernel.send(request);
        return request.TransactId;
    }
    std::int32_t insert(std::string row) {
        m::db::CDB_CTRLMSG request;
        m::db::TDBCTRLREC& data = request.ctrlData;
        data.operation = m::db::TDBOPERATION::DB_INSERT;
        data.bDbsOperation = true;
        data.DbTableId = static_cast<std::uint32_t>(words.number("T"));
        data.dataValue = stand_in::next_rows(row);
        data.dataValue.record().word = static_cast<std::uint32_t>(words.number("RANGE"));
        data.TransactId = stand_in::next_request();
        kernel.send(request);
        return data.TransactId;
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }

    std::int32_t begin_to_wait() {
        const std::int32_t slow = select("SELECT id FROM public.gate");
        EXPECT_TRUE(eventually([&] {
            return database.client("SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND "
                                   "wait_event_type = 'Lock';") == "1\n";
        }));
        return slow;
    }
};

struct WithoutAWaitingLine : BehindALock {
    WithoutAWaitingLine() : BehindALock("/KS1") {}
};

} // namespace

TEST_F(BehindALock, NothingIsExecutedByDefinitionsThatCameLater) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"select PLANT INT SELECT 1", "OK\n1"}});
    const std::int32_t slow = begin_to_wait();
    const std::int32_t by_old_order = insert("(1, 10, 90)");
    run(reordered);
    const std::int32_t into_old_table = insert("(2, 91, 11)");
    run("table T LOCKS RANGE public.u");
    expect({{"close lock", ""}});
    EXPECT_EQ(answer(slow), "OK");
    EXPECT_EQ(answer(by_old_order), changed);
    EXPECT_EQ(answer(into_old_table), changed);
    EXPECT_EQ(rows() + rows("u"), "");
}

TEST_F(WithoutAWaitingLine, ANewConnectionTakesRequestsAsSoonAsItIsOpen) {
    run("database PLANT " + database.data_source() + " NTC=1");
    const std::int32_t slow = begin_to_wait();
    const std::int32_t quick = select("SELECT 1");
    expect({{"close lock", ""}});
    EXPECT_EQ(answer(slow), "OK");
    EXPECT_EQ(answer(quick), "OK");
}
