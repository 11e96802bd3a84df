#include "process/threads/worker_pools.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <latch>
#include <semaphore>
#include <vector>

#include "base/errors.h"
#include "platform/thread.h"
#include "process/diagnostics/debug_categories.h"
#include "process/diagnostics/run_time_information.h"
#include "process/threads/pool_thread.h"
#include "tests/support/written_lines.h"

using namespace workertask;

namespace {

using Lines = std::vector<std::string>;

// A semaphore that is released when a pool thread that has run a job ends.
using Ends = std::shared_ptr<std::counting_semaphore<>>;

struct Job : TJOB {
    Ends ends;
    std::function<void()> work;
    Job(Ends its_ends, std::function<void()> its_work) : ends(std::move(its_ends)), work(std::move(its_work)) {}
    void Execute() override {
        struct ThreadEnd {
            Ends ends;
            ~ThreadEnd() { ends->release(); }
        };
        thread_local const ThreadEnd end{ends};
        static_cast<void>(&end);
        work();
    }
};

struct Factory : TTASKFACTORY {
    std::atomic<int> made = 0;
    int most = 1'000'000;

    std::unique_ptr<TTASKWRAPPER> Create_Task() override {
        if (made == most) throw errors::STORAGE_ERROR("no more");
        ++made;
        return std::make_unique<PoolThread>("pool_test", Stack_Size());
    }
    std::int32_t Stack_Size() const override { return 12'000'000; }
};

struct Pools : testing::Test {
    WrittenLines written;
    Factory& factory = *new Factory; // never destroyed, because the pool stays registered after the test
    std::shared_ptr<CREFCOUNTER_TASKPOOL> pool;
    const Ends ends = std::make_shared<std::counting_semaphore<>>(0);

    void make(Pool_Kind kind) { pool = Create_Pool(factory, kind, "Test"); }
    ~Pools() override { Shutdown_Pool(pool); }

    Lines ask(std::string_view command) {
        const rti::executive::TRTIPDESCR known = rti::executive::List_Registered().back();
        EXPECT_EQ(known.name, "TaskPool::Test");
        WrittenLines::take();
        EXPECT_EQ(rti::executive::Execute({known.index, known.serial}, command), "");
        return WrittenLines::take();
    }
    // The figures from the pool's answer to "info": "Total = 2", "Max.run = 5", ...
    Lines figures() {
        Lines lines = ask("info");
        lines = {lines.begin() + 1, lines.begin() + 6};
        for (std::string& line : lines) line.erase(0, 4);
        return lines;
    }
    void run(std::function<void()> work) { Run_Job(Get_Task(pool), std::make_unique<Job>(ends, std::move(work))); }
    void wait_for_ends(int count) {
        for (; count > 0; --count) ends->acquire();
    }
};

} // namespace

TEST_F(Pools, BoundedOneLetsItsSurplusEnd) {
    make(Pool_Kind::PTDYNAMICBOUNDED);
    ask("set_size 2");
    std::latch all_run(5);
    for (int i = 0; i < 5; ++i) run([&] { all_run.arrive_and_wait(); });
    wait_for_ends(3);
    EXPECT_EQ(figures(), (Lines{"Total = 2", "Max.run = 5", "Running = 0", "Ready = 2", "Failed = 0"}));
    EXPECT_EQ(factory.made, 5);
}

TEST_F(Pools, UnboundedOneUsesItsThreadsAgain) {
    make(Pool_Kind::PTDYNAMICUNBOUNDED);
    Return_Task(Get_Task(pool));
    Return_Task({});
    EXPECT_EQ(figures(), (Lines{"Total = 0", "Max.run = 1", "Running = 0", "Ready = 1", "Failed = 0"}));
    factory.most = 1;
    Task_Record only = Get_Task(pool);
    EXPECT_FALSE(Is_Valid(Get_Task(pool)));
    EXPECT_EQ(written.take(), Lines{"E TaskPool:Test --> FAILED. Total = 0 Max.run = 1 Running = 1 Ready = 0 Failed = 1"});
    Return_Task(std::move(only));
    run([] {});
    Shutdown_Pool(pool);
    wait_for_ends(1);
    EXPECT_EQ(factory.made, 1);
    EXPECT_THROW(Run_Job({}, std::make_unique<Job>(ends, [] {})), errors::PROGRAM_ERROR);
}

