// Databases that do not answer, are full or have gone, or that deliver more than the network can take. Requests to them must
// wait or fail with an error, and all other requests must work.
#include <atomic>
#include <chrono>
#include <deque>
#include <filesystem>
#include <iterator>
#include <map>
#include <memory>
#include <string>
#include <thread>
#include <vector>

#include "tests/kernel/blob_requests.h"
#include "tests/kernel/words/blob_words.h"
#include "tests/odbc/data_sources.h"
#include "tests/program/database_run.h"
#include "tests/program/silent_server.h"
#include "tests/program/statement_gate.h"

namespace {

using namespace std::chrono_literals;
using namespace std::string_literals;

struct DatabasesInTrouble : DatabaseRun {
    DatabasesInTrouble() : DatabaseRun(Engine::postgresql) {
        run("database OTHER " + other.data_source());
        expect({{"connect o OTHER", "OK"}, {"execute o CREATE TABLE items (id INTEGER PRIMARY KEY)", "OK, 0 rows"}});
    }

    // Sends the request and returns its number, without waiting for the answer.
    std::int32_t ask_for_transaction() {
        m::db::CSTARTDBTRANSACTION request;
        request.DatabaseId = static_cast<std::uint32_t>(words.number("PLANT"));
        request.TransactId = stand_in::next_request();
        kernel.send(request);
        return request.TransactId;
    }
    std::string answer(std::int32_t number) { return stand_in::outcome_of(*wait_for_answer(kernel, number).message); }
    void expect_no_answer(const std::vector<std::int32_t>& numbers) {
        const auto one_of_them = [&](const m::CTRANSSTATUS& message) {
            return std::ranges::count(numbers, message.status.TID) != 0;
        };
        EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(0ms, one_of_them), nullptr);
    }

    // Ends all sessions of the program, as a restart of the database server does.
    void end_sessions() const {
        database.client("SELECT pg_terminate_backend(pid) FROM pg_stat_activity "
                        "WHERE datname = current_database() AND pid <> pg_backend_pid();");
    }

    const TestDatabase other{Engine::sqlite};
};

