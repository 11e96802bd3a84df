// Messages from clients and from the kernel that are not database requests, and notices that the program sends unasked: pings,
// triggers, client contexts, deleted objects, numbers of connections.
#include <atomic>
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "messages/m-o/notices.h"
#include "messages/m-ping/ping.h"
#include "messages/m-registertabtrigger/table_triggers.h"
#include "messages/m/control.h"
#include "tests/kernel/blob_requests.h"
#include "tests/kernel/rows_text.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/program/database_run.h"
#include "tests/program/statement_gate.h"
#include "values/global/record.h"

using m::registertabtrigger::CREGISTERTABTRIGGER;
using m::registertabtrigger::CTABOPERATION;
using namespace std::chrono_literals;

namespace {

struct Notices : DatabaseRun {
    explicit Notices(Engine engine = Engine::sqlite) : DatabaseRun(engine, "/KD2") { // so that idle workers wake up often
        database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(20))");
        run("structure ITEM id:INT name:TEXT");
        run("table ITEMS PLANT ITEM " + table("items"));
    }

    std::uint32_t id(const std::string& name) const { return static_cast<std::uint32_t>(words.number(name)); }

    // Waits until everything that the message-processing thread has sent so far has arrived.
    void settle() { run("ping 0"); }

    template <class Message>
    void expect_none() {
        settle();
        EXPECT_EQ(kernel.next<Message>(), nullptr);
    }
    void expect_abort(std::uint32_t transaction) { EXPECT_EQ(kernel.wait_for<m::CTRANSABORT>()->header.transNr, transaction); }
};

struct Contexts : Notices {
    Contexts() : Notices(Engine::postgresql) { run("database ONE " + database.data_source() + " MAX=1;CLOSE=-1"); }

    std::string parameters_of(int owner, const std::string& source = "ONE") {
        run("owner " + std::to_string(owner));
        return run("select " + source +
                   " TXT SELECT rtrim(\"PARAM_NAME\") || '=' || rtrim(\"PARAM_VALUE\") FROM Norda_PROCESS_PARAMS "
                   "ORDER BY 1")
            .text();
    }
};

} // namespace

TEST_F(Notices, PingsComeBack) {
    expect({{"ping 0", "OK"}, {"ping 1000", "OK"}});
    m::ping::CPINGUNI ping;
    ping.header.priority = 3;
    ping.ping.replyTo = 77;
    std::string values = "(5, 'fünf', 5.5)";
    ping.values = global::all_values(stand_in::next_rows(values));
    const auto echo = kernel.ask<m::ping::CPINGUNI>(ping);
    ping.header.priority = 10;
    ping.header.clientId = stand_in::accepting().info.client_id;
    EXPECT_TRUE(*echo == ping);
}

// --- triggers

TEST_F(Notices, TriggersHearOfTheirTable) {
    run("table OTHER PLANT ITEM items");
    expect({{"trigger a ITEMS", "TAB_TRIGGER_INSTALLED"},
            {"trigger b ITEMS", "TAB_TRIGGER_INSTALLED"},
            {"trigger other OTHER", "TAB_TRIGGER_INSTALLED"},
            {"insert ITEMS (1, 'one')", "OK"}});
    for (const std::string name : {"a", "b"}) {
        const auto envelope = kernel.wait_for<m::CPACKEDMESS>();
        EXPECT_EQ(envelope->destination_id, 1U);
        EXPECT_EQ(envelope->header.transKind, 4);
        EXPECT_EQ(envelope->header.transNr, upkeep.transaction(name));
    }
    const auto both_hear = [&](const std::string& operation) { expect({{"notice a", operation}, {"notice b", operation}}); };

    expect({{"begin t PLANT", "OK"}, {"insert ITEMS@t (2, 'two')", "OK"}, {"read ITEMS@t (2)", "OK\n2|two"}});
    expect_none<CTABOPERATION>();
    expect({{"commit t", "OK"}});
    both_hear("TAB_CHANGED");

    m::db::CREFRESHTAB refresh;
    refresh.DbTableId = id("ITEMS");
    ask(kernel, refresh);
    both_hear("TAB_DB_REFRESH_TABLE");
    run("drop ITEMS");
    both_hear("TAB_DELETED");
    quillon.wait_for("CallTabTrigger: TAB_DELETED executed for table HOBJ = " + std::to_string(id("ITEMS")) +
                     " ( 2 trigger(s) detected).");

    // Triggers stay when their table is deleted and defined again. They end with their transactions.
    run("table ITEMS PLANT ITEM items");
    expect({{"finish a", ""}, {"insert ITEMS (3, 'three')", "OK"}, {"notice b", "TAB_CHANGED"}});
    expect({{"abort b", ""}, {"insert ITEMS (4, 'four')", "OK"}, {"read ITEMS (4)", "OK\n4|four"}});
    expect_none<CTABOPERATION>();
}

