// The price of a database request: statements are executed by a plain loop of the ODBC calls that the SQL layer makes, and the
// same statements are sent over loopback to the program, by as many clients as there are connections. On PostgreSQL.
//
//     tests/odbc/with_databases build/release/tests/bench/request_bench [CONNECTIONS]
//
// At most 200 us more with one connection; at least 30 % of the plain loop's requests a second with 8 and 50 % with 32; at most
// 512 KB more memory for an idle connection, before and after the selects.
//
// In a second pass the program has more to do: the requests have an owner with five parameters, their duration is limited, and
// the performance variable is open. At least 90 % of the first pass's requests a second.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <functional>
#include <memory>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include <unistd.h>

#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/nrstruct_sql/statement.h"
#include "tests/kernel/database_requests.h"
#include "tests/kernel/upkeep_words.h"
#include "tests/odbc/test_database.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "values/global/record.h"

using namespace nrstruct_sql;
using Clock = std::chrono::steady_clock;

namespace {

constexpr std::chrono::milliseconds measured(2000), warm_up(300);
constexpr int select_rows = 10;
const std::string select_text = "SELECT id, name FROM items WHERE id <= 10";

std::string update_text(int client) { return "UPDATE items SET level = level + 1 WHERE id = " + std::to_string(client + 1); }

void check(bool success, const std::string& what) {
    if (!success) throw std::runtime_error("failed: " + what);
}

// --- figures

struct Figures {
    double a_second, median, slowest; // the last two in microseconds; only one of 100 requests is slower than `slowest`
};

// Each client makes one request after the other.
Figures measure(int clients, const std::function<void(int client)>& request) {
    std::vector<std::vector<double>> times(static_cast<std::size_t>(clients));
    const auto begin = Clock::now() + warm_up, end = begin + measured;
    {
        std::vector<std::jthread> threads;
        for (int client = 0; client < clients; ++client) {
            threads.emplace_back([&, client] {
                for (auto start = Clock::now(); start < end;) {
                    request(client);
                    const auto now = Clock::now();
                    if (start >= begin)
                        times[static_cast<std::size_t>(client)].push_back(
                            std::chrono::duration<double, std::micro>(now - start).count());
                    start = now;
                }
            });
        }
    }
    std::vector<double> all;
    for (const auto& each : times) all.insert(all.end(), each.begin(), each.end());
    std::ranges::sort(all);
    return {static_cast<double>(all.size()) / std::chrono::duration<double>(measured).count(), all[all.size() / 2],
            all[all.size() * 99 / 100]};
}

void show(const char* name, const Figures& plain, const Figures& program) {
    std::printf("  %s: plain %6.0f a second, median %5.0f us, 99%% below %5.0f us\n", name, plain.a_second, plain.median,
                plain.slowest);
    std::printf("          program %6.0f a second, median %5.0f us, 99%% below %5.0f us: %.0f %%, %+.0f us\n", program.a_second,
                program.median, program.slowest, 100 * program.a_second / plain.a_second, program.median - plain.median);
}

// The resident memory of a process in KB.
double memory(std::int32_t process) {
    std::ifstream file("/proc/" + std::to_string(process) + "/statm");
    double all = 0, resident = 0;
    file >> all >> resident;
    return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1024;
}

// --- the plain loop

class Plain {
public:
    explicit Plain(const std::string& data_source) {
        connection_.auto_commit = false;
        check(OpenDatabase(data_source, connection_, "", "", "", false), connection_.last_error);
    }

    void update(const std::string& text) {
        Statement statement;
        SQLLEN rows = 0;
        check(MyAllocStmt(connection_, statement) == SQL_SUCCESS &&
                  SQLExecDirectW(statement.handle(), WideText(text).data(), SQL_NTS) == SQL_SUCCESS &&
                  SQLRowCount(statement.handle(), &rows) == SQL_SUCCESS && rows == 1,
              text);
        statement.free();
        check(Commit(connection_), "commit");
    }

    void select(const std::string& text) {
        constexpr std::size_t rowset = 1024, text_length = 4001;
        std::vector<SQLBIGINT> ids(rowset);
        const std::unique_ptr<SQLWCHAR[]> names(new SQLWCHAR[rowset * text_length]);
        std::vector<SQLLEN> indicators(2 * rowset);
        std::vector<SQLUSMALLINT> statuses(rowset);
        SQLULEN rows = 0;
        Statement statement;
        const auto successful = [](SQLRETURN result) { return result == SQL_SUCCESS; };
        check(successful(MyAllocStmt(connection_, statement)), "allocate");
        const SQLHSTMT handle = statement.handle();
        check(successful(sql_3x::utils::SQLSetScrollOptions(handle, SQL_CONCUR_READ_ONLY, SQL_SCROLL_FORWARD_ONLY, rowset)) &&
                  successful(SQLPrepareW(handle, WideText(text).data(), SQL_NTS)) &&
                  successful(SQLBindCol(handle, 1, SQL_C_SBIGINT, ids.data(), sizeof(SQLBIGINT), indicators.data())) &&
                  successful(
                      SQLBindCol(handle, 2, SQL_C_WCHAR, names.get(), text_length * sizeof(SQLWCHAR), &indicators[rowset])) &&
                  successful(SQLExecute(handle)) &&
                  successful(sql_3x::utils::SQLExtendedFetch(false, handle, SQL_FETCH_NEXT, 0, rows, statuses.data())) &&
                  rows == select_rows,
              text);
        statement.free();
        check(Commit(connection_), "commit");
    }

private:
    TDBCONNECTION connection_;
};

// --- the program

using stand_in::ask;

void expect_success(const stand_in::Answer& answer) {
    check(answer.message->status.status == mess32::TTRANSSTATUS::TR_SUCCESS, answer.message->status.text);
}

enum class Upkeep : bool { none, all };

class Program {
public:
    Program(const std::string& data_source, int connections, Upkeep upkeep) : handles_(static_cast<std::size_t>(connections)) {
        kernel_.wait_for<m::CCONNECTMESS>();
        define(kernel_, stand_in::Database{database, "PLANT", data_source, "NTC=" + std::to_string(connections)});
        if (upkeep == Upkeep::all) switch_on_upkeep();
        end_definitions(kernel_);
        if (upkeep == Upkeep::all) quillon_.wait_for("'SV._System_QLNDbPerf' was opened");
    }
    double used_memory() const { return memory(quillon_.id()); }

