#include "tests/bench/plain_clients.h"

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <filesystem>
#include <thread>
#include <utility>

#include <unistd.h>

#include "quillon/nrstruct_sql/login.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "tests/kernel/kernel.h"
#include "tests/odbc/data_sources.h"

namespace bench {

using nrstruct_sql::SqlText;
using nrstruct_sql::Statement;

namespace {

constexpr const char* pooler_program = "/usr/sbin/pgbouncer";

void expect_plain_success(SQLRETURN result, const char* call) {
    if (result != SQL_SUCCESS) check(false, call);
}

} // namespace

PlainClient::PlainClient(const std::string& data_source)
    : ids_(block), names_(block * name_length), levels_(block), moments_(block), indicators_(4 * block) {
    const bool is_open = OpenDatabase(data_source, connection_, "", "", "", false);
    check(is_open, connection_.last_error);
}

void PlainClient::execute(const std::string& text) {
    Statement statement;
    expect_plain_success(MyAllocStmt(connection_, statement), "allocate");
    expect_plain_success(statement.execute(SqlText(text)), text.c_str());
    statement.free();
    check(Commit(connection_), "commit");
}

void PlainClient::bind_columns(const Statement& statement, SQLUSMALLINT columns) {
    const SQLHSTMT handle = statement.handle();
    SQLSetStmtAttr(handle, SQL_ATTR_ROW_ARRAY_SIZE, reinterpret_cast<SQLPOINTER>(block), 0);
    SQLSetStmtAttr(handle, SQL_ATTR_ROWS_FETCHED_PTR, &fetched_, 0);
    SQLBindCol(handle, 1, SQL_C_SBIGINT, ids_.data(), 0, &indicators_[0]);
    SQLBindCol(handle, 2, SQL_C_WCHAR, names_.data(), name_length * sizeof(SQLWCHAR), &indicators_[block]);
    if (columns == 2) return;
    SQLBindCol(handle, 3, SQL_C_DOUBLE, levels_.data(), 0, &indicators_[2 * block]);
    SQLBindCol(handle, 4, SQL_C_TYPE_TIMESTAMP, moments_.data(), 0, &indicators_[3 * block]);
}

std::size_t PlainClient::fetch_all(const Statement& statement) {
    std::size_t rows = 0;
    while (SQLFetch(statement.handle()) == SQL_SUCCESS) rows += fetched_;
    return rows;
}

void PlainClient::select(const std::string& text, SQLUSMALLINT columns, std::size_t rows) {
    Statement statement;
    expect_plain_success(MyAllocStmt(connection_, statement), "allocate");
    bind_columns(statement, columns);
    expect_plain_success(statement.execute(SqlText(text)), text.c_str());
    check(fetch_all(statement) == rows, text);
    statement.free();
    check(Commit(connection_), "commit");
}

void PlainClient::select_prepared(const std::string& text, std::int32_t id) {
    if (!prepared_) {
        expect_plain_success(MyAllocStmt(connection_, prepared_), "allocate");
        expect_plain_success(prepared_.prepare(SqlText(text)), text.c_str());
        bind_columns(prepared_, 2);
        SQLBindParameter(prepared_.handle(), 1, SQL_PARAM_INPUT, SQL_C_SBIGINT, SQL_INTEGER, 0, 0, &wanted_id_, 0, nullptr);
    }
    wanted_id_ = id;
    expect_plain_success(prepared_.execute(), text.c_str());
    check(fetch_all(prepared_) == 1, text);
    SQLFreeStmt(prepared_.handle(), SQL_CLOSE);
    check(Commit(connection_), "commit");
}

void PlainClient::insert(const std::string& text, std::size_t rows) {
    Statement statement;
    expect_plain_success(MyAllocStmt(connection_, statement), "allocate");
    expect_plain_success(statement.prepare(SqlText(text)), text.c_str());
    const SQLHSTMT handle = statement.handle();
    SQLBindParameter(handle, 1, SQL_PARAM_INPUT, SQL_C_SBIGINT, SQL_INTEGER, 0, 0, ids_.data(), 0, nullptr);
    SQLBindParameter(handle, 2, SQL_PARAM_INPUT, SQL_C_WCHAR, SQL_WVARCHAR, name_length - 1, 0, names_.data(),
                     name_length * sizeof(SQLWCHAR), nullptr);
    SQLBindParameter(handle, 3, SQL_PARAM_INPUT, SQL_C_DOUBLE, SQL_DOUBLE, 0, 0, levels_.data(), 0, nullptr);
    SQLBindParameter(handle, 4, SQL_PARAM_INPUT, SQL_C_TYPE_TIMESTAMP, SQL_TYPE_TIMESTAMP, 23, 3, moments_.data(), 0, nullptr);
    for (std::size_t first = 0; first < rows; first += block) {
        const std::size_t count = std::min(block, rows - first);
        for (std::size_t place = 0; place < count; ++place) {
            const std::size_t id = first + place;
            const std::string name = "item " + std::to_string(id);
            ids_[place] = static_cast<SQLBIGINT>(id);
            *std::ranges::copy(name, &names_[place * name_length]).out = 0;
            levels_[place] = static_cast<double>(id) / 4;
            moments_[place] = {2024, 1, 2, 3, 4, static_cast<SQLUSMALLINT>(id % 60), 0};
        }
        expect_plain_success(sql_3x::utils::SQLParamOptions(handle, count, &fetched_), "arrays");
        expect_plain_success(statement.execute(), text.c_str());
        SQLFreeStmt(handle, SQL_CLOSE);
    }
    statement.free();
    check(Commit(connection_), "commit");
}

PlainClients::PlainClients(std::string name, const std::string& data_source, int count) : name_(std::move(name)) {
    for (int client = 0; client < count; ++client) clients_.push_back(std::make_unique<PlainClient>(data_source));
}

Contestant PlainClients::doing(std::function<void(PlainClient&, int client)> piece) {
    return {name_, [this, piece](Clock::time_point end) {
                std::atomic<int> done = 0;
                std::vector<std::jthread> threads;
                for (std::size_t client = 0; client < clients_.size(); ++client) {
                    threads.emplace_back([&, client] {
                        int own = 0;
                        for (; Clock::now() < end; ++own) piece(*clients_[client], static_cast<int>(client));
                        done += own;
                    });
                }
                threads.clear();
                return done.load();
            }};
}

bool Pooler::is_installed() { return std::filesystem::exists(pooler_program); }

Pooler::Pooler(const TestDatabase& database) {
    std::string name = database.client("SELECT current_database();");
    name.pop_back();
    const std::string port = std::to_string(stand_in::Kernel().port()); // a free port
    const std::string settings =
        "[databases]\n* = user=user host=" + std::string(std::getenv("QUILLON_DATABASES")) +
        "/postgresql\n[pgbouncer]\nlisten_addr = 127.0.0.1\nlisten_port = " + port +
        "\nunix_socket_dir =\nauth_type = any\npool_mode = session\ndefault_pool_size = 40\n"
        "ignore_startup_parameters = extra_float_digits\nlog_connections = 0\nlog_disconnections = 0\n";
    platform::ProgramStart start;
    // PgBouncer refuses to run as root. It must end when this process ends, for whatever reason.
    start.words = {"setpriv", "--pdeathsig", "KILL", pooler_program, directory_.file("pooler.ini", settings)};
    if (geteuid() == 0) start.words.insert(start.words.begin() + 1, {"--reuid=postgres", "--regid=postgres", "--init-groups"});
    std::filesystem::permissions(directory_.path(), std::filesystem::perms::others_exec, std::filesystem::perm_options::add);
    std::string output;
    start.sinks[1] = [&output, this](std::span<const std::uint8_t> bytes) {
        if (data_source_.empty()) output.append(bytes.begin(), bytes.end());
    };
    process_.emplace(std::move(start));
    while (output.find("process up") == std::string::npos) {
        const bool has_ended = process_->wait(std::chrono::milliseconds(10)).has_value();
        check(!has_ended, output);
    }
    data_source_ =
        add_data_source("postgresql", "UserName=user\nDatabase=" + name + "\nServername=127.0.0.1\nPort=" + port + "\n");
}

Pooler::~Pooler() {
    process_->kill();
    process_->wait(std::nullopt);
}

} // namespace bench