TEST_F(Notices, TriggersLiveInLastingTransactions) {
    CREGISTERTABTRIGGER registration;
    registration.tableId = id("ITEMS");
    kernel.send(registration); // outside a transaction
    const std::uint32_t one_shot = kernel.begin_transaction(registration);
    kernel.send_from(55, registration);
    const auto envelope = kernel.wait_for<m::CPACKEDMESS>();
    EXPECT_EQ(envelope->destination_id, 55U) << "the abort goes to who has asked";
    EXPECT_EQ(envelope->header.transNr, one_shot);

    // Two triggers in one transaction both get notices, stay when another message of the transaction comes, and end together.
    run("trigger both 987654");
    registration.header.transKind = 2;
    registration.header.transNr = upkeep.transaction("both");
    kernel.send(registration);
    m::CTRANSSTATUS further;
    further.header.transKind = 5;
    further.header.transNr = upkeep.transaction("both");
    kernel.send(further);
    expect({{"notice both", "TAB_TRIGGER_INSTALLED"}, {"insert ITEMS (1, 'one')", "OK"}, {"notice both", "TAB_CHANGED"}});
    run("finish both");
    quillon.wait_for("CallTabTrigger: Destroy one CONTEXT for table HOBJ = 987654 - 0 remaining.");
    run("drop ITEMS");
    expect_none<CTABOPERATION>();
}

TEST_F(Notices, AKernelThatGoesAmongNoticesEndsTheProcess) {
    for (int number = 0; number < 20; ++number) run("trigger t" + std::to_string(number) + " ITEMS");
    m::db::CDB_CTRLMSG write;
    write.ctrlData.DbTableId = id("ITEMS");
    write.ctrlData.bDbsOperation = true;
    write.ctrlData.operation = m::db::TDBOPERATION::DB_DELETE;
    write.ctrlData.Condition = "id = 0";
    for (int count = 0; count < 500; ++count) {
        write.ctrlData.TransactId = stand_in::next_request();
        kernel.send(write);
    }
    for (int count = 0; count < 20; ++count) run("notice t0");
    kernel.cut();
    EXPECT_EQ(quillon.exit_code(), 3);
    kernel.wait_for_end();
    while (kernel.next<m::CTRANSSTATUS>()) {
    }
}

// --- client contexts

TEST_F(Contexts, EachOwnerFindsItsOwn) {
    run("declare first 1 user=Žofie shift=2 nothing");
    run("declare second 2 User=Karl formula=a=b empty=");
    for (int turn = 0; turn < 2; ++turn) {
        EXPECT_EQ(parameters_of(1), "OK\nSHIFT=2\nUSER=Žofie");
        EXPECT_EQ(parameters_of(2), "OK\nEMPTY=\nFORMULA=a=b\nUSER=Karl");
        EXPECT_EQ(parameters_of(0), "OK");
    }
    run("redeclare 1 Shift line=7 USER=Eva");
    EXPECT_EQ(parameters_of(1), "OK\nLINE=7\nUSER=Eva");
    run("finish first");
    EXPECT_EQ(parameters_of(1), "OK");
    EXPECT_EQ(parameters_of(2), "OK\nEMPTY=\nFORMULA=a=b\nUSER=Karl");

    // A new context has the same version number as the one that it replaces.
    run("abort second");
    run("declare again 2 user=Otto");
    EXPECT_EQ(parameters_of(2), "OK\nUSER=Otto");
}

