// ODBC data sources of the tests' own.
//
// Two are there from the beginning; test_database.h makes more:
//
//     "scripted"  the scripted driver, see scripted_driver.cpp
//     "sqlite"    a database file that is new in each process
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "tests/support/temporary_directory.h"

// Names the files of data sources to the driver manager; to be called before anything is connected.
const TemporaryDirectory& data_sources();

// Adds a data source and returns its name. The drivers are "scripted", "sqlite", "postgresql" and "mariadb"; the settings are
// "Name=VALUE", one a line.
std::string add_data_source(std::string_view driver, const std::string& settings);

// For a database in this file. Without its write-ahead log, an open SELECT would block every other connection's commit.
std::string sqlite_settings(const std::string& file);

// The scripted driver, from the side of the test.
class ScriptedDriver {
public:
    // Begins a script; its grammar stands in scripted_driver.cpp.
    explicit ScriptedDriver(const std::string& script = {});

    void add(const std::string& script) const;

    // The calls since the last time: "SQLExecDirectW SELECT 1 -> ERROR". With beginnings, only those calls that begin with one.
    std::vector<std::string> calls(std::initializer_list<std::string_view> beginnings = {}) const;

private:
    const char* (*exchange_)(const char*);
};
