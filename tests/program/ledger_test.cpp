// Twelve clients write while sessions of the database server are ended. Afterwards the database must contain exactly what the
// answers have said.
//
// To run this test for a longer time, and with crashes of PostgreSQL:
//
//     QUILLON_LEDGER_SECONDS=300 tests/odbc/with_databases tests/odbc/with_crashes 40
//         build/asan/tests/program/tests-program --gtest_filter='*Ledgers*postgresql'
#include "tests/program/ledger.h"

#include <chrono>
#include <cstdlib>
#include <future>
#include <iostream>

#include "tests/program/database_run.h"

namespace {

struct Ledgers : DatabaseRun, testing::WithParamInterface<Engine> {
    Ledgers() : DatabaseRun(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Servers, Ledgers, testing::Values(Engine::postgresql, Engine::mariadb), engine_name);

} // namespace

TEST_P(Ledgers, AgreeWithTheDatabase) {
    using Clock = std::chrono::steady_clock;
    const char* const seconds = std::getenv("QUILLON_LEDGER_SECONDS");
    const auto end = Clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 3);
    const auto latest_end = end + stand_in::Kernel::patience;
    Ledger ledger(kernel, database, static_cast<std::uint32_t>(words.number("PLANT")));
    const auto has_seen_enough = [&] { return ledger.entries(Told::done) >= 300 && ledger.entries(Told::failed) >= 10; };

    std::atomic<bool> is_over = false;
    std::vector<std::future<void>> clients;
    for (int client = 0; client < 12; ++client) {
        clients.push_back(std::async(std::launch::async, [&, seed = std::random_device()()] {
            for (LedgerClient writer(ledger, seed); !is_over;) writer.work();
        }));
    }
    while (Clock::now() < (has_seen_enough() ? end : latest_end)) ledger.end_some_sessions();
    is_over = true;
    for (auto& client : clients) EXPECT_NO_THROW(client.get());

    const Ledger::Audit audit = ledger.audit();
    std::cout << audit.summary << "\n";
    EXPECT_TRUE(has_seen_enough());
    EXPECT_EQ(audit.faults, std::vector<std::string>{});
}
