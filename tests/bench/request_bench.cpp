// Measures the overhead of database requests on PostgreSQL. The same work is done by a plain loop of ODBC calls, by the same
// loop through PgBouncer if that is installed, and by the program. The whole run takes about four minutes.
//
//     tests/odbc/with_databases build/release/tests/bench/request_bench [1|8|32|prepared|insert|read|handles ...]
//
// The goals for the program, on a computer that does nothing else:
// - Updates and selects with 1, 8 and 32 connections: the rate of PgBouncer, and over shared memory no less than over TCP/IP.
//   With upkeep, at least 0.9 of the rate without: the requests then have an owner with five parameters, their duration is
//   limited, and the performance variable is open. An idle connection needs at most 512 KB more memory than in the plain loop.
// - A prepared statement: 0.95 of the rate of PgBouncer.
// - A large insert: 0.75 of the rate of the plain loop. A large read: 0.8.
// - A table write while 10,000 handles are open: 0.95 of the rate with 10 open handles.
#include <algorithm>
#include <atomic>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <functional>
#include <future>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include <unistd.h>

#include "tests/bench/plain_clients.h"
#include "tests/bench/rounds.h"
#include "tests/kernel/database_requests.h"
#include "tests/kernel/words/upkeep_words.h"
#include "tests/odbc/script.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "values/nrcalendar/odbc_times.h"

namespace {

using namespace bench;
using global::TCOLUMNKIND;
using m::db::TDBOPERATION;
using enum global::TUNIVALKIND;

constexpr std::uint32_t database_id = 1, structure_id = 2, few_id = 3, many_id = 4, new_id = 5;
constexpr int selected_rows = 10, inserted_rows = 10'000, read_rows = 200'000;

// The resident memory of a process in KB.
double memory(std::int32_t process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double all = 0, resident = 0;
    file >> all >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1024;
}

// --- the program

struct Setup {
    std::string name = "Quillon";
    int connections = 1;
    stand_in::Way way = stand_in::Way::tcpip;
    bool has_upkeep = false;
};

// The program with its stand-in kernel. There are as many clients as connections, and each client repeats the same piece of
// work. The clients have no threads of their own: the thread that receives an answer sends the client's next request.
class Program {
public:
    // Sends one request of a piece of work, with this request number.
    using Step = std::function<void(int client, std::int32_t number)>;

    Program(const std::string& data_source, Setup setup)
        : setup_(std::move(setup)), next_steps_(static_cast<std::size_t>(setup_.connections)),
          quillon_(kernel_.open(setup_.way).options()) {
        kernel_.wait_for<m::CCONNECTMESS>();
        const std::string parameters = "CLOSE=-1;MR=1000000;NTC=" + std::to_string(setup_.connections);
        define(kernel_, stand_in::Database{database_id, "PLANT", data_source, parameters});
        define(kernel_, stand_in::Structure{structure_id,
                                            "Item",
                                            {{"id", TCOLUMNKIND::INT},
                                             {"name", TCOLUMNKIND::TEXT},
                                             {"level", TCOLUMNKIND::REAL},
                                             {"moment", TCOLUMNKIND::TIMA}}});
        for (const auto& [id, name] : {std::pair{few_id, "few"}, {many_id, "many"}, {new_id, "new"}})
            define(kernel_, stand_in::Table{id, name, database_id, structure_id, name});
        if (setup_.has_upkeep) switch_on_upkeep();
        end_definitions(kernel_);
        if (setup_.has_upkeep) quillon_.wait_for("'SV._System_QLNDbPerf' was opened");
    }

    double used_memory() const { return memory(quillon_.id()); }
    const m::db::TOWNER& owner() const { return owner_; }

    template <class Request>
    stand_in::Answer ask(Request& request) {
        stand_in::Answer answer = stand_in::ask(kernel_, request);
        expect_success(*answer.message);
        return answer;
    }
    std::int32_t connect() {
        m::db::CSQL_CONNECTMSG request;
        request.DbTableId = database_id;
        request.idOwner = owner_;
        ask(request);
        return request.TransactId;
    }
    std::int32_t connect(std::uint32_t table) {
        m::db::CDB_CONNECTMSG request;
        request.DbTableId = table;
        request.accessMode = 3;
        ask(request);
        return request.TransactId;
    }
    void close(std::int32_t handle) { stand_in::close(kernel_, handle); }

