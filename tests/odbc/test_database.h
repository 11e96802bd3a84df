// Real databases for tests: an SQLite file, or a database on one of the servers that `./test` starts.
//
// Without `./test`, start the test program with tests/odbc/with_databases, which starts the servers:
//
//     tests/odbc/with_databases build/asan/tests/odbc/tests-odbc --gtest_filter='*postgresql*'
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "base/enumeration.h"

ENUMERATION(Engine, std::uint8_t, sqlite, postgresql, mariadb)

// The databases for tests that run on all of them, and their names in GoogleTest.
inline constexpr Engine engines[] = {Engine::sqlite, Engine::postgresql, Engine::mariadb};
inline std::string engine_name(const testing::TestParamInfo<Engine>& engine) {
    return std::string(enumeration::image(engine.param));
}

// A new, empty database with its own data source. The destructor deletes it.
class TestDatabase {
public:
    // Waits for the server, which may still be starting.
    explicit TestDatabase(Engine engine);
    TestDatabase(const TestDatabase&) = delete;
    TestDatabase& operator=(const TestDatabase&) = delete;
    ~TestDatabase();

    Engine engine() const { return engine_; }
    const std::string& data_source() const { return data_source_; } // any user can log in
    // Adds another data source for this database, with more settings for the driver. These are lines "Name=VALUE".
    std::string data_source_with(const std::string& settings) const;

    // Executes statements with the database's own command-line client, and returns what it prints: a line for each row, with
    // "|" between its columns and "NULL" for each NULL. When a statement fails, throws std::runtime_error with the client's
    // error message.
    std::string client(std::string_view statements) const;

private:
    Engine engine_;
    std::string database_, data_source_;
};