TEST_F(Pools, AnswerCommandsOnTheConsole) {
    Initialize();
    debuginfo::Set_By_Pattern("DBG.TASKPOOL", true, true);
    make(Pool_Kind::PTSTATIC);
    const Lines usage = {"E TaskPool:Test:RTI:UNKNOWN COMMAND.", "E Usage:", "E   SET_SIZE <size>", "E   INFO"};

    EXPECT_FALSE(Is_Valid(Get_Task(pool)));
    EXPECT_EQ(written.take(), Lines{"E TaskPool:Test --> FAILED. Total = 0 Max.run = 0 Running = 0 Ready = 0 Failed = 1"});
    EXPECT_EQ(ask("Set_Size 2"), Lines{"I TaskPool:Test:RTI:SET_SIZE 0 -> 2"});
    Task_Record task = Get_Task(pool);
    EXPECT_EQ(written.take(), Lines{"D TaskPool:Test --> OK. Total = 2 Max.run = 1 Running = 1 Ready = 1 Failed = 1"});
    EXPECT_EQ(ask("SET_SIZE  4 "), Lines{"I TaskPool:Test:RTI:SET_SIZE 2 -> 4"});
    EXPECT_EQ(ask("info"), (Lines{"D TaskPool:Test:RTI:INFO", "D   Total = 4", "D   Max.run = 1", "D   Running = 1",
                                  "D   Ready = 3", "D   Failed = 1", "D   Stacksize = 11718 KiB",
                                  "D   Memory used by this pool = 46875 KiB", "D   Total memory used by all pools = 45 MiB"}));
    for (const char* ignored : {"set_size x", "set_size -1", "set_size 1 2", "set_size 3000000000"}) {
        EXPECT_EQ(ask(ignored), Lines()) << ignored;
    }
    for (const char* unknown : {"info ", "set_size", "set_size ", ""}) EXPECT_EQ(ask(unknown), usage) << unknown;

    ask("SET_SIZE 1");
    EXPECT_EQ(figures(), (Lines{"Total = 1", "Max.run = 1", "Running = 1", "Ready = 0", "Failed = 1"}));
    Return_Task(std::move(task));
    EXPECT_EQ(written.take(), Lines{"D TaskPool:Test <-- OK. Total = 1 Max.run = 1 Running = 0 Ready = 1 Failed = 1"});
    Add_Tasks(pool, 2);
    Pool_Initialized_Message(pool);
    EXPECT_EQ(written.take(), Lines{"I TaskPool Test initialized. Task count = 3. Memory = 35156 KiB"});

    factory.most = factory.made + 1;
    const Lines failed = ask("set_size 9");
    ASSERT_EQ(failed.size(), 2u);
    EXPECT_TRUE(failed[1].starts_with("E TaskPool:Test:RTI:EXCEPTION STORAGE_ERRORno moreException name: ")) << failed[1];
    EXPECT_EQ(figures(), (Lines{"Total = 3", "Max.run = 1", "Running = 0", "Ready = 4", "Failed = 1"}));
    debuginfo::Set_By_Pattern("DBG.TASKPOOL", false, true);
}

TEST_F(Pools, ShutdownUnderLoadEndsEveryThread) {
    const std::int64_t memory = Total_Memory();
    make(Pool_Kind::PTDYNAMICUNBOUNDED);
    std::atomic<int> executed = 0;
    std::latch halfway(200);
    std::vector<platform::Thread> users;
    for (int i = 0; i < 4; ++i) {
        users.emplace_back("user", 0, [&] {
            for (int job = 0; job < 100; ++job) {
                run([&] {
                    if (++executed <= 200) halfway.count_down();
                });
            }
        });
    }
    halfway.wait();
    Shutdown_Pool(pool);
    for (platform::Thread& user : users) user.join();
    wait_for_ends(factory.made);
    EXPECT_EQ(executed, 400);
    EXPECT_EQ(Total_Memory(), memory);
    EXPECT_EQ(figures()[2], "Running = 0");
}

TEST_F(Pools, FailingJobIsReportedAndStaysCounted) {
    static std::string reported;
    platform::set_escape_handler(
        [](std::string_view place) noexcept { reported = std::string(place) + ": " + errors::describe_current().message; });
    make(Pool_Kind::PTDYNAMICUNBOUNDED);
    run([] { throw errors::RANGE_ERROR("why"); });
    wait_for_ends(1);
    EXPECT_EQ(reported, "TASKPool: why");
    EXPECT_EQ(figures()[2], "Running = 1");
    platform::set_escape_handler(nullptr);
}