TEST_F(Contexts, OutliveWhatIsTakenBack) {
    run("declare first 1 user=Eva");
    run("table SHOWN ONE ITEM " + table("items") + " 1 1"); // read-only, so requests to this table are never committed
    for (int turn = 0; turn < 2; ++turn) EXPECT_EQ(parameters_of(1, "SHOWN"), "OK\nUSER=Eva");

    run("begin t PLANT");
    EXPECT_EQ(parameters_of(1, "PLANT@t"), "OK\nUSER=Eva");
    run("rollback t");
    EXPECT_EQ(parameters_of(1, "PLANT@t"), "OK\nUSER=Eva");

    run("select ONE INT SELECT pg_terminate_backend(pg_backend_pid())::int");
    EXPECT_EQ(parameters_of(1), "OK\nUSER=Eva") << "in the new session";
    for (const std::string statement :
         {"DISCARD TEMP", "SELECT 1; DROP TABLE Norda_PROCESS_PARAMS", "TRUNCATE Norda_PROCESS_PARAMS"}) {
        for (const std::string place : {"ONE", "PLANT@t"}) {
            run("connect c " + place);
            EXPECT_TRUE(run("execute c " + statement).outcome.starts_with("OK"));
            EXPECT_EQ(parameters_of(1, place), "OK\nUSER=Eva") << statement << " in " << place;
        }
    }

    // A session that was used for a client's database transaction is used by another client next, and the other client's
    // transaction is rolled back in different ways. The session must always have the parameters of its present client.
    run("close t");
    run("declare second 2 user=Karl");
    database.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity "
                    "WHERE datname = current_database() AND pid <> pg_backend_pid();");
    EXPECT_EQ(parameters_of(2), "OK\nUSER=Karl") << "although its session has ended before";
    run("database TWO " + database.data_source() + " PRE=2;NTC=1;MAX=2");
    database.client("CREATE TABLE late (v INTEGER UNIQUE DEFERRABLE INITIALLY DEFERRED)");
    for (const auto& [other, its_own] : {std::pair(2, "OK\nUSER=Karl"), std::pair(0, "OK")}) {
        for (const std::string failure : {"INSERT INTO late VALUES (1), (1)", "SELEKT 1", "ROLLBACK"}) {
            SCOPED_TRACE(failure + " of " + std::to_string(other));
            run("owner 1");
            expect({{"begin t TWO", "OK"}});
            EXPECT_EQ(parameters_of(1, "TWO@t"), "OK\nUSER=Eva");
            expect({{"commit t", "OK"}, {"close t", ""}});

            run("owner " + std::to_string(other));
            expect({{"begin t TWO", "OK"}, {"connect in TWO@t", "OK"}});
            EXPECT_EQ(parameters_of(other, "TWO@t"), its_own);
            run("execute in " + failure);
            EXPECT_EQ(parameters_of(other, "TWO@t"), its_own);
            run("commit t");
            EXPECT_EQ(parameters_of(other, "TWO@t"), its_own);
            run("close t");
        }
    }
}