    // A step that sends the client's own request from this list.
    template <class Request>
    Step sending(std::vector<Request> requests) {
        return [this, requests = std::move(requests)](int client, std::int32_t number) mutable {
            Request& request = requests[static_cast<std::size_t>(client)];
            stand_in::number_of(request) = number;
            kernel_.send(request);
        };
    }

    Contestant doing(std::vector<Step> piece) {
        const auto work = [this, piece = std::move(piece)](Clock::time_point end) {
            Turn turn{.piece = piece, .end = end, .working = setup_.connections};
            auto done = turn.over.get_future();
            turn_ = &turn;
            for (int client = 0; client < setup_.connections; ++client) piece[0](client, first_number + client);
            return done.get();
        };
        return {setup_.name, work};
    }

private:
    static constexpr std::int32_t first_number = 1'000'000; // each client has its own number

    struct Turn {
        const std::vector<Step>& piece;
        const Clock::time_point end;
        int working;
        int done = 0;
        std::promise<int> over = {};
    };

    static void expect_success(const m::CTRANSSTATUS& answer) {
        if (answer.status.status == mess32::TTRANSSTATUS::TR_SUCCESS) return;
        std::fprintf(stderr, "%s\n", answer.Image().c_str());
        std::abort();
    }

    void received(const m::CMESSAGE& message) {
        const auto* const answer = dynamic_cast<const m::CTRANSSTATUS*>(&message);
        if (!answer || answer->status.TID < first_number) return;
        expect_success(*answer);
        const auto* const rows = dynamic_cast<const m::db::CDB_ANSREADMSG*>(answer);
        if (!rows || rows->counter == m::db::CDB_ANSREADMSG::last_block) go_on(answer->status.TID - first_number);
        // Removes the answer before this one, which the kernel has kept.
        kernel_.next<m::CTRANSSTATUS>({}, [](const m::CTRANSSTATUS& kept) { return kept.status.TID >= first_number; });
    }

    void go_on(int client) {
        Turn& turn = *turn_;
        std::size_t& step = next_steps_[static_cast<std::size_t>(client)];
        step = (step + 1) % turn.piece.size();
        if (step == 0) ++turn.done;
        if (step != 0 || Clock::now() < turn.end) return turn.piece[step](client, first_number + client);
        if (--turn.working == 0) std::promise(std::move(turn.over)).set_value(turn.done);
    }

    void switch_on_upkeep() {
        const stand_in::DatabaseWords objects(kernel_);
        stand_in::UpkeepWords words(kernel_, objects);
        words.run("variable PLANT SELF.QLN");
        words.run("declare context 1 user=Eva shift=2 line=7 order=4711 language=sk");
        check(words.run("hark SET_WATCHDOG * 5").outcome == "TR_SUCCESS", "SET_WATCHDOG");
        owner_ = stand_in::owner_of("1");
    }

    const Setup setup_;
    std::atomic<Turn*> turn_ = nullptr;
    std::vector<std::size_t> next_steps_;
    stand_in::Kernel kernel_{{}, "127.0.0.1", 0, [this](const m::CMESSAGE& message) { received(message); }};
    QuillonProcess quillon_;
    m::db::TOWNER owner_;
};

// --- the clients that the program is compared with

class Rivals {
public:
    Rivals(const TestDatabase& database, int connections) : direct_("plain loop", database.data_source(), connections) {
        if (!Pooler::is_installed()) return;
        pooler_.emplace(database);
        pooled_.emplace("PgBouncer", pooler_->data_source(), connections);
    }

