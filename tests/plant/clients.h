// The processes of a plant that work with the database, each of which knows what its answers must be.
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

    // One piece of work; false when the database has failed it. A std::runtime_error for an answer that is wrong or missing.
    virtual bool work() = 0;
    // Closes what it holds open.
    virtual void finish() {}
};
using Clients = std::vector<std::unique_ptr<Client>>;

// Makes and defines the tables of the clients on the database PLANT, which `objects` has defined.
void make_tables(const TestDatabase& database, stand_in::DatabaseWords& objects);

// Scripts, transactions and table writes; reports; browsers with triggers; BLOBs; an operator; consoles that come and go.
Clients make_clients(Ledger& ledger, const stand_in::DatabaseWords& objects, const ipc::KernelAddress& listener);

// Stores a large BLOB and reads it back: the megabytes a second of both ways, in words.
std::string measure_blob(stand_in::Kernel& kernel, const stand_in::DatabaseWords& objects);