// Clients need not wait for an answer before they change or end their context.
TEST_F(Contexts, AreThoseOfTheMomentWhenARequestWasSent) {
    const StatementGate gate(database);
    database.client("CREATE TABLE changes (id INTEGER, who TEXT); CREATE TABLE pictures (id INTEGER, data BYTEA);"
                    "INSERT INTO pictures VALUES (5, NULL);"
                    "CREATE FUNCTION note() RETURNS TRIGGER LANGUAGE plpgsql AS $$ BEGIN INSERT INTO changes "
                    "SELECT NEW.id, (SELECT rtrim(\"PARAM_VALUE\") FROM Norda_PROCESS_PARAMS); RETURN NEW; END $$;"
                    "CREATE TRIGGER note AFTER INSERT ON items FOR EACH ROW EXECUTE FUNCTION note();"
                    "CREATE TRIGGER note AFTER UPDATE ON pictures FOR EACH ROW EXECUTE FUNCTION note();");
    const auto changes = [&] {
        return database.client("WITH gone AS (DELETE FROM changes RETURNING *) SELECT * FROM gone ORDER BY id;");
    };
    run("structure PICTURE id:INT");
    run("table PICTURES ONE PICTURE public.pictures");
    run("table ITEMS ONE ITEM " + table("items"));
    run("declare first 1 user=nobody");
    run("owner 1");
    expect({{"connect c ONE", "OK"}, {"open h ITEMS", "OK"}, {"open p PICTURES", "OK"}});

    std::vector<std::int32_t> sent;
    const auto outcome_of = [&](std::int32_t number) {
        return stand_in::outcome_of(*stand_in::wait_for_answer(kernel, number).message);
    };
    const auto send_as = [&](const std::string& user, auto request) {
        run("redeclare 1 user=" + user);
        sent.push_back(stand_in::number_of(request) = stand_in::next_request());
        kernel.send(request);
    };
    m::db::CSQL_EXECDIRECT statement;
    statement.Handle = words.number("c");
    statement.Statement = "INSERT INTO items SELECT wait_for_gate(), 'on a handle'";
    m::db::CSQL_SELECTMSG select;
    select.DbTableId = id("ONE");
    select.idOwner = stand_in::owner_of("1");
    select.colKinds.push_back(global::TUNIVALKIND::INT);
    select.MaxRows = 1;
    select.Statement = "INSERT INTO items VALUES (2, 'by a select') RETURNING id";
    m::db::CDB_CTRLMSG insert;
    insert.ctrlData.operation = m::db::TDBOPERATION::DB_INSERT;
    insert.ctrlData.DbTableId = id("ITEMS");
    insert.ctrlData.idOwner = select.idOwner;
    const auto row = [&](std::string values) {
        insert.ctrlData.dataValue = stand_in::next_rows(values);
        insert.ctrlData.dataValue.record().word = id("ITEM");
        return insert;
    };
    m::db::CDB_BLOB_CTRLMSG upload = blob_request(words.names(), "p data 1 (5)");
    upload.ctrlData.operation = m::db::TDBOPERATION::DB_UPDATE;
    upload.blobData = {1};

    send_as("Ann", statement);
    send_as("Bob", select);
    insert.ctrlData.Handle = words.number("h");
    send_as("Cid", row("(3, 'on a table handle')"));
    insert.ctrlData.bDbsOperation = true;
    send_as("Dan", row("(4, 'directly')"));
    run("redeclare 1 user=Eva");
    const stand_in::BlobTransfer transfer(kernel, upload);
    run("redeclare 1 user=somebody");
    transfer.send_block({});
    run("finish first");
    gate.open();
    for (const std::int32_t number : sent) EXPECT_EQ(outcome_of(number).substr(0, 2), "OK");
    EXPECT_EQ(stand_in::outcome_of(*transfer.answer()), "OK");
    EXPECT_EQ(changes(), "1|Ann\n2|Bob\n3|Cid\n4|Dan\n5|Eva\n");

    // The session has ended, and is opened again during the request.
    run("declare again 1 user=nobody");
    database.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity "
                    "WHERE datname = current_database() AND pid <> pg_backend_pid();");
    send_as("Fay", row("(6, 'after a repair')"));
    run("redeclare 1 user=somebody");
    EXPECT_EQ(outcome_of(sent.back()), "OK");
    EXPECT_EQ(changes(), "6|Fay\n");
}