    void open(std::size_t handle) {
        m::db::CSQL_CONNECTMSG request;
        request.DbTableId = database;
        request.idOwner = owner_;
        expect_success(ask(kernel_, request));
        handles_[handle] = request.TransactId;
    }
    void close_handles() {
        for (const std::int32_t handle : handles_) close(kernel_, handle);
    }

    void update(int client, const std::string& text) {
        m::db::CSQL_EXECDIRECT request;
        request.Handle = handles_[static_cast<std::size_t>(client)];
        request.Statement = text;
        expect_success(ask(kernel_, request));
    }
    void select(const std::string& text) {
        m::db::CSQL_SELECTMSG request;
        request.DbTableId = database;
        request.idOwner = owner_;
        request.MaxRows = 100;
        request.Statement = text;
        request.colKinds = {global::TUNIVALKIND::INT, global::TUNIVALKIND::TXT};
        const stand_in::Answer answer = ask(kernel_, request);
        expect_success(answer);
        check(global::Rec_Rows(answer.blocks.at(0)) == select_rows, text);
    }

private:
    void switch_on_upkeep() {
        const stand_in::DatabaseWords objects(kernel_);
        stand_in::UpkeepWords words(kernel_, objects);
        words.run("variable PLANT SELF.QLN");
        words.run("declare context 1 user=Eva shift=2 line=7 order=4711 language=sk");
        check(words.run("hark SET_WATCHDOG * 5").outcome == "TR_SUCCESS", "SET_WATCHDOG");
        owner_ = stand_in::owner_of("1");
    }

    static constexpr std::uint32_t database = 1;
    stand_in::Kernel kernel_;
    QuillonProcess quillon_{kernel_.options()};
    m::db::TOWNER owner_;
    std::vector<std::int32_t> handles_;
};

struct Pass {
    Figures update, select;
    double fresh_memory, used_memory; // of all connections but the first
};

Pass run_program(const std::string& data_source, int connections, Upkeep upkeep) {
    Program program(data_source, connections, upkeep);
    program.open(0); // what only the first connection needs
    const double first = program.used_memory();
    for (int i = 1; i < connections; ++i) program.open(static_cast<std::size_t>(i));
    const double fresh = program.used_memory();
    const Figures update = measure(connections, [&](int client) { program.update(client, update_text(client)); });
    program.close_handles();
    const Figures select = measure(connections, [&](int) { program.select(select_text); });
    return {update, select, fresh - first, program.used_memory() - first};
}

// --- side by side

void compare(const std::string& data_source, int connections) {
    std::printf("%d connections\n", connections);
    const double before = memory(getpid());
    std::vector<std::unique_ptr<Plain>> plain;
    for (int i = 0; i < connections; ++i) plain.push_back(std::make_unique<Plain>(data_source));
    const double plain_memory = (memory(getpid()) - before) / connections;
    const auto connection = [&](int client) -> Plain& { return *plain[static_cast<std::size_t>(client)]; };
    const Figures plain_update = measure(connections, [&](int client) { connection(client).update(update_text(client)); });
    const Figures plain_select = measure(connections, [&](int client) { connection(client).select(select_text); });
    plain.clear();

    const Pass first = run_program(data_source, connections, Upkeep::none);
    const Pass second = run_program(data_source, connections, Upkeep::all);
    show("update", plain_update, first.update);
    show("select", plain_select, first.select);
    std::printf("  second pass: update %6.0f a second, %.0f %%; select %6.0f a second, %.0f %%\n", second.update.a_second,
                100 * second.update.a_second / first.update.a_second, second.select.a_second,
                100 * second.select.a_second / first.select.a_second);
    if (connections == 1) return;
    std::printf("  memory of an idle connection: plain %.0f KB, program %.0f KB, after the selects %.0f KB\n", plain_memory,
                first.fresh_memory / (connections - 1), first.used_memory / (connections - 1));
}

} // namespace

int main(int argument_count, char** arguments) {
    const TestSettings settings;
    Initialize();
    const TestDatabase database(Engine::postgresql);
    database.client("CREATE TABLE items (id INTEGER PRIMARY KEY, name VARCHAR(40), level INTEGER);"
                    "INSERT INTO items SELECT n, 'item ' || n, 0 FROM generate_series(1, 32) n;");
    std::vector<int> counts = {1, 8, 32};
    if (argument_count > 1) counts = {std::stoi(arguments[1])};
    for (const int connections : counts) compare(database.data_source(), connections);
}
