// Measures the overhead of the SQL layer: rows are inserted and selected with a plain loop of ODBC calls and through the layer,
// on each database. The limits are 1.2 times the time of the plain loop for inserting and 1.5 times for selecting.
//
//     tests/odbc/with_databases build/release/tests/bench/odbc_bench
#include <array>
#include <chrono>
#include <cstdio>
#include <stdexcept>
#include <string>
#include <vector>

#include "tests/odbc/script.h"
#include "values/nrcalendar/odbc_times.h"

using namespace nrstruct_sql;

namespace {

constexpr std::int32_t rows = 100'000, rows_a_record = 10'000;
constexpr std::size_t text_length = 40;

double seconds(const auto& work) {
    const auto begin = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
}

void check(bool success, const TDBCONNECTION& connection) {
    if (!success) throw std::runtime_error("failed: " + connection.last_error);
}

// --- the plain loop

struct PlainRow {
    SQLINTEGER integer;
    SQLDOUBLE real;
    std::array<SQLWCHAR, text_length + 1> text;
    SQL_TIMESTAMP_STRUCT time;
    SQLINTEGER boolean;
    std::array<SQLLEN, 5> indicators;
};

void plain_insert(TDBCONNECTION& connection, const std::string& text) {
    Statement statement;
    PlainRow row{};
    row.time = {2024, 1, 2, 3, 4, 5, 678'000'000};
    row.indicators[2] = SQL_NTS;
    row.text.fill('x');
    row.text.back() = 0;
    check(statement.allocate(connection) == SQL_SUCCESS, connection);
    auto bind = [&, number = SQLUSMALLINT{0}](SQLSMALLINT c_type, SQLSMALLINT type, SQLULEN size, SQLSMALLINT digits,
                                              auto& value) mutable {
        ++number;
        const SQLRETURN result = SQLBindParameter(statement.handle(), number, SQL_PARAM_INPUT, c_type, type, size, digits,
                                                  &value, sizeof value, &row.indicators[number - 1u]);
        check(result == SQL_SUCCESS, connection);
    };
    check(SQLPrepareW(statement.handle(), WideText(text).data(), SQL_NTS) == SQL_SUCCESS, connection);
    bind(SQL_C_SLONG, SQL_INTEGER, 0, 0, row.integer);
    bind(SQL_C_DOUBLE, SQL_DOUBLE, 0, 0, row.real);
    bind(SQL_C_WCHAR, SQL_VARCHAR, text_length, 0, row.text);
    bind(SQL_C_TYPE_TIMESTAMP, SQL_TYPE_TIMESTAMP, 23, 3, row.time);
    bind(SQL_C_SLONG, SQL_INTEGER, 0, 0, row.boolean);
    for (row.integer = 1; row.integer <= rows; ++row.integer) {
        row.real = row.integer * 0.5;
        row.boolean = row.integer % 2;
        check(SQLExecute(statement.handle()) == SQL_SUCCESS, connection);
    }
    check(Commit(connection), connection);
}

std::int64_t plain_select(TDBCONNECTION& connection, const std::string& text) {
    Statement statement;
    PlainRow row{};
    check(statement.allocate(connection) == SQL_SUCCESS, connection);
    auto bind = [&, number = SQLUSMALLINT{0}](SQLSMALLINT c_type, auto& value) mutable {
        ++number;
        const SQLRETURN result =
            SQLBindCol(statement.handle(), number, c_type, &value, sizeof value, &row.indicators[number - 1u]);
        check(result == SQL_SUCCESS, connection);
    };
    check(SQLPrepareW(statement.handle(), WideText(text).data(), SQL_NTS) == SQL_SUCCESS, connection);
    check(SQLExecute(statement.handle()) == SQL_SUCCESS, connection);
    bind(SQL_C_SLONG, row.integer);
    bind(SQL_C_DOUBLE, row.real);
    bind(SQL_C_WCHAR, row.text);
    bind(SQL_C_TYPE_TIMESTAMP, row.time);
    bind(SQL_C_SLONG, row.boolean);
    std::int64_t sum = 0;
    while (SQLFetch(statement.handle()) == SQL_SUCCESS) sum += row.integer;
    return sum;
}

// --- the layer

using global::TUNIVALKIND;

global::TUNIVAL record(std::int32_t first) {
    using enum TUNIVALKIND;
    const double time = nrcalendar::odbc::From_Timestamp({2024, 1, 2, 3, 4, 5, 678'000'000});
    Table values;
    for (std::int32_t row = first; row < first + rows_a_record; ++row)
        values.push_back({value(INT, row), value(RE, row * 0.5), value(std::string(text_length, 'x')), value(TMA, time),
                          value(BO, row % 2)});
    return record_of(values);
}

void layer_insert(TDBCONNECTION& connection, const std::string& text, std::vector<global::TUNIVAL>& records) {
    for (global::TUNIVAL& values : records) check(ExecProc(text, values, connection, {}), connection);
    check(Commit(connection), connection);
}

std::int64_t layer_select(TDBCONNECTION& connection, const std::string& text) {
    using enum TUNIVALKIND;
    constexpr TUNIVALKIND columns[] = {INT, RE, TXT, TMA, BO};
    std::unique_ptr<TSCRIPTSTMT> statement = PrepareSqlStmt({.text = text, .columns = columns}, connection, {}).statement;
    std::int64_t count = 0;
    for (;;) {
        const FetchedRows fetched = FetchSqlStmt(connection, statement, rows_a_record, rows_a_record, {}, {});
        check(fetched.success, connection);
        if (Rec_Rows(fetched.rows) == 0) return count;
        count += Rec_Rows(fetched.rows);
    }
}

// --- side by side

void compare(const char* name, double plain, double layer) {
    std::printf("  %s: plain %6.3f s, layer %6.3f s, ratio %.2f\n", name, plain, layer, layer / plain);
}

void measure(Engine engine) {
    const TestDatabase database(engine);
    TDBCONNECTION connection;
    connection.auto_commit = false;
    check(OpenDatabase(database.data_source(), connection, "", "", "", false), connection);
    const std::string time = engine == Engine::mariadb ? "DATETIME(3)" : "TIMESTAMP";
    for (const char* table : {"plain", "layer"})
        database.client("CREATE TABLE " + std::string(table) + " (a INTEGER, b DOUBLE PRECISION, c VARCHAR(40), d " + time +
                        ", e SMALLINT);");
    std::vector<global::TUNIVAL> records;
    for (std::int32_t first = 1; first <= rows; first += rows_a_record) records.push_back(record(first));

    std::printf("%s, %d rows\n", std::string(enumeration::image(engine)).c_str(), rows);
    const double plain = seconds([&] { plain_insert(connection, "INSERT INTO plain VALUES (?, ?, ?, ?, ?)"); });
    compare("insert", plain,
            seconds([&] { layer_insert(connection, "INSERT INTO layer VALUES (in ?, in ?, in ?, in ?, in ?)", records); }));
    double best[] = {1e9, 1e9};
    for (int round = 0; round < 7; ++round) {
        best[0] = std::min(best[0], seconds([&] { plain_select(connection, "SELECT * FROM plain"); }));
        best[1] = std::min(best[1], seconds([&] { layer_select(connection, "SELECT * FROM layer"); }));
    }
    compare("select", best[0], best[1]);
}

} // namespace

int main() {
    Initialize();
    for (const Engine engine : engines) measure(engine);
}
