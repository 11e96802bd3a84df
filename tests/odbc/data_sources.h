// The ODBC data sources for tests.
//
// Two data sources exist from the beginning; test_database.h creates others:
//
//     "scripted"  the scripted driver, see scripted_driver.cpp
//     "sqlite"    an SQLite database file, which is new in each process
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/temporary_directory.h"

// Tells the driver manager where the files with the data sources are. Must be called before the first connection.
const TemporaryDirectory& data_sources();

// Adds a data source and returns its name. The drivers are "scripted", "sqlite", "postgresql" and "mariadb"; the settings are
// lines "Name=VALUE".
std::string add_data_source(std::string_view driver, const std::string& settings);

// The settings for a database in this file. They switch on SQLite's write-ahead log; without it, an open SELECT would block the
// commits of all other connections.
std::string sqlite_settings(const std::string& file);

// Controls the scripted driver in the test's own process.
class ScriptedDriver {
public:
    // Begins a new script. scripted_driver.cpp describes its grammar.
    explicit ScriptedDriver(const std::string& script = {});

    void add(const std::string& script) const;

    // The calls of the driver since the last `calls()`, such as "SQLExecDirectW SELECT 1 -> ERROR". With `beginnings`, only
    // calls that begin with one of these texts.
    std::vector<std::string> calls(std::initializer_list<std::string_view> beginnings = {}) const;

private:
    const char* (*exchange_)(const char*);
};
