#include "tests/odbc/test_database.h"

#include <unistd.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <thread>

#include "tests/odbc/data_sources.h"

namespace {

// The directory with the sockets of the servers.
const std::string& servers() {
    static const std::string directory = [] {
        const char* const named = std::getenv("QUILLON_DATABASES");
        if (!named) throw std::runtime_error("no database servers: run the test by ./test or by tests/odbc/with_databases");
        return std::string(named);
    }();
    return directory;
}

std::string client_command(Engine engine, const std::string& database) {
    switch (engine) {
    case Engine::sqlite: return "sqlite3 -batch -bail -nullvalue NULL '" + data_sources() / (database + ".sqlite") + "'";
    case Engine::postgresql:
        return "psql -h " + servers() + "/postgresql -U user -d " + database + " -XqtA -v ON_ERROR_STOP=1 -P null=NULL";
    case Engine::mariadb:
        return "mariadb --no-defaults -S " + servers() + "/mariadb.sock -D " + database +
               " -N -B --raw --default-character-set=utf8mb4";
    }
    throw std::runtime_error("no such engine");
}

std::string run_client(Engine engine, const std::string& database, std::string_view statements) {
    static std::atomic<int> runs = 0;
    const std::string input = data_sources().file("statements" + std::to_string(++runs), statements);
    const std::string command = client_command(engine, database) + " <" + input + " 2>&1";
    std::FILE* const pipe = popen(command.c_str(), "r");
    if (!pipe) throw std::runtime_error("cannot run " + command);
    std::string output;
    for (int byte; (byte = std::getc(pipe)) != EOF;)
        output += engine == Engine::mariadb && byte == '\t' ? '|' : static_cast<char>(byte);
    if (pclose(pipe) != 0) throw std::runtime_error(output);
    return output;
}

// The database that exists on every server. New databases are created through a connection to it.
const char* first_database(Engine engine) { return engine == Engine::postgresql ? "postgres" : "mysql"; }

// Tries again with pauses while the server is starting, because constant attempts would only slow it down.
void create_database(Engine engine, const std::string& name) {
    const std::string socket = servers() + (engine == Engine::postgresql ? "/postgresql/.s.PGSQL.5432" : "/mariadb.sock");
    const std::string character_set = engine == Engine::mariadb ? " CHARACTER SET utf8mb4" : "";
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::minutes(1);
    std::string error = "no server\n";
    while (std::chrono::steady_clock::now() < deadline) {
        try {
            if (std::filesystem::exists(socket)) {
                run_client(engine, first_database(engine), "CREATE DATABASE " + name + character_set + ";");
                return;
            }
        } catch (const std::runtime_error& failure) {
            error = failure.what();
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    throw std::runtime_error(error + content_of(servers() + "/log"));
}

std::string driver_settings(Engine engine, const std::string& database) {
    switch (engine) {
    case Engine::sqlite: return sqlite_settings(data_sources() / (database + ".sqlite"));
    case Engine::postgresql: return "UserName=user\nDatabase=" + database + "\nServername=" + servers() + "/postgresql\n";
    case Engine::mariadb:
        return "User=user\nCharset=utf8mb4\nDatabase=" + database + "\nSocket=" + servers() + "/mariadb.sock\n";
    }
    return {};
}

} // namespace

TestDatabase::TestDatabase(Engine engine) : engine_(engine) {
    static std::atomic<int> count = 0;
    database_ = "test_" + std::to_string(getpid()) + "_" + std::to_string(++count);
    if (engine != Engine::sqlite) create_database(engine, database_);
    data_source_ = add_data_source(enumeration::image(engine), driver_settings(engine, database_));
}

TestDatabase::~TestDatabase() {
    const std::string force = engine_ == Engine::postgresql ? " WITH (FORCE)" : "";
    if (engine_ != Engine::sqlite) run_client(engine_, first_database(engine_), "DROP DATABASE " + database_ + force + ";");
}

std::string TestDatabase::data_source_with(const std::string& settings) const {
    return add_data_source(enumeration::image(engine_), driver_settings(engine_, database_) + settings);
}

std::string TestDatabase::client(std::string_view statements) const { return run_client(engine_, database_, statements); }
