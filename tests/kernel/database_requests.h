// The database messages that the connected process gets from the rest of the system: the kernel defines databases, structures
// and tables, and other processes send requests.
//
//     define(kernel, Database{.id = 1, .name = "PLANT", .data_source = "plant"});
//     end_definitions(kernel);
//
//     m::db::CSQL_CONNECTMSG connect;
//     connect.DbTableId = 1;
//     const Answer opened = ask(kernel, connect);
//     m::db::CSQL_EXECDIRECT statement;
//     statement.Handle = connect.TransactId;
//
// database_words.h offers the same as text commands.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "messages/m-db/answers.h"
#include "messages/m-db/requests.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

// --- definitions; a definition replaces an earlier one with the same id

struct Database {
    std::uint32_t id;
    std::string name;
    std::string data_source;
    std::string parameters = {}; // "PRE=1;MAX=3"
    std::string user = {};
    std::string password = {};
    std::optional<std::int32_t> utc_offset = {}; // of its times, in hours; none: they are local times
};

struct Column {
    std::string name;
    global::TCOLUMNKIND kind;
};
struct Structure {
    std::uint32_t id;
    std::string name;
    std::vector<Column> columns;
};

struct Table {
    static constexpr std::uint8_t readable = 1, writable = 2;

    std::uint32_t id;
    std::string name;
    std::uint32_t database;
    std::uint32_t structure;
    std::string table_name;        // in the database
    std::string key_columns = "1"; // positions, separated by commas
    std::uint8_t access = writable;
    std::int32_t time_column = 0; // its position
    std::int32_t time_depth = 0;  // hours
    std::string not_null_columns = {};
};

void define(Kernel& kernel, const Database& database);
void define(Kernel& kernel, const Structure& structure);
void define(Kernel& kernel, const Table& table);

// Tells the process that it has all definitions. It then opens its permanent connections.
void end_definitions(Kernel& kernel);

// --- requests

struct Answer {
    std::unique_ptr<m::CTRANSSTATUS> message;
    std::vector<global::TUNIVAL> blocks; // the rows of a read: a record for each block that has come
};

// The owner that a request names, which identifies a client's context. "0" stands for no owner.
inline m::db::TOWNER owner_of(const std::string& number) {
    const int owner = std::stoi(number);
    return {static_cast<std::uint32_t>(owner), -owner};
}

// Returns a number that no request has had before.
std::int32_t next_request();

// The field for the number that the sender gives to a request.
template <class Request>
std::int32_t& number_of(Request& request) {
    if constexpr (requires { request.ctrlData; }) {
        return request.ctrlData.TransactId;
    } else {
        return request.TransactId;
    }
}

// Waits for the answer to the request with this number. Throws std::runtime_error when no answer comes or a block of rows is
// missing.
Answer wait_for_answer(Kernel& kernel, std::int32_t number);

// Gives the request a new number, sends it and waits for the answer. Several threads may call this at the same time.
template <class Request>
Answer ask(Kernel& kernel, Request& request) {
    const std::int32_t number = number_of(request) = next_request();
    kernel.send(request);
    return wait_for_answer(kernel, number);
}

// Closes what the request with this number has opened. The process does not answer.
void close(Kernel& kernel, std::int32_t number);

} // namespace stand_in