// The worker opens the session again while nobody waits. What it does then must not become a part of the next transaction.
TEST_F(Contexts, ATransactionAfterALostSessionBeginsWhenItIsStarted) {
    run("database PLANT " + database.data_source() + " NTC=1;MAX=5;CLOSE=60");
    run("declare first 1 user=Eva");
    run("owner 1");
    expect({{"begin t PLANT", "OK"}, {"connect in PLANT@t", "OK"}});
    database.client("SELECT pg_terminate_backend(pid, 60000) FROM pg_stat_activity "
                    "WHERE datname = current_database() AND pid <> pg_backend_pid();");
    EXPECT_TRUE(run("execute in SELECT 1").outcome.starts_with("TR_ERROR"));
    run("close t");
    const auto is_open_again = [&] {
        return database.client("SELECT 1 FROM pg_stat_activity WHERE datname = current_database() AND pid <> pg_backend_pid() "
                               "AND state LIKE 'idle%';") != "";
    };
    while (!is_open_again()) std::this_thread::sleep_for(10ms);
    std::this_thread::sleep_for(200ms);
    const std::string before = database.client("SELECT clock_timestamp();");
    expect({{"begin u PLANT", "OK"},
            {"select PLANT@u INT SELECT (now() > '" + before.substr(0, before.find('\n')) + "')::int", "OK\n1"}});
}

// While the session cannot make the table for a reason that may pass, the client's changes are refused.
TEST_F(Contexts, NoChangeIsMadeWithoutItsUser) {
    database.client("CREATE TABLE changes (id INTEGER, who TEXT);"
                    "CREATE FUNCTION note() RETURNS TRIGGER LANGUAGE plpgsql AS $$ DECLARE who TEXT; BEGIN "
                    "IF to_regclass('pg_temp.norda_process_params') IS NOT NULL THEN "
                    "who := (SELECT rtrim(\"PARAM_VALUE\") FROM Norda_PROCESS_PARAMS); END IF; "
                    "INSERT INTO changes VALUES (NEW.id, who); RETURN NEW; END $$;"
                    "CREATE TRIGGER note AFTER INSERT ON items FOR EACH ROW EXECUTE FUNCTION note();"
                    "CREATE SEQUENCE attempts; CREATE TABLE cancelled (up_to INTEGER); INSERT INTO cancelled VALUES (0);"
                    "CREATE FUNCTION cancel() RETURNS EVENT_TRIGGER LANGUAGE plpgsql AS $$ BEGIN "
                    "IF nextval('attempts') <= (SELECT up_to FROM cancelled) THEN "
                    "RAISE 'cancelled' USING ERRCODE = 'query_canceled'; END IF; END $$;"
                    "CREATE EVENT TRIGGER cancel ON ddl_command_start WHEN TAG IN ('CREATE TABLE') EXECUTE FUNCTION cancel();");
    const auto cancel = [&](int attempts) {
        database.client("UPDATE cancelled SET up_to = " + std::to_string(attempts) + "; ALTER SEQUENCE attempts RESTART;");
    };
    const auto changes = [&] {
        return database.client("WITH gone AS (DELETE FROM changes RETURNING *) SELECT * FROM gone ORDER BY id;");
    };
    run("declare context 1 user=Ann");
    run("owner 1");
    int row = 0;
    const auto insert = [&](const std::string& handle) {
        return run("execute " + handle + " INSERT INTO items VALUES (" + std::to_string(++row) + ", 'one')").outcome;
    };
    for (const int attempts : {1, 3}) {
        const std::string name = "D" + std::to_string(attempts);
        run("database " + name + " " + database.data_source() + " MAX=1");
        cancel(attempts);
        expect({{"connect " + name + " " + name, "OK"}});
        EXPECT_EQ(insert(name), "OK, 1 rows") << attempts;
        EXPECT_EQ(changes(), std::to_string(row) + "|Ann\n");
    }
    cancel(99);
    run("connect c ONE");
    for (const std::string& outcome : {insert("c"), run("begin t PLANT").outcome})
        EXPECT_NE(outcome.find("could not get the parameters of its client"), std::string::npos) << outcome;
    EXPECT_EQ(changes(), "");
    cancel(0);
    EXPECT_EQ(insert("c"), "OK, 1 rows");
    EXPECT_EQ(changes(), std::to_string(row) + "|Ann\n");
}

