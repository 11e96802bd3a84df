// The clients of the simulated plant. Each sends requests to the program and checks the answers.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <vector>

#include "streams/connection/transport.h"
#include "tests/kernel/words/database_words.h"
#include "tests/program/ledger.h"

class Client {
public:
    Client(std::string its_name, std::chrono::milliseconds its_pause) : name(std::move(its_name)), pause(its_pause) {}
    virtual ~Client() = default;

    const std::string name;
    const std::chrono::milliseconds pause; // between two pieces of work

    // Does one piece of work. Returns false when it failed because of a fault in the database. Throws std::runtime_error when
    // an answer is wrong or missing.
    virtual bool work() = 0;
    // Closes everything that the client has open.
    virtual void finish() {}
};
using Clients = std::vector<std::unique_ptr<Client>>;

// Creates the clients' tables in the database PLANT, and defines them. `objects` must have defined the database.
void make_tables(const TestDatabase& database, stand_in::DatabaseWords& objects);

// Creates all clients: writers with scripts, transactions and table requests; reports; browsers with triggers; BLOB transfers;
// an operator; remote consoles that connect and disconnect.
Clients make_clients(Ledger& ledger, const stand_in::DatabaseWords& objects, const ipc::KernelAddress& listener);

// Stores a large BLOB and reads it back. Returns a text with the speed of both transfers in megabytes per second.
std::string measure_blob(stand_in::Kernel& kernel, const stand_in::DatabaseWords& objects);
