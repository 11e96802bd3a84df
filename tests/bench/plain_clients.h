// What a program does that talks to PostgreSQL by itself, directly or through PgBouncer.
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

// One connection. Its rows have the columns id, name, level and moment, or the first two of them. Everything is committed.
class PlainClient {
public:
    explicit PlainClient(const std::string& data_source);

    void execute(const std::string& text);
    void select(const std::string& text, SQLUSMALLINT columns, std::size_t rows);
    // The text is prepared at the first call, and its one parameter is this id.
    void select_prepared(const std::string& text, std::int32_t id);
    void insert(const std::string& text, std::size_t rows); // by arrays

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

// Connections that each have a thread while they work.
class PlainClients {
public:
    PlainClients(std::string name, const std::string& data_source, int count);
    Contestant doing(std::function<void(PlainClient&, int client)> piece);

private:
    const std::string name_;
    std::vector<std::unique_ptr<PlainClient>> clients_;
};

// PgBouncer before a database, in session mode, reached by loopback TCP like the program.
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
