// What the rest of the system has to do with databases: the kernel defines them, and other processes send their requests.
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
// database_words.h says the same in words.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "messages/m-db/answers.h"
#include "messages/m-db/requests.h"
#include "tests/kernel/kernel.h"

namespace stand_in {

// --- definitions; one with a known id takes the place of the old one

struct Database {
    std::uint32_t id;
    std::string name;
    std::string data_source;
    std::string parameters = {}; // "PRE=1;MAX=3"
    std::string user = {};
    std::string password = {};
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

// The process opens its permanent connections after that.
void end_definitions(Kernel& kernel);

// --- requests

struct Answer {
    std::unique_ptr<m::CTRANSSTATUS> message;
    std::vector<global::TUNIVAL> blocks; // the rows of a read, in the blocks in which they came
};

// The key of a client's context, from its number; "0" is nobody's.
inline m::db::TOWNER owner_of(const std::string& number) {
    const int owner = std::stoi(number);
    return {static_cast<std::uint32_t>(owner), -owner};
}

// A number that no request has had.
std::int32_t next_request();

// The requester's number of a request.
template <class Request>
std::int32_t& number_of(Request& request) {
    if constexpr (requires { request.ctrlData; }) {
        return request.ctrlData.TransactId;
    } else {
        return request.TransactId;
    }
}

// Waits for the answer to this request. A std::runtime_error when none comes, or when a block of rows is missing.
Answer wait_for_answer(Kernel& kernel, std::int32_t number);

// Gives the request a new number, sends it and waits. Any number of threads may do so at once.
template <class Request>
Answer ask(Kernel& kernel, Request& request) {
    const std::int32_t number = number_of(request) = next_request();
    kernel.send(request);
    return wait_for_answer(kernel, number);
}

// Closes what a request has opened, by its number; there is no answer.
void close(Kernel& kernel, std::int32_t number);

} // namespace stand_in
