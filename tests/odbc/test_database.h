// Real databases for tests: an SQLite file, or a database on one of the servers that `./test` starts.
//
// A program that is not run by `./test` gets the servers from tests/odbc/with_databases:
//
//     tests/odbc/with_databases build/asan/tests/odbc/tests-odbc --gtest_filter='*postgresql*'
#pragma once

#include <gtest/gtest.h>

#include <cstdint>
#include <string>
#include <string_view>

#include "base/enumeration.h"

ENUMERATION(Engine, std::uint8_t, sqlite, postgresql, mariadb)

// Those that a test goes through, and what GoogleTest calls them.
inline constexpr Engine engines[] = {Engine::sqlite, Engine::postgresql, Engine::mariadb};
inline std::string engine_name(const testing::TestParamInfo<Engine>& engine) {
    return std::string(enumeration::image(engine.param));
}

// A new and empty database with a data source of its own, which goes with the object.
class TestDatabase {
public:
    // Waits for the server, which starts side by side with the tests.
    explicit TestDatabase(Engine engine);
    TestDatabase(const TestDatabase&) = delete;
    TestDatabase& operator=(const TestDatabase&) = delete;
    ~TestDatabase();

    Engine engine() const { return engine_; }
    const std::string& data_source() const { return data_source_; } // any user may log in
    // Another one, with more settings of the driver: "Name=VALUE", one a line.
    std::string data_source_with(const std::string& settings) const;

    // What the database's own client prints for these statements: a line for each row, with "|" between its columns and "NULL"
    // for each NULL. When a statement fails, a runtime_error with the client's words.
    std::string client(std::string_view statements) const;

private:
    Engine engine_;
    std::string database_, data_source_;
};