    std::vector<Contestant> doing(const std::function<void(PlainClient&, int client)>& piece) {
        std::vector<Contestant> all{direct_.doing(piece)};
        if (pooled_) all.push_back(pooled_->doing(piece));
        return all;
    }

private:
    PlainClients direct_;
    std::optional<Pooler> pooler_;
    std::optional<PlainClients> pooled_;
};

// --- small requests

std::string update_text(int client) { return "UPDATE items SET level = level + 1 WHERE id = " + std::to_string(client + 1); }

void small_requests(const TestDatabase& database, int connections) {
    const std::string title = ", " + std::to_string(connections) + " connections";
    const double without_rivals = memory(getpid());
    Rivals rivals(database, connections);
    const double plain_memory = (memory(getpid()) - without_rivals) / connections / (Pooler::is_installed() ? 2 : 1);
    Program programs[] = {{database.data_source(), {"Quillon", connections}},
                          {database.data_source(), {"Quillon, shared memory", connections, stand_in::Way::shared_memory}},
                          {database.data_source(), {"Quillon with upkeep", connections, stand_in::Way::tcpip, true}}};

    std::vector<std::pair<Program*, std::int32_t>> handles;
    double with_one = 0; // includes what only the first connection needs
    auto contestants = rivals.doing([](PlainClient& plain, int client) { plain.execute(update_text(client)); });
    for (Program& program : programs) {
        std::vector<m::db::CSQL_EXECDIRECT> updates(static_cast<std::size_t>(connections));
        for (int client = 0; m::db::CSQL_EXECDIRECT & update : updates) {
            update.Handle = program.connect();
            update.Statement = update_text(client++);
            if (handles.empty()) with_one = program.used_memory();
            handles.emplace_back(&program, update.Handle);
        }
        contestants.push_back(program.doing({program.sending(updates)}));
    }
    const double fresh = programs[0].used_memory() - with_one;
    race("update" + title, contestants);
    for (const auto& [program, handle] : handles) program->close(handle);

    const std::string text = "SELECT id, name FROM few WHERE id < " + std::to_string(selected_rows);
    contestants = rivals.doing([&](PlainClient& plain, int) { plain.select(text, 2, selected_rows); });
    for (Program& program : programs) {
        m::db::CSQL_SELECTMSG select;
        select.DbTableId = database_id;
        select.idOwner = program.owner();
        select.MaxRows = 100;
        select.Statement = text;
        select.colKinds = {INT, TXT};
        check(global::Rec_Rows(program.ask(select).blocks.at(0)) == selected_rows, text);
        contestants.push_back(program.doing({program.sending(std::vector(static_cast<std::size_t>(connections), select))}));
    }
    race("select" + title, contestants);
    if (connections == 1) return;
    std::printf("  memory of an idle connection: plain %.0f KB, Quillon %.0f KB, after the selects %.0f KB\n", plain_memory,
                fresh / (connections - 1), (programs[0].used_memory() - with_one) / (connections - 1));
}

void prepared_statement(const TestDatabase& database) {
    const std::string text = "SELECT id, name FROM few WHERE id = ";
    Rivals rivals(database, 1);
    auto contestants = rivals.doing([marked = text + "?"](PlainClient& plain, int) { plain.select_prepared(marked, 7); });
    Program program(database.data_source(), {});
    m::db::CSQL_PREPARE prepare;
    m::db::CSQL_BINDIN bind;
    m::db::CSQL_FETCH fetch;
    prepare.Handle = bind.Handle = fetch.Handle = program.connect();
    prepare.Statement = text + "#PAR#";
    prepare.bBindIn = true;
    prepare.colKinds = {INT, TXT};
    bind.bindValues = record_of({{value(INT, 7)}});
    fetch.MaxRows = 100;
    program.ask(prepare);
    program.ask(bind);
    check(global::Rec_Rows(program.ask(fetch).blocks.at(0)) == 1, text);
    contestants.push_back(program.doing({program.sending(std::vector{bind}), program.sending(std::vector{fetch})}));
    race("prepared statement, bound and fetched", contestants);
}

// --- tables

// A table request with `rows` rows, whose ids begin with 0.
m::db::CDB_CTRLMSG table_request(Program& program, std::uint32_t table, TDBOPERATION operation, int rows) {
    const double moment = nrcalendar::odbc::From_Timestamp({2024, 1, 2, 3, 4, 0, 0});
    Table items;
    for (int id = 0; id < rows; ++id)
        items.push_back(
            {value(INT, id), value("item " + std::to_string(id)), value(RE, id / 4.0), value(TMA, moment + id % 60)});
    m::db::CDB_CTRLMSG request;
    request.ctrlData.DbTableId = table;
    request.ctrlData.Handle = program.connect(table);
    request.ctrlData.operation = operation;
    if (rows == 0) return request;
    request.ctrlData.dataValue = record_of(items);
    request.ctrlData.dataValue.record().word = structure_id;
    return request;
}

void large_insert(const TestDatabase& database) {
    Rivals rivals(database, 1);
    auto contestants = rivals.doing([](PlainClient& plain, int) {
        plain.insert("INSERT INTO new (id, name, level, moment) VALUES (?, ?, ?, ?)", inserted_rows);
    });
    Program program(database.data_source(), {});
    auto insert = table_request(program, new_id, TDBOPERATION::DB_INSERT, inserted_rows);
    program.ask(insert);
    check(std::stoi(database.client("SELECT count(*) FROM new;")) == inserted_rows, "insert");
    contestants.push_back(program.doing({program.sending(std::vector{insert})}));
    PlainClient cleaner(database.data_source());
    race("table insert of 10,000 rows", contestants, [&] { cleaner.execute("TRUNCATE new"); });
}

void large_read(const TestDatabase& database) {
    Rivals rivals(database, 1);
    auto contestants =
        rivals.doing([](PlainClient& plain, int) { plain.select("SELECT id, name, level, moment FROM many", 4, read_rows); });
    Program program(database.data_source(), {});
    auto read = table_request(program, many_id, TDBOPERATION::DB_READ, 0);
    read.ctrlData.MaxRows = -1;
    int rows = 0;
    for (const global::TUNIVAL& block : program.ask(read).blocks) rows += global::Rec_Rows(block);
    check(rows == read_rows, "read");
    contestants.push_back(program.doing({program.sending(std::vector{read})}));
    race("table read of 200,000 rows", contestants);
}

void many_handles(const TestDatabase& database) {
    Program few(database.data_source(), {"10 handles"}), many(database.data_source(), {"10,000 handles"});
    std::vector<Contestant> contestants;
    for (const auto& [program, handles] : {std::pair{&few, 10}, {&many, 10'000}}) {
        for (int count = 1; count < handles; ++count) program->connect(few_id);
        const auto update = table_request(*program, few_id, TDBOPERATION::DB_UPDATE, 1);
        contestants.push_back(program->doing({program->sending(std::vector{update})}));
    }
    race("table update of one row", contestants);
}

} // namespace

int main(int argument_count, char** arguments) {
    const TestSettings settings;
    nrstruct_sql::Initialize();
    const TestDatabase database(Engine::postgresql);
    database.client(
        "CREATE TABLE new (id INTEGER, name VARCHAR(40), level DOUBLE PRECISION, moment TIMESTAMP);"
        "CREATE TABLE many AS TABLE new;"
        "INSERT INTO many SELECT n, 'item ' || n, n / 4.0, TIMESTAMP '2024-01-02' + n * INTERVAL '1 s'"
        " FROM generate_series(1, 200000) n;"
        "CREATE TABLE items AS SELECT * FROM many WHERE id <= 32; ALTER TABLE items ADD PRIMARY KEY (id);"
        "CREATE TABLE few AS TABLE items; ALTER TABLE few ADD PRIMARY KEY (id); UPDATE few SET id = 0 WHERE id = 32;"
        "VACUUM ANALYZE;");
    const std::pair<std::string, std::function<void()>> parts[] = {
        {"1", [&] { small_requests(database, 1); }},   {"8", [&] { small_requests(database, 8); }},
        {"32", [&] { small_requests(database, 32); }}, {"prepared", [&] { prepared_statement(database); }},
        {"insert", [&] { large_insert(database); }},   {"read", [&] { large_read(database); }},
        {"handles", [&] { many_handles(database); }}};
    const std::vector<std::string> wanted(arguments + 1, arguments + argument_count);
    for (const auto& [name, run] : parts) {
        if (wanted.empty() || std::ranges::count(wanted, name) > 0) run();
    }
}