struct ServersInTrouble : DatabaseRun, testing::WithParamInterface<Engine> {
    ServersInTrouble() : DatabaseRun(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(, ServersInTrouble, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

struct MariadbInTrouble : ServersInTrouble {};
INSTANTIATE_TEST_SUITE_P(, MariadbInTrouble, testing::Values(Engine::mariadb), engine_name);

struct BusySqlite : DatabaseRun {
    BusySqlite() : DatabaseRun(Engine::sqlite) {}
};

// A setting of the data source that lets a statement wait for a second.
struct Patience {
    const char* name;
    Engine engine;
    const char* setting;
};
void PrintTo(const Patience& patience, std::ostream* stream) { *stream << patience.name; }

struct LockedRows : DatabaseRun, testing::WithParamInterface<Patience> {
    LockedRows() : DatabaseRun(GetParam().engine) {}
};
INSTANTIATE_TEST_SUITE_P(, LockedRows,
                         testing::Values(Patience{"sqlite", Engine::sqlite, "Timeout=1000"},
                                         Patience{"postgresql", Engine::postgresql, "ConnSettings=SET lock_timeout=1000"},
                                         Patience{"postgresql_statement", Engine::postgresql,
                                                  "ConnSettings=SET statement_timeout=1000"},
                                         Patience{"mariadb", Engine::mariadb, "InitStmt=SET innodb_lock_wait_timeout=1"},
                                         Patience{"mariadb_statement", Engine::mariadb, "InitStmt=SET max_statement_time=1"}),
                         [](const auto& patience) { return std::string(patience.param.name); });

} // namespace

TEST_F(DatabasesInTrouble, ASilentOneStopsNobodyElse) {
    std::vector<std::int32_t> waiting;
    {
        const SilentServer silent;
        for (int client = 0; client < 10; ++client) waiting.push_back(ask_for_transaction());
        run("structure ITEM id:INT");
        run("table ITEMS OTHER ITEM items");
        expect({{"insert ITEMS (1)", "OK"},
                {"begin t OTHER", "OK"},
                {"read ITEMS@t", "OK\n1"},
                {"commit t", "OK"},
                {"select OTHER INT SELECT id FROM items", "OK\n1"}});
        expect_no_answer(waiting);
    }
    for (const std::int32_t number : waiting) EXPECT_EQ(answer(number), "OK");
}

// The answer to the start of a database transaction has two fields for the request's number. If nobody has tried to start it,
// the second one is 0.
TEST_F(DatabasesInTrouble, TheStartOfATransactionIsAnsweredWithItsNumber) {
    run("database AWAY nowhere");
    run("database SHUT " + database.data_source() + " OFF");
    expect({{"begin t PLANT", "OK"}});
    const auto number_after = [&](const std::string& name, std::int32_t id) {
        m::db::CSTARTDBTRANSACTION request;
        request.DatabaseId = name.empty() ? 999'999 : static_cast<std::uint32_t>(words.number(name));
        request.TransactId = id;
        kernel.send(request);
        const auto answer = kernel.wait_for<m::db::CSTARTDBTRANSACTIONANS>();
        EXPECT_EQ(answer->status.TID, id);
        EXPECT_EQ(answer->status.status == mess32::TTRANSSTATUS::TR_SUCCESS, name == "PLANT");
        return answer->TransactId;
    };
    EXPECT_EQ(number_after("PLANT", 900'001), 900'001);
    EXPECT_EQ(number_after("AWAY", 900'002), 900'002);
    EXPECT_EQ(number_after("OTHER", words.number("t")), words.number("t")); // the number is in use
    EXPECT_EQ(number_after("SHUT", 900'003), 0);
    EXPECT_EQ(number_after("", 900'004), 0);
}

TEST_F(DatabasesInTrouble, AFullOneServesWhenThereIsRoom) {
    run("database PLANT " + database.data_source() + " MAX=3");
    expect({{"begin first PLANT", "OK"}, {"begin second PLANT", "OK"}});
    const std::int32_t third = ask_for_transaction();
    expect({{"select OTHER INT SELECT 1", "OK\n1"}});
    expect_no_answer({third});
    expect({{"close first", ""}});
    EXPECT_EQ(answer(third), "OK");
}

TEST_F(DatabasesInTrouble, OneWithLargeResultsDelaysNobodyElse) {
    database.client("CREATE TABLE texts AS SELECT id, repeat('x', 1900) AS text FROM generate_series(1, 1100) id;");
    run("structure TEXT id:INT text:TEXT");
    run("table TEXTS PLANT TEXT public.texts");
    const auto has_session = [&](const std::string& condition) {
        return database.client("SELECT count(*) FROM pg_stat_activity WHERE datname = current_database() AND " + condition +
                               " AND pid <> pg_backend_pid();") != "0\n";
    };
    for (const std::string request : {"select PLANT TXT SELECT text FROM public.texts", "read TEXTS"}) {
        run("read_slowly 2000000"); // one answer in a second
        std::atomic<int> answers = 0;
        {
            std::vector<std::jthread> clients(30);
            for (std::jthread& client : clients) {
                client = std::jthread([&] {
                    EXPECT_EQ(run(request).outcome, "OK");
                    ++answers;
                });
            }
            // The database has executed all that it gets.
            for (int idle = 0; idle < 20;) idle = has_session("state = 'active'") ? 0 : idle + 1;
            const auto keeps_locks = [&] { return has_session("xact_start < now() - interval '2 seconds'"); };
            for (int look = 0; look < 100 && keeps_locks(); ++look) std::this_thread::sleep_for(100ms); // a busy computer
            EXPECT_FALSE(keeps_locks()) << request << " keeps its locks while the answer waits";
            const auto start = std::chrono::steady_clock::now();
            expect({{"select OTHER INT SELECT 1", "OK\n1"}});
            EXPECT_LT(std::chrono::steady_clock::now() - start, 7s) << request;
            run("read_slowly 0");
        }
        EXPECT_EQ(answers, 30);
    }
}

// Each client sends its next request when it has its answer. So megabytes of small answers wait for the network all the time.
TEST_F(DatabasesInTrouble, SmallResultsDoNotKeepALargeOneWaitingForEver) {
    const auto select = [&](const std::string& name, int rows) {
        m::db::CSQL_SELECTMSG request;
        request.DbTableId = static_cast<std::uint32_t>(words.number(name));
        request.colKinds.push_back(global::TUNIVALKIND::TXT);
        request.MaxRows = rows;
        request.Statement = "SELECT repeat('x', 1900) FROM generate_series(1, " + std::to_string(rows) + ")";
        request.TransactId = stand_in::next_request();
        kernel.send(request);
        return request.TransactId;
    };
    run("database LARGE " + database.data_source());
    run("read_slowly 20000000");
    std::deque<std::int32_t> small;
    while (small.size() < 300) small.push_back(select("PLANT", 30));
    const auto next_small = [&] {
        EXPECT_EQ(answer(small.front()), "OK");
        small.pop_front();
    };
    for (int round = 0; round < 300; ++round, small.push_back(select("PLANT", 30))) next_small();
    const std::int32_t large = select("LARGE", 60);
    std::unique_ptr<m::CTRANSSTATUS> status;
    for (int round = 0; round < 1500 && !status; ++round, small.push_back(select("PLANT", 30))) {
        next_small();
        status = kernel.next<m::CTRANSSTATUS>(0ms, [&](const auto& message) { return message.status.TID == large; });
    }
    EXPECT_NE(status, nullptr);
    run("read_slowly 0");
    while (!small.empty()) next_small();
    if (!status) answer(large);
}

// Everybody's large answers are sent in turn. One that consists of many messages needs only one turn, unless it is very large.
TEST_F(DatabasesInTrouble, AnAnswerInPartsWaitsAsLongAsAWholeOne) {
    database.client("CREATE TABLE texts AS SELECT id, repeat('x', 100) AS text FROM generate_series(1, 9000) id;"
                    "CREATE TABLE stories AS SELECT id, repeat('x', 2000) AS text FROM generate_series(1, 9000) id;"
                    "CREATE TABLE pictures (id INTEGER PRIMARY KEY, data BYTEA);"
                    "INSERT INTO pictures VALUES (1, repeat('x', 2000000)::bytea), (2, repeat('x', 10000)::bytea);");
    run("structure TEXT id:INT text:TEXT");
    run("table TEXTS PLANT TEXT public.texts");
    run("table STORIES PLANT TEXT public.stories");
    run("structure PICTURE id:INT");
    run("table PICTURES PLANT PICTURE public.pictures");
    run("database LARGE " + database.data_source());
    run("read_slowly 20000000");
    std::atomic<bool> is_over = false;
    std::atomic<int> turns = 0;
    std::vector<std::jthread> clients(5);
    for (std::jthread& client : clients) {
        client = std::jthread([&] {
            for (; !is_over; ++turns)
                EXPECT_EQ(run("select LARGE TXT SELECT repeat('x', 1900) FROM generate_series(1, 1000)").outcome, "OK");
        });
    }
    while (turns < 10) std::this_thread::sleep_for(10ms);
    const auto turns_during = [&](const std::string& request) {
        const int before = turns;
        EXPECT_TRUE(run(request).outcome.starts_with("OK"));
        return turns - before;
    };
    run("select PLANT INT SELECT 1"); // logs in: this takes seconds if another test has stopped the server
    EXPECT_LT(turns_during("read TEXTS"), 18);
    EXPECT_LT(turns_during("get_blob PICTURES data 65536 copy (1)"), 18);
    EXPECT_LT(turns_during("get_blob PICTURES data 4096 copy (2)"), 4) << "it is as small as an answer that needs no turn";
    EXPECT_GT(turns_during("read STORIES"), 12) << "nobody else gets a turn";
    is_over = true;
    run("read_slowly 0");
}

TEST_F(DatabasesInTrouble, ADownloadOverASlowNetworkLocksNothing) {
    database.client("CREATE TABLE pictures (id INTEGER PRIMARY KEY, data BYTEA);"
                    "INSERT INTO pictures VALUES (1, repeat('x', 30000000)::bytea);");
    run("structure PICTURE id:INT");
    run("table PICTURES PLANT PICTURE public.pictures");
    run("read_slowly 2000000");
    const stand_in::BlobTransfer transfer(kernel, stand_in::blob_request(words.names(), "PICTURES data 65536 (1)"));
    transfer.next();
    database.client("SET lock_timeout = '2s'; ALTER TABLE pictures ADD extra INTEGER;");
    run("read_slowly 0");
    std::size_t received = 0;
    EXPECT_EQ(stand_in::outcome_of(*transfer.answer([&](stand_in::Bytes block) { received += block.size(); })), "OK");
    EXPECT_EQ(received, 30'000'000U - 65'536U);
}

// Otherwise, an overloaded network would be busy with answers for which nobody waits any more.
TEST_F(DatabasesInTrouble, ALargeResultIsNotSentToAClientThatHasGivenUp) {
    m::db::CSQL_SELECTMSG request;
    request.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
    request.colKinds.push_back(global::TUNIVALKIND::TXT);
    request.MaxRows = 100'000;
    request.Statement = "SELECT repeat('x', 1900) FROM generate_series(1, 5000)";
    run("read_slowly 2000000");
    std::vector<std::int32_t> numbers;
    for (int count = 0; count < 5; ++count) {
        numbers.push_back(request.TransactId = stand_in::next_request());
        kernel.send(request);
    }
    expect({{"select OTHER INT SELECT 1", "OK\n1"}});
    for (const std::int32_t number : numbers) stand_in::close(kernel, number);
    expect({{"select OTHER INT SELECT 2", "OK\n2"}});
    run("read_slowly 0");
    std::map<std::string, int> outcomes;
    for (const std::int32_t number : numbers) ++outcomes[answer(number)];
    EXPECT_GT(outcomes["TR_ERROR OTHER_ERROR"], 1);
}

// The quick requests keep the other connection busy, so that some of the later ones are queued behind the slow one.
TEST_F(DatabasesInTrouble, ASlowRequestDelaysOnlyThoseThatNeedItsConnection) {
    const StatementGate gate(database);
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, data BYTEA);");
    run("database PLANT " + database.data_source() + " NTC=2");
    run("structure ITEM id:INT");
    run("table ITEMS PLANT ITEM public.items");
    expect({{"connect slow PLANT", "OK"}});
    m::db::CSQL_EXECDIRECT slow;
    slow.Handle = words.number("slow");
    slow.Statement = "SELECT wait_for_gate()";
    slow.TransactId = stand_in::next_request();
    kernel.send(slow);
    const auto send_quick = [&] {
        m::db::CSQL_SELECTMSG quick;
        quick.DbTableId = static_cast<std::uint32_t>(words.number("PLANT"));
        quick.colKinds.push_back(global::TUNIVALKIND::INT);
        quick.MaxRows = 1;
        quick.Statement = "SELECT 1 FROM pg_sleep(0.02)";
        quick.TransactId = stand_in::next_request();
        kernel.send(quick);
        return quick.TransactId;
    };
    for (int turn = 0; turn < 4; ++turn) {
        for (const std::string request :
             {"connect c PLANT", "select PLANT INT SELECT 1", "open h ITEMS", "browse b ITEMS 5", "insert ITEMS (1)",
              "read ITEMS", "put_blob ITEMS data 0 NULL (1)", "get_blob ITEMS data 0 copy (1)", "delete ITEMS (1)"}) {
            std::vector<std::int32_t> quick;
            for (int i = 0; i <= turn; ++i) quick.push_back(send_quick());
            const std::string outcome = run(request).outcome;
            EXPECT_NE(outcome.substr(0, 2), "TR") << request << ": " << outcome;
            for (const std::int32_t number : quick) EXPECT_EQ(answer(number), "OK");
        }
    }
    // Each of these comes just when the connection that has executed the last one begins to wait.
    for (int i = 0; i < 500; ++i) ASSERT_EQ(run("select PLANT INT SELECT 1").text(), "OK\n1");
    gate.open();
    EXPECT_EQ(answer(slow.TransactId), "OK, 1 rows");
}

TEST_F(DatabasesInTrouble, RefusalsLeaveNoThreadsBehind) {
    const TemporaryDirectory place;
    const std::string server = place / "server"; // does not exist at first
    const std::string name = database.client("SELECT current_database();");
    const std::string source = add_data_source("postgresql", "UserName=user\nServername=" + server + "\nDatabase=" + name);
    run("database PLANT " + source + " CLOSE=-1");
    const auto threads = [&] {
        const std::filesystem::directory_iterator tasks("/proc/" + std::to_string(quillon.id()) + "/task");
        return std::distance(begin(tasks), end(tasks));
    };
    const auto before = threads();
    for (int attempt = 0; attempt < 30; ++attempt) {
        for (const std::string& request : {"begin t PLANT"s, "select DSN=" + source + " INT SELECT 1"})
            EXPECT_EQ(run(request).outcome.substr(0, 28), "TR_ERROR DATABASE_OPEN_ERROR") << request;
    }
    // A fast client may send its next request before its last connection is free again, so there can be a few more threads.
    EXPECT_LE(threads(), before + 10);

    std::filesystem::create_directory_symlink(std::string(std::getenv("QUILLON_DATABASES")) + "/postgresql", server);
    expect({{"begin t PLANT", "OK"}, {"select DSN=" + source + " INT SELECT 1", "OK\n1"}});
}

TEST_F(DatabasesInTrouble, ALostOneComesBack) {
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE items (id INTEGER PRIMARY KEY)", "OK, 0 rows"},
        {"execute c INSERT INTO items VALUES (1), (2)", "OK, 2 rows"},
        {"prepare c INT SELECT id FROM items", "OK"},
        {"fetch c 1", "OK\n1"},
        {"begin t PLANT", "OK"},
        {"connect in PLANT@t", "OK"},
        {"execute in INSERT INTO items VALUES (3)", "OK, 1 rows"},
    });
    end_sessions();
    const std::string lost = "TR_ERROR QLN_CONNECTION_BROKEN_ERROR";
    const std::string why = " 35: (57P01)FATAL: terminating connection due to administrator command;\n"
                            "The connection has been lost ErrorCode= 35";
    expect({
        {"execute in INSERT INTO items VALUES (4)", lost + why},
        {"commit t", "TR_ERROR OBJECT_NOT_FOUND"},
    });
    // When one connection to a database is lost, the program also checks the others. So this one may have been repaired
    // already.
    const std::string first_try = run("execute c INSERT INTO items VALUES (5)").text();
    if (first_try != "OK, 1 rows") {
        EXPECT_EQ(first_try, lost + why);
        expect({{"execute c INSERT INTO items VALUES (5)", "OK, 1 rows"}});
    }
    expect({
        {"fetch c 1", lost},
        {"select PLANT INT SELECT id FROM items ORDER BY id", "OK\n1\n2\n5"},
    });
}

TEST_F(DatabasesInTrouble, NoSessionKeepsATransactionOpen) {
    run("structure ITEM id:INT");
    run("table ITEMS PLANT ITEM public.items");
    expect({
        {"connect c PLANT", "OK"},
        {"execute c CREATE TABLE items (id INTEGER PRIMARY KEY)", "OK, 0 rows"},
        {"select PLANT INT SELECT id FROM items", "OK"},
        {"read ITEMS", "OK"},
        {"read_counted ITEMS", "OK"},
        {"open h ITEMS", "OK"},
        {"insert h (1)", "OK"},
        {"begin t PLANT", "OK"},
        {"read ITEMS@t", "OK\n1"},
        {"rollback t", "OK"},
        {"prepare c INT SELECT id FROM items", "OK"},
        {"fetch c 10", "OK\n1"},
        {"free c", ""},
    });
    const auto deadline = std::chrono::steady_clock::now() + 30s;
    const auto open = [&] {
        return database.client(
            "SELECT query FROM pg_stat_activity WHERE datname = current_database() AND state LIKE 'idle in%';");
    };
    while (!open().empty() && std::chrono::steady_clock::now() < deadline) std::this_thread::sleep_for(10ms);
    EXPECT_EQ(open(), "");
}

TEST_P(ServersInTrouble, TheStandbyServesAsSoonAsItIsNamed) {
    run("database PLANT " + database.data_source() + " NTC=1");
    expect({{"connect c PLANT", "OK"}, {"prepare c INT SELECT #PAR#", "OK"}, {"bind c (5)", "OK"}});
    const TestDatabase standby(Engine::sqlite);
    const SilentSessions failed(database);
    run("database PLANT " + standby.data_source() + " NTC=1");
    expect({{"select PLANT INT SELECT COUNT(*) FROM sqlite_master", "OK\n0"}});
}

// Nobody can list the tables of MariaDB until the new table is complete.
TEST_P(MariadbInTrouble, ARefusalDoesNotWaitForTablesOfOthers) {
    run("database PLANT " + database.data_source() + " NTC=1");
    run("structure ROW v:INT");
    run("table T PLANT ROW t");
    expect({{"connect c PLANT", "OK"},
            {"execute c CREATE TABLE t (v INTEGER PRIMARY KEY)", "OK, 0 rows"},
            {"insert T (1)", "OK"},
            {"begin holding PLANT", "OK"},
            {"select PLANT@holding INT SELECT GET_LOCK(DATABASE(), 0)", "OK\n1"},
            {"begin copying PLANT", "OK"},
            {"connect copier PLANT@copying", "OK"}});
    m::db::CSQL_EXECDIRECT copy;
    copy.Handle = words.number("copier");
    copy.TransactId = stand_in::next_request();
    copy.Statement = "CREATE TABLE copy SELECT GET_LOCK(DATABASE(), 60)";
    kernel.send(copy);
    while (database.client(
               "SELECT COUNT(*) FROM information_schema.processlist WHERE state = 'User lock' AND db = DATABASE();") == "0\n") {
    }
    for (int turn = 0; turn < 3; ++turn) {
        const std::string outcome = run("insert T (1)").outcome;
        EXPECT_NE(outcome.find("Duplicate"), std::string::npos) << outcome;
    }
    EXPECT_EQ(kernel.next<m::CTRANSSTATUS>(0ms), nullptr) << "the copy is complete";
    run("close holding");
    EXPECT_EQ(stand_in::outcome_of(*wait_for_answer(kernel, copy.TransactId).message), "OK, 1 rows");
}

// A transaction of SQLite that has read cannot write any more after somebody else has written.
TEST_F(BusySqlite, AcceptsWritesAfterWhatOnlyTheProgramHasRead) {
    database.client("CREATE TABLE events (at TIMESTAMP PRIMARY KEY, level INTEGER); CREATE TABLE others (id INTEGER);"
                    "INSERT INTO events VALUES ('2024-01-01 00:00:00', 0);");
    run("database IMPATIENT " + database.data_source_with("Timeout=1000"));
    run("structure EVENT at:TIMA level:INT");
    run("table EVENTS IMPATIENT EVENT events");
    expect({{"begin t IMPATIENT", "OK"}, {"open h EVENTS@t", "OK"}}); // this reads the columns of the table
    database.client("INSERT INTO others VALUES (1);");
    expect({{"insert h (2024-01-02 00:00:00, 0)", "OK"}, {"commit t", "OK"}, {"close t", ""}});

    run("structure OTHER id:INT");
    run("table OTHERS PLANT OTHER others");
    std::atomic<bool> is_done = false;
    std::jthread rival([&, other = stand_in::DatabaseWords(words)]() mutable {
        while (!is_done) EXPECT_EQ(other.run("insert OTHERS (1)").outcome, "OK");
    });
    for (int round = 0; round < 50; ++round)
        expect({{"upsert EVENTS (2024-01-01 00:00:00, 1), (2024-01-03 00:00:00, 1)", "OK"}});
    is_done = true;
}

TEST_P(LockedRows, AreAwaitedOnlyOnce) {
    std::string rows = "(1, 1)";
    for (int row = 2; row <= 20; ++row) rows += ", (" + std::to_string(row) + ", 1)";
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, level INTEGER); INSERT INTO items VALUES " + rows + ";");
    run("database IMPATIENT " + database.data_source_with(GetParam().setting));
    run("structure ITEM id:INT level:INT");
    run("table ITEMS IMPATIENT ITEM " + table("items"));
    expect({{"read ITEMS (1)", "OK\n1|1"},
            {"begin lock PLANT", "OK"},
            {"connect l PLANT@lock", "OK"},
            {"execute l UPDATE items SET level = 2", "OK, 20 rows"}});
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(run("upsert ITEMS " + rows).outcome.substr(0, 20), "TR_ERROR ODBC_ERROR ");
    EXPECT_LT(std::chrono::steady_clock::now() - start, 10s) << "20 rows would take 20 s";
    expect({{"rollback lock", "OK"}, {"upsert ITEMS (1, 3), (21, 3)", "OK"}});
    EXPECT_EQ(database.client("SELECT id FROM items WHERE level > 1 ORDER BY id;"), "1\n21\n");
}
