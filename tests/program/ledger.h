// Clients that write numbered rows in every way, and the ledger of what they were told, to be held against the database.
//
//     Ledger ledger(kernel, database, database_id);       // makes the table and the procedure, and defines the table
//     LedgerClient(ledger, seed).work();                  // one piece of work; on any number of threads
//     ledger.end_some_sessions();                         // meanwhile, on another one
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

// What the answers have said about rows that belong together.
enum class Told : std::uint8_t {
    done,        // each is there once
    rolled_back, // none is there
    failed,      // all or none: the session may have ended between the commit and its answer
};

class Ledger {
public:
    using Numbers = std::vector<std::int32_t>;
    static constexpr std::uint32_t structure_id = 9001, table_id = 9002;

    // The kernel has defined the database, which is PostgreSQL or MariaDB.
    Ledger(stand_in::Kernel& its_kernel, const TestDatabase& database, std::uint32_t its_database_id);

    stand_in::Kernel& kernel;
    const std::uint32_t database_id;

    Numbers new_numbers(std::size_t count);
    void enter(Numbers rows, Told told, std::string how);
    std::int64_t entries(Told told) const { return counts_[static_cast<std::size_t>(told)]; }

    // Ends five sessions of the database, each at a random moment. Nothing while the server is down.
    void end_some_sessions() const;

    struct Audit {
        std::vector<std::string> faults; // the first few
        std::string summary;
    };
    // Asks the database's own client, as soon as the server answers. No client may be at work.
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

// Each request waits for its answer; a std::runtime_error when none comes.
class LedgerClient {
public:
    LedgerClient(Ledger& ledger, std::uint32_t seed) : ledger_(ledger), random_(seed) {}

    // A few writes outside a database transaction; or one that is committed, rolled back or just left; or an opening that is
    // given up before its answer. Whatever it has opened is closed afterwards.
    void work();

    std::size_t most_rows = 3; // of one request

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
    Write execute(std::int32_t handle);
    std::vector<Write> bind(std::int32_t handle);
    Write call(std::int32_t handle);
    Write insert(std::int32_t transaction);

    std::size_t one_of(std::size_t count) { return random_() % count; }
    Ledger::Numbers some_rows() { return ledger_.new_numbers(1 + one_of(most_rows)); }
    template <class Request>
    bool succeeds(Request& request);

    Ledger& ledger_;
    std::mt19937 random_;
};
