// Uses the SQL layer in the same way as the requests of a script: prepares statements, binds values and fetches rows.
#pragma once

#include <gtest/gtest.h>

#include <limits>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "quillon/nrstruct_sql/scripts/procedure_call.h"
#include "quillon/nrstruct_sql/scripts/script_fetch.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/nrstruct_sql/sql_layer.h"
#include "values/global/record.h"

// --- rows of values

using Row = std::vector<global::TUNIVAL>;
using Table = std::vector<Row>;

inline global::TUNIVAL null(global::TUNIVALKIND kind) { return global::TUNIVAL(kind); }

global::TUNIVAL value(global::TUNIVALKIND kind, double payload); // not for texts
inline global::TUNIVAL value(std::string text) {
    global::TUNIVAL result(global::TUNIVALKIND::TXT, std::move(text));
    result.status = global::TSTATUSBIT::VALID;
    return result;
}

global::TUNIVAL record_of(const Table& rows);

// The kinds and contents of the values, with one line for each row: "INT 5, TXT 'x', RE null".
std::vector<std::string> shown(const global::TUNIVAL& record);
inline std::vector<std::string> expected(const Table& rows) { return shown(record_of(rows)); }

// --- statements

class Script : public WorkerAtWork {
public:
    Script() = default; // uses the scripted driver
    explicit Script(const TestDatabase& database) : WorkerAtWork(database.data_source()) {}

    bool prepare(std::string_view text, const std::vector<global::TUNIVALKIND>& columns = {}, bool has_parameters = false) {
        statement =
            PrepareSqlStmt({.text = text, .columns = columns, .has_parameters = has_parameters}, connection, caller).statement;
        return statement != nullptr;
    }
    bool bind(const Row& values) { return BindSqlStmt(statement.get(), record_of({values}), connection, caller); }

    nrstruct_sql::FetchedRows fetch(std::int32_t rows, std::int32_t limit = std::numeric_limits<std::int32_t>::max()) {
        return FetchSqlStmt(connection, statement, rows, limit, "fetching", caller);
    }

    std::unique_ptr<nrstruct_sql::TSCRIPTSTMT> statement;
};