// A standby server, for example, can become the primary one while the session exists.
TEST_F(Contexts, BeginWhenTheSessionMayWrite) {
    run("declare context 1 user=Ann");
    expect({{"connect c ONE", "OK"}, {"execute c SET SESSION CHARACTERISTICS AS TRANSACTION READ ONLY", "OK"}});
    EXPECT_TRUE(parameters_of(1).starts_with("TR_ERROR"));
    expect({{"select ONE INT SELECT 1", "OK\n1"}, {"connect d ONE", "OK"}});
    run("owner 0");
    expect({{"execute c SET SESSION CHARACTERISTICS AS TRANSACTION READ WRITE", "OK"}});
    EXPECT_EQ(parameters_of(1), "OK\nUSER=Ann");
}

TEST_F(Contexts, RefusedDeclarationsChangeNothing) {
    run("declare first 1 user=Eva");
    run("declare twice 1 user=Otto");
    expect_abort(upkeep.transaction("twice"));
    run("redeclare 2 user=Karl");
    quillon.wait_for("%NRQLN-E-DBCTX: Declaration of idOwner =DbCtx[ 2;-2] refused");
    m::db::CDBCTX_SETPARAMS declaration;
    declaration.idOwner = stand_in::owner_of("3");
    declaration.params.push_back("user=Ida");
    declaration.header.transKind = 5;
    declaration.header.transNr = upkeep.transaction("first");
    kernel.send(declaration);
    quillon.wait_for("%NRQLN-E-DBCTX: Unexpected message M.DB.CDBCTX_SETPARAMS");
    EXPECT_EQ(parameters_of(1), "OK\nUSER=Eva");
    EXPECT_EQ(parameters_of(2), "OK");
    EXPECT_EQ(parameters_of(3), "OK");

    // The contexts of two owners that were declared in one transaction end together.
    declaration.header.transKind = 1;
    kernel.send(declaration);
    EXPECT_EQ(parameters_of(3), "OK\nUSER=Ida");
    run("finish first");
    EXPECT_EQ(parameters_of(1), "OK");
    EXPECT_EQ(parameters_of(3), "OK");
}

TEST_F(Notices, ADatabaseWithoutTemporaryTablesServesAllTheSame) {
    expect({{"declare context 1 user=Eva", ""}, {"owner 1", ""}, {"insert ITEMS (1, 'one')", "OK"}});
    quillon.wait_for("Norda_PROCESS_PARAMS - Cannot create temporary table!");
    EXPECT_EQ(database.client("SELECT * FROM items"), "1|one\n");
}

// --- objects

TEST_F(Notices, AWithdrawnStructureLeavesItsTablesAlone) {
    expect({{"insert ITEMS (1, 'one')", "OK"}, {"open old ITEMS", "OK"}});
    m::o::CNEWSTATUS notice;
    notice.object_id = id("ITEM");
    notice.header.priority = 13;
    notice.new_status = 1;
    kernel.send(notice);
    expect_none<m::o::COBJECTCLOSE>();

    notice.new_status = 2;
    kernel.send(notice);
    kernel.send(notice);
    const auto closed = kernel.wait_for<m::o::COBJECTCLOSE>();
    EXPECT_EQ(closed->ObjID, id("ITEM"));
    EXPECT_EQ(closed->access, global::TACCESS::READ);
    EXPECT_EQ(closed->header.priority, 13U);
    expect_none<m::o::COBJECTCLOSE>();
    EXPECT_NE(
        text_log().find("Error: got CNewStatus with ID " + std::to_string(id("ITEM")) + " and structure not found in tree"),
        std::string::npos);

    run("open new ITEMS");
    for (const std::string target : {" ITEMS ", " new "}) {
        for (const std::string word : {"read", "read_counted", "insert", "update", "upsert", "delete"}) {
            EXPECT_TRUE(run(word + target + "(1, 'uno')").outcome.starts_with("TR_ERROR ")) << word << target;
        }
    }
    EXPECT_EQ(database.client("SELECT * FROM items"), "1|one\n");
    expect({{"read old (1)", "OK\n1|one"},
            {"structure ITEM id:INT name:TEXT", ""},
            {"insert ITEMS (2, 'two')", "OK"},
            {"delete ITEMS (1)", "OK"},
            {"read ITEMS", "OK\n2|two"}});

    expect({{"drop ITEMS", ""}, {"read ITEMS", "TR_ERROR QLN_SEQUENCE_ERROR"}, {"drop ITEMS", ""}, {"ping 0", "OK"}});
    EXPECT_NE(
        text_log().find("Error: object with ID " + std::to_string(id("ITEMS")) + " not found in table list, cannot delete!"),
        std::string::npos);
}

