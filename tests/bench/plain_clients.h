// Clients that use PostgreSQL without the program, either directly or through PgBouncer. The benchmarks compare the program
// with them.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/child_process.h"
#include "quillon/nrstruct_sql/statement.h"
#include "tests/bench/rounds.h"
#include "tests/odbc/test_database.h"
#include "tests/support/temporary_directory.h"

namespace bench {

// One connection. The rows have the columns id, name, level and moment, or only the first two. Every statement is committed.
class PlainClient {
public:
    explicit PlainClient(const std::string& data_source);

    void execute(const std::string& text);
    void select(const std::string& text, SQLUSMALLINT columns, std::size_t rows);
    // Prepares the statement at the first call, and executes it with `id` as its only parameter.
    void select_prepared(const std::string& text, std::int32_t id);
    void insert(const std::string& text, std::size_t rows); // sends the rows in arrays

private:
    static constexpr std::size_t block = 1024, name_length = 41;
    void bind_columns(const nrstruct_sql::Statement& statement, SQLUSMALLINT columns);
    std::size_t fetch_all(const nrstruct_sql::Statement& statement);

    nrstruct_sql::TDBCONNECTION connection_;
    std::vector<SQLBIGINT> ids_;
    std::vector<SQLWCHAR> names_;
    std::vector<SQLDOUBLE> levels_;
    std::vector<SQL_TIMESTAMP_STRUCT> moments_;
    std::vector<SQLLEN> indicators_;
    SQLULEN fetched_ = 0;
    SQLBIGINT wanted_id_ = 0;
    nrstruct_sql::Statement prepared_;
};

// Several connections. Each has a thread of its own while it works.
class PlainClients {
public:
    PlainClients(std::string name, const std::string& data_source, int count);
    Contestant doing(std::function<void(PlainClient&, int client)> piece);

private:
    const std::string name_;
    std::vector<std::unique_ptr<PlainClient>> clients_;
};

// PgBouncer in session mode, in front of a database. Clients reach it over TCP on the loopback interface, like the program.
class Pooler {
public:
    static bool is_installed();
    explicit Pooler(const TestDatabase& database);
    ~Pooler();
    const std::string& data_source() const { return data_source_; }

private:
    const TemporaryDirectory directory_;
    std::optional<platform::ChildProcess> process_;
    std::string data_source_;
};

} // namespace bench
