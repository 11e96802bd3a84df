// The program with its debug heap, and the trace of its memory allocations.
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>
#include <thread>

#include "tests/kernel/console.h"
#include "tests/program/database_run.h"
#include "tests/support/trace_file.h"

namespace {

struct OnTheDebugHeap {
    OnTheDebugHeap() { setenv("KRV_ALLOCTYPE", "Mirelox", 1); }
    ~OnTheDebugHeap() { unsetenv("KRV_ALLOCTYPE"); }
};

struct Memory : OnTheDebugHeap, DatabaseRun {
    Memory() : DatabaseRun(Engine::sqlite) { std::filesystem::remove_all(file); }
    ~Memory() override { std::filesystem::remove_all(file); }

    std::string tell(const std::string& line) { return command(kernel, find_object(kernel, "RTI::AllocTrace"), line); }
    // The file contains only the low 32 bits of an address. These can be the same for two blocks, so the size is compared, too.
    using Block = std::pair<std::uint32_t, std::uint32_t>;
    std::set<Block> dump() {
        EXPECT_EQ(tell("dump"), "dump called.");
        std::set<Block> blocks;
        for (const auto& record : TraceFile(content_of(file)).records) blocks.emplace(record.address, record.size);
        return blocks;
    }
    void work() {
        std::vector<std::jthread> clients(8);
        for (std::jthread& client : clients) {
            client = std::jthread([&] {
                for (int round = 0; round < 5; ++round) EXPECT_EQ(run("select PLANT TXT SELECT 'Žilina'").text(), "OK\nŽilina");
            });
        }
    }

    const std::string file = PROGRAM ".alloctrace";
};

} // namespace

// All this is one test, because the trace file is next to the program file, which all tests share.
TEST_F(Memory, IsTracedAndDumped) {
    quillon.wait_for("## KORVANE Mirelox is running.");
    EXPECT_EQ(tell("status"), "USAGE:\n  start\n  stop\n  reset\n  dump\n");
    std::filesystem::create_directory(file);
    for (const char* word : {"start", "dump"})
        EXPECT_EQ(tell(word), "AllocTrace failed: cannot create " + file + ": Is a directory");
    std::filesystem::remove(file);

    ASSERT_EQ(tell("start"), "AllocTrace started.");
    work();
    EXPECT_TRUE(tell("dump").starts_with("AllocTrace failed: "));
    ASSERT_EQ(tell("stop"), "AllocTrace stopped.");
    const TraceFile trace(content_of(file));
    EXPECT_NE(trace.header.find("\r\n** Clock: "), std::string::npos);
    std::map<std::uint32_t, std::multiset<std::uint32_t>> live;
    int pairs = 0, older = 0;
    for (const auto& record : trace.records) {
        if (record.tag == 'm') {
            live[record.address].insert(record.size);
        } else {
            ++(live[record.address].extract(record.size) ? pairs : older);
        }
    }
    EXPECT_LT(older, pairs / 10) << "releases without an allocation of their size";
    EXPECT_GT(pairs, 400);

    // The debug heap keeps freed blocks in quarantine, and does not use their addresses again.
    const auto old_blocks = dump();
    ASSERT_EQ(tell("reset"), "reset called.");
    expect({{"connect c PLANT", "OK"}});
    const auto new_blocks = dump();
    EXPECT_FALSE(new_blocks.empty());
    // The file has only the last 32 bits of an address, so a few blocks can seem to be the same.
    const auto known = std::ranges::count_if(new_blocks, [&](const Block& block) { return old_blocks.contains(block); });
    EXPECT_LT(known, std::ssize(new_blocks) / 10 + 2);

    order_end(kernel);
    EXPECT_EQ(quillon.exit_code(), 0);
}