TEST_F(Notices, BrowsersAndBlobsBearWhatIsTakenBack) {
    database.client("ALTER TABLE items ADD picture BLOB; INSERT INTO items VALUES (1, 'one', x'01'), (2, 'two', x'02')");
    const std::string file = quillon.directory() / "picture", rows = "\n1|one\n2|two";
    expect({{"make_file " + file + " 100", ""},
            {"browse old ITEMS 5 order id", "read-only, 2 = 0 + 2 + 0" + rows},
            {"pages old_pages ITEMS 5 edit order id", "OK, 2 rows"},
            {"open old_rows ITEMS", "OK"}});
    const auto expect_new_ones_to_fail = [&] {
        for (const std::string& line :
             {"put_blob ITEMS picture 0 " + file + " key (1)", "put_blob ITEMS picture 16 " + file + " (1)",
              "get_blob ITEMS picture 16 " + file + ".copy key (1)", std::string("pages p ITEMS 5 edit")}) {
            EXPECT_TRUE(run(line).outcome.starts_with("TR_ERROR ")) << line;
        }
    };

    run("withdraw ITEM");
    expect_new_ones_to_fail();
    expect({{"browse b ITEMS 5", "FATAL_ERROR"},
            {"refresh_table ITEMS", "OK"},
            {"not_refreshed old", ""},
            {"first old", "2 = 0 + 2 + 0" + rows},
            {"refresh old 1 5 order id", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
            {"page_read old_pages 1", "OK" + rows},
            {"get_blob old_rows picture 0 " + file + ".copy key (2)", "OK, 1 bytes"},
            {"structure ITEM id:INT name:TEXT", ""},
            {"refreshed old", "2 = 0 + 2 + 0" + rows}});

    run("drop ITEMS");
    expect_new_ones_to_fail();
    expect({{"browse b ITEMS 5", "OBJECT_NOT_FOUND"},
            {"first old", "COMMAND_NOT_ACCEPT, 0 = 0 + 0 + 0, not read"},
            {"remove_row old 1", "TR_IGNORED OK"},
            {"page_delete old_pages 1 1", "TR_ERROR QLN_SEQUENCE_ERROR"},
            {"end_browser old", ""},
            {"close old_pages", ""},
            {"close old_rows", ""}});
    while (run("hark SHOW_HANDLE").outcome != "TR_ERROR") std::this_thread::yield(); // until no handle is left
    EXPECT_EQ(database.client("SELECT id, hex(picture) FROM items"), "1|01\n2|02\n");
}

TEST_F(Notices, TheKernelSeesTheNumberOfConnections) {
    const auto count_becomes = [&](std::int32_t count) {
        const auto message = kernel.wait_for<m::o::NV>(
            [&](const m::o::NV& each) { return each.id == id("TWO") && each.value.integer() == count; });
        EXPECT_TRUE(message->value.status.has(global::TSTATUSBIT::VALID));
        EXPECT_NEAR(message->value.time, nrcalendar::Clock(), 120);
    };
    expect({{"select DSN=" + database.data_source() + " INT SELECT 7", "OK\n7"}});
    run("database TWO " + database.data_source() + " PRE=2");
    count_becomes(2);
    expect({{"begin a TWO", "OK"}, {"begin b TWO", "OK"}, {"begin c TWO", "OK"}});
    count_becomes(3);
    while (kernel.next<m::o::NV>({}, [&](const m::o::NV& each) { return each.id == id("TWO"); })) {
    }
    for (const std::string name : {"a", "b", "c"}) run("close " + name);
    count_becomes(2);
    run("drop TWO");
    count_becomes(0);
    EXPECT_EQ(kernel.next<m::o::NV>({}, [](const m::o::NV& each) { return each.id == 0; }), nullptr);
}
