// Runs everything at the same time that may run at the same time. This test is for the thread sanitizer and for the check of
// the lock order.
#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

#include "base/errors.h"
#include "console/faults/exception_counter.h"
#include "console/hub/screen_device.h"
#include "console/monitors/database_trace.h"
#include "console/monitors/resource_watch.h"
#include "console/monitors/text_log.h"
#include "platform/thread.h"
#include "process/arguments/arguments.h"
#include "process/arguments/parsing.h"
#include "process/diagnostics/run_time_information.h"
#include "process/locks/locks.h"
#include "process/threads/pool_thread.h"
#include "process/threads/worker_pools.h"
#include "tests/console/hub/hub_run.h"

using cono::Line_Kind;

namespace {

constexpr int writers = 8, rounds = 120;

struct PoolThreads : workertask::TTASKFACTORY {
    std::unique_ptr<workertask::TTASKWRAPPER> Create_Task() override {
        return std::make_unique<workertask::PoolThread>("pool_test", Stack_Size());
    }
    std::int32_t Stack_Size() const override { return 0; }
};

struct Job : workertask::TJOB {
    void Execute() override {
        try {
            throw errors::RANGE_ERROR("raised in a job");
        } catch (const errors::RANGE_ERROR&) {
            qln_trace::Warning(nullptr, "job");
        }
    }
};

class AllAtOnce : public HubRun {
protected:
    AllAtOnce() {
        registrykey::Write_String(registrykey::Base_Key() + "ApplDir", directory_.path());
        exceptmgmt::Install();
        workertask::Initialize();
        qln_trace::Initialize();
        resourcewatch_rtm::Start();
        for (const std::int32_t category : {cono::categories.file_debug, cono::categories.file_perf})
            switch_category(category, true);
        cono_platform::Redirect_Output(directory_ / "screen");
        cono::EnableScreen(true);
        pool_ = workertask::Create_Pool(*new PoolThreads, workertask::Pool_Kind::PTDYNAMICBOUNDED, "Test");
    }

    // Repeats the action in another thread until the writers have finished.
    void meanwhile(std::function<void(int round)> action) {
        threads_.emplace_back("other", 0, [this, action = std::move(action)] {
            for (int round = 0; writing_ > 0 || round < 2; ++round) action(round);
        });
    }

    static void ask(std::string_view name, std::string_view command) {
        for (const rti::executive::TRTIPDESCR& known : rti::executive::List_Registered()) {
            if (known.name == name) rti::executive::Execute({known.index, known.serial}, command);
        }
    }

    void write(int writer) {
        for (int round = 0; round < rounds; ++round) {
            const std::string text = std::to_string(writer) + " " + std::to_string(round) + std::string(200, '.');
            put(text + (round % 20 == 0 ? "\xE8" : "."), static_cast<Line_Kind>(round % 5));
            if (round % 10 == 0) cono::SetCustomHeader(text);
        }
        --writing_;
    }

    // Counts the lines of the writers in a file. Checks that every line is complete, and that the lines of each writer are in
    // order.
    std::size_t count_written(const char* name) const {
        std::map<std::string, int> last;
        std::size_t count = 0;
        for (const std::string& line : lines(name)) {
            if (line.find("....") == std::string::npos) continue;
            EXPECT_EQ(line.size() - line.find('.'), 201U) << line;
            const std::size_t blank = line.find(' ', 2);
            const int round = std::stoi(line.substr(blank));
            const auto [place, first] = last.try_emplace(line.substr(2, blank - 2), round);
            EXPECT_TRUE(first || place->second < round) << line;
            place->second = round;
            ++count;
        }
        return count;
    }

    std::atomic<int> writing_ = writers;
    std::shared_ptr<workertask::CREFCOUNTER_TASKPOOL> pool_;
    std::vector<platform::Thread> threads_;
};

} // namespace

TEST_F(AllAtOnce, LinesStayWholeAndInOrder) {
    textlog::CTEXTLOG log;
    ASSERT_TRUE(textlog::Open(log, 1, "", "shared"));

    meanwhile([](int round) { debuginfo::Set_By_Pattern("DBG.*\xE8", round % 2 == 0, true); });
    meanwhile([](int round) { debuginfo::Set_By_Pattern("DBG.TASKP?OL", round % 2 == 0, true); });
    meanwhile([&](int) { workertask::Run_Job(workertask::Get_Task(pool_), std::make_unique<Job>()); });
    meanwhile([](int round) {
        EXPECT_THROW(throw errors::RANGE_ERROR("own " + std::to_string(round)), errors::RANGE_ERROR);
        EXPECT_THROW(static_cast<void>(std::string().at(1)), std::out_of_range);
    });
    meanwhile([&](int) { EXPECT_TRUE(textlog::Open(log, 1, "", "shared")); });
    meanwhile([&](int round) { textlog::Put_Line(log, std::to_string(round) + std::string(200, '.'), round % 2 == 0, true); });
    meanwhile([](int round) {
        argset::Parse_Line("/P:" + std::to_string(round) + " -Wpc" + std::to_string(round) + ",2 /EDBG.NONE\xE8 x", false);
        static_cast<void>(arguments::Workstation_Name.get());
    });
    meanwhile([](int) {
        synchro::TCRITICALSECTION lock(synchro::LockPlace::none);
        synchro::TEVSEM event;
        synchro::Create_Event(event, synchro::EventState::SIGNALLED, synchro::EventReset::AUTOMATIC);
        const synchro::Guard guard(lock);
        synchro::Wait_Event(event, -1);
    });
    meanwhile([](int round) {
        ask("RTI::ExceptionCount", round % 2 == 0 ? "starttrace" : "showtrace");
        ask("RTI:CRTIP_ResourceWatch", round % 2 == 0 ? "info *" : "list event 1 3");
        ask("TaskPool::Test", round % 2 == 0 ? "info" : "SET_SIZE " + std::to_string(round % 5));
    });
    for (int writer = 0; writer < writers; ++writer) threads_.emplace_back("writer", 0, [this, writer] { write(writer); });
    for (platform::Thread& thread : threads_) thread.join();
    workertask::Shutdown_Pool(pool_);

    EXPECT_EQ(count_written("QLN-SELF.log") + count_written("QLN-SELF.debug") + count_written("QLN-SELF.perf.debug"),
              static_cast<std::size_t>(writers * rounds));
}
