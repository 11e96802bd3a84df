// Clients that write numbered rows with all kinds of requests, and a ledger that records what the answers said about each row.
// `audit` compares the ledger with the rows in the database.
//
//     Ledger ledger(kernel, database, database_id);       // creates the table and the procedures, and defines the table
//     LedgerClient(ledger, seed).work();                  // one piece of work; several threads can do this
//     ledger.end_some_sessions();                         // at the same time, on another thread
//     EXPECT_EQ(ledger.audit().faults, std::vector<std::string>{});
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <random>
#include <string>
#include <vector>

#include "tests/kernel/database_requests.h"
#include "tests/odbc/test_database.h"

// What the answers have said about rows that are written together, and what must therefore be in the table.
enum class Told : std::uint8_t {
    done,        // each row once
    rolled_back, // none of the rows
    failed,      // all rows or none, as the session may have ended between the commit and its answer
};

class Ledger {
public:
    using Numbers = std::vector<std::int32_t>;
    static constexpr std::uint32_t structure_id = 9001, table_id = 9002;

    // The kernel must have defined the database already. It must be PostgreSQL or MariaDB.
    Ledger(stand_in::Kernel& its_kernel, const TestDatabase& database, std::uint32_t its_database_id);

    stand_in::Kernel& kernel;
    const std::uint32_t database_id;

    Numbers new_numbers(std::size_t count);
    void enter(Numbers rows, Told told, std::string how);
    std::int64_t entries(Told told) const { return counts_[static_cast<std::size_t>(told)]; }

    // Ends five sessions of the database, each at a random moment. Does nothing while the server is down.
    void end_some_sessions() const;

    struct Audit {
        std::vector<std::string> faults; // at most ten
        std::string summary;
    };
    // Reads the rows with the database's own command-line client, as soon as the server answers. No `LedgerClient` may be
    // working at the same time.
    Audit audit() const;

private:
    struct Entry {
        Numbers rows;
        Told told;
        std::string how;
    };

    const TestDatabase& database_;
    std::atomic<std::int32_t> last_number_ = 0;
    std::atomic<std::int64_t> counts_[3] = {};
    std::mutex lock_;
    std::vector<Entry> entries_;
};

// Sends the requests. Each one waits for its answer; throws std::runtime_error when none comes.
class LedgerClient {
public:
    LedgerClient(Ledger& ledger, std::uint32_t seed) : ledger_(ledger), random_(seed) {}

    // Does one of these at random: a few writes outside a database transaction; writes in a transaction, which is then
    // committed, rolled back or just closed; a request to open something, which is closed before its answer has come. Closes
    // everything that it has opened. Throws std::runtime_error also when an answer contains rows of another statement.
    void work();

    std::size_t most_rows = 3; // in one request

private:
    struct Write {
        Ledger::Numbers rows;
        bool is_done;
        const char* how;
        bool can_succeed = true;
    };

    void work_in_transaction();
    void give_up_opening();
    std::vector<Write> write(std::int32_t transaction);
    Write execute(std::int32_t transaction, std::int32_t handle);
    std::vector<Write> bind(std::int32_t handle);
    Write call(std::int32_t handle);
    Write insert(std::int32_t transaction);
    std::vector<Write> go_back(std::int32_t transaction, std::int32_t handle);
    bool runs(std::int32_t transaction, std::int32_t handle, const std::string& statement, const Ledger::Numbers& result = {});
    void fetch(std::int32_t handle, const std::string& statement, const Ledger::Numbers& result);

    std::size_t one_of(std::size_t count) { return random_() % count; }
    Ledger::Numbers some_rows() { return ledger_.new_numbers(1 + one_of(most_rows)); }
    template <class Request>
    bool succeeds(Request& request);

    Ledger& ledger_;
    std::mt19937 random_;
};
