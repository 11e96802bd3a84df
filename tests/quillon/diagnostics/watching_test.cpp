// What monitors the workers: the two watchdogs and the performance variable. The requests that hang in these tests are
// statements that wait for a lock.
#include <chrono>
#include <string>
#include <thread>
#include <vector>

#include "messages/m-log/log.h"
#include "messages/m-o/notices.h"
#include "process/threads/periodic_actions.h"
#include "quillon/databases/database_definitions.h"
#include "quillon/databases/redundancy_change.h"
#include "quillon/diagnostics/performance_samples.h"
#include "quillon/diagnostics/performance_watchdog.h"
#include "quillon/diagnostics/watchdog.h"
#include "quillon/intake/handlers.h"
#include "quillon/reports/calltabtrigger.h"
#include "quillon/script/executors.h"
#include "quillon/state/process_state.h"
#include "quillon/state/worker_position.h"
#include "quillon/tables/old_rows/periodic_delete.h"
#include "tests/kernel/rows_text.h"
#include "tests/kernel/words/upkeep_words.h"
#include "tests/odbc/test_database.h"
#include "tests/quillon/databases/databases_run.h"
#include "tests/quillon/state/records.h"
#include "tests/support/eventually.h"
#include "values/global/record.h"

using namespace utility;
using namespace std::chrono_literals;
using Lines = std::vector<std::string>;

namespace {

class Watching : public DatabasesRun {
protected:
    Watching() {
        Set_Script_Executors();
        on_message_thread([] { handlers::Register_Process_Handlers(); });
        database.client("CREATE TABLE items (id INTEGER)");
        run("database PLANT " + database.data_source() + " NTC=1;CLOSE=-1");
    }
    ~Watching() override {
        settle(kernel);
        watchdog_tick = 60s;
        Watchdog_Period = 60;
        periodic_actions::pause = 1s;
        periodic_actions::Enable(false);
        periodic_actions::Enable(true);
        Definitions_Complete = false;
        Redundancy_State = mess32::TRDSTATE::RS_HS;
        client::Process_Hook = nullptr;
        sv_system_qlndbperf::Close();
        for (const auto& each : All_Databases()) end_workers(*each);
        databases().Clear();
    }

    std::string run(const std::string& line) {
        return (upkeep.knows(line.substr(0, line.find(' '))) ? upkeep.run(line) : words.run(line)).text();
    }

    // A transaction on connection 1 locks the table. Connection 2 belongs to the pool.
    void take_lock() {
        for (const std::string line :
             {"begin t PLANT", "connect holder PLANT@t", "execute holder LOCK TABLE items", "connect c PLANT"}) {
            ASSERT_TRUE(run(line).starts_with("OK")) << line;
        }
    }
    void send_waiting_statement() {
        m::db::CSQL_EXECDIRECT request;
        request.Handle = words.number("c");
        request.Statement = "DELETE FROM items";
        request.TransactId = waiting.emplace_back(stand_in::next_request());
        kernel.send(request);
    }
    void give_lock_back() {
        EXPECT_EQ(run("commit t"), "OK");
        for (const std::int32_t number : std::exchange(waiting, {})) EXPECT_EQ(result_of(number), TRESULTCODE::OK);
    }
    std::shared_ptr<TCONDETAIL> pool_con() { return Trans_Find2(words.number("c"))->con; }

    // All lines so far that contain this text.
    Lines lines_with(const std::string& part) {
        for (std::string& line : lines.take()) seen_.push_back(std::move(line));
        Lines found;
        std::ranges::copy_if(seen_, std::back_inserter(found), [&](const auto& line) { return line.find(part) != line.npos; });
        return found;
    }
    bool writes(const std::string& part, std::size_t times = 1) {
        return eventually([&] { return lines_with(part).size() >= times; });
    }

    // Writes the records to the performance variable, and returns the cells that the process sends to the kernel.
    Lines written_cells(const std::vector<sv_system_qlndbperf::CPERF_CONNECTION>& records) {
        sv_system_qlndbperf::Write(records);
        settle(kernel); // now the kernel has the cells,
        settle(kernel); // and now the process has their new values
        Lines cells;
        while (const auto cell = kernel.next<m::o::RISNV>()) {
            EXPECT_EQ(cell->idClient, client::Client_Index(0));
            EXPECT_TRUE(cell->value.status.has(global::TSTATUSBIT::VALID));
            EXPECT_NEAR(cell->value.time, nrcalendar::Clock(), 120);
            cells.push_back(std::to_string(cell->Row) + "," + std::to_string(cell->Col) + "=" +
                            std::to_string(cell->value.integer()));
        }
        return cells;
    }
    void open_variable() {
        on_message_thread(sv_system_qlndbperf::Open);
        kernel.wait_for<m::o::COBJOPENSTD>();
        settle(kernel);
    }

    const TestDatabase database{Engine::postgresql};
    stand_in::DatabaseWords words{kernel};
    stand_in::UpkeepWords upkeep{kernel, words};
    std::vector<std::int32_t> waiting;

private:
    Lines seen_;
};

const std::string waiting_place = "U_EXECDIRECT1/D_EXECDIRECT6";

} // namespace

TEST_F(Watching, TheEndOfTheDefinitionsStartsTheDeleteOfOldRows) {
    periodic_delete_interval = pause_between_scans = pause_between_tables = 10ms;
    database.client("CREATE TABLE samples (taken TIMESTAMP); INSERT INTO samples VALUES ('2001-02-03'), ('2091-02-03')");
    run("structure SAMPLE taken:TIMA");
    run("table MISSING PLANT SAMPLE missing 1 2 1 24");
    run("table SAMPLES PLANT SAMPLE samples 1 2 1 24");
    run("defined");
    EXPECT_TRUE(writes("W Delete data end", 2));
    EXPECT_EQ(database.client("SELECT * FROM samples"), "2091-02-03 00:00:00\n");
    run("drop MISSING");
    run("drop SAMPLES");
    periodic_delete_interval = pause_between_scans = 1h;
    EXPECT_TRUE(eventually([&] { return Lookup_Locked(static_cast<std::uint32_t>(words.number("PLANT"))).use_count() == 2; }))
        << "the thread still works on it";
}

// --- the watchdog

TEST_F(Watching, AHangingRequestIsFoundAtEveryLook) {
    Watchdog_Period = 2;
    watchdog_tick = 50ms;
    run("defined");
    take_lock();
    nrcalendar::Set_Clock(nrcalendar::Clock() + 86'400);
    send_waiting_statement();

    ASSERT_TRUE(writes("WD: con", 3));
    Lines found = lines_with("WD: con");
    found.resize(3);
    const auto finding = [](const std::string& count) {
        return "D Db PLANT WD: con 2: timeout expired " + count + " times in " + waiting_place;
    };
    EXPECT_EQ(found, (Lines{finding("1"), finding("2"), finding("3")}));
    EXPECT_EQ(std::string(kernel.wait_for<m::log::CSYSTEMWARNING>()->alarm_text),
              "Database PLANT, connection 2: watchdog timeout expired 1 times");
    run("hark SHOW_CONNECT");
    EXPECT_EQ(lines_with("busy"), Lines{"D ->Db PLANT con 2:normal, 1 handles, non-transact, busy (" + waiting_place + ")"});

    give_lock_back();
    EXPECT_TRUE(eventually([&] { return pool_con()->time_outs == 0; }));
    EXPECT_EQ(lines_with("WD: con 1"), Lines{}) << "it was idle";
    nrcalendar::Set_Clock(nrcalendar::Raw_Clock());
}

TEST_F(Watching, AWorkerThatWaitsForItsDatabaseDoesNotHang) {
    Watchdog_Period = 1;
    pause_after_failure = 2500ms;
    run("database LOST nowhere PRE=1");
    run("defined");
    ASSERT_TRUE(writes("error connecting to database"));
    for (const auto end = std::chrono::steady_clock::now() + 2s; std::chrono::steady_clock::now() < end;) {
        Watchdog_Check();
        std::this_thread::sleep_for(50ms);
    }
    EXPECT_EQ(lines_with("WD: con"), Lines{});

    // When the database is deleted, the process stops trying to connect, however many attempts there were.
    pause_after_failure = 1ms;
    const auto lost = Lookup_Locked(static_cast<std::uint32_t>(words.number("LOST")));
    std::int64_t last_sign = 0;
    for (int attempts = 0; attempts < 12; ++attempts) {
        const auto con = Connections_Of(*lost).at(0).con;
        ASSERT_TRUE(eventually([&] { return con->last_alive != last_sign; }));
        last_sign = con->last_alive;
    }
    run("drop LOST");
    EXPECT_TRUE(eventually([&] { return Connections_Of(*lost).empty(); }));
    pause_after_failure = 10s;
}

TEST(Watchdog, SumsUpAndEndsTheProcessWhereItsDatabaseSaysSo) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const WrittenLines lines;
    Plant plant("WDC=2;DEBUG");
    const auto hanging = plant.con(40, 1), free = plant.con(-2, 2), browser = plant.con(-3, 3);
    browser->IsBrowseConn = true;
    free->state = browser->state = TCONNECTSTATE::AVAIL;
    Trans_Insert_New(handle_on(hanging, 41));
    const auto seconds_ago = [](std::int64_t seconds) { return rt_util::Now() - seconds * 1'000'000'000; };
    hanging->last_alive = seconds_ago(61);
    hanging->utility_position = U_BLOBCONTROL(4);
    free->last_alive = seconds_ago(50);
    databases().Insert({plant.database->id, plant.database});

    Watchdog_Check();
    EXPECT_EQ(lines.take(), (Lines{"D Db PLANT WD: con 1: timeout expired 1 times in U_BLOBCONTROL4/D_NONE",
                                   "E Database PLANT, connection 1: watchdog timeout expired 1 times",
                                   "D Db PLANT WD: 3 (1/1/1) cons:init- 1,avail- 2, handles- 1,"}));
    const auto look_again = [] {
        cono::set_line_writer([](std::string_view text, cono::Line_Kind, bool, bool, const cono::LineOptions&) noexcept {
            std::cerr << text << std::endl;
        });
        Watchdog_Check();
    };
    EXPECT_EXIT(look_again(), testing::ExitedWithCode(2),
                "Db PLANT WD: con  1: timeout expired too many times, exiting\n"
                "Db PLANT WD: Quillon exits for timeout in con 1: which occured 2 times in U_BLOBCONTROL4/D_NONE");
    databases().Clear();
}

// --- the performance watchdog

TEST_F(Watching, ASlowRequestIsReportedWhileItRunsAndAfterIt) {
    take_lock();
    EXPECT_EQ(run("hark SET_WATCHDOG pla* 1"), "TR_SUCCESS");
    send_waiting_statement();
    ASSERT_TRUE(writes("operation lasts", 2));
    const Lines reports = lines_with("operation lasts");
    const std::string lead = "D Db PLANT Performance WD: con 2: operation lasts ";
    for (const std::string& report : reports)
        EXPECT_TRUE(report.starts_with(lead) && report.ends_with(" sec in " + waiting_place));
    EXPECT_GE(std::stoi(reports[0].substr(lead.size())), 2);
    EXPECT_GT(std::stoi(reports[1].substr(lead.size())), std::stoi(reports[0].substr(lead.size())));
    give_lock_back();
    EXPECT_TRUE(writes("con 2:Query execution duration 00:"));

    performance_watchdog_tick = 10ms;
    for (const std::size_t round : {1U, 2U}) {
        run("hark SET_WATCHDOG * 0");
        EXPECT_TRUE(writes("Performance watchdog: going to sleep (no more databases to monitor)", round));
        run("hark SET_WATCHDOG * 5");
        EXPECT_TRUE(writes("Performance watchdog: starting monitoring", round + 1));
        EXPECT_EQ(lines_with("going to sleep").size(), round);
    }
    EXPECT_EQ(lines_with("Starting performance watchdog task for database operations").size(), 1U);
    performance_watchdog_tick = 1s;
}

// --- the performance variable

TEST_F(Watching, QueuesShowInTheVariable) {
    run("variable OTHER PLANT SELF.QLN");
    open_variable();
    take_lock();
    send_waiting_statement();
    ASSERT_TRUE(eventually([&] { return pool_con()->utility_position == U_EXECDIRECT(1); }));
    Take_Performance_Samples(); // removes the samples of all earlier requests
    for (int count = 0; count < 5; ++count) send_waiting_statement();
    settle(kernel);

    EXPECT_EQ(written_cells(Take_Performance_Samples()).size(), 8U);
    EXPECT_EQ(kernel.performance_variable.rows(),
              (Lines{"OTHER|0|0|0|0|0|0|0|0|0", "PLANT|1|0|0|1|5|5|0|0|0", "SELF.QLN|1|0|0|1|5|5|0|0|0"}));
    EXPECT_EQ(written_cells(Take_Performance_Samples()), (Lines{"2,7=0", "3,7=0"}));
    EXPECT_EQ(written_cells(Take_Performance_Samples()), Lines{});
    give_lock_back();

    // After the end of the definitions, the process takes the samples by itself.
    periodic_actions::pause = 5ms;
    run("defined");
    EXPECT_TRUE(eventually([&] { return kernel.performance_variable.rows().back() == "SELF.QLN|1|0|0|1|0|0|0|0|0"; }));
}

TEST_F(Watching, OnlyIntegersOfAnOpenVariableAreWritten) {
    const std::vector<sv_system_qlndbperf::CPERF_CONNECTION> records = {{"PLANT", {{{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}}}, {}};
    open_variable();
    EXPECT_EQ(lines_with("W "), Lines{"W Open object 'SV._System_QLNDbPerf' failed with error : OBJECT_NOT_FOUND"});
    EXPECT_EQ(written_cells(records), Lines{});

    using enum global::TUNIVALKIND;
    std::string rows = "('PLANT', 1, NULL, 'text', 0), (NULL, 9, 9, 'text', 9)";
    const global::TUNIVAL table = stand_in::next_rows(rows, std::array{TXT, INT, INT, TXT, INT});
    kernel.performance_variable.define(table);
    open_variable();
    EXPECT_EQ(written_cells(records), (Lines{"1,3=2", "1,5=4"}));

    // Another process changes the variable.
    m::o::RINV change;
    change.id = stand_in::PerformanceVariable::id;
    change.value = table;
    for (const auto& [row, column, cells] : {std::tuple{0, 3, 0U}, {7, 1, 0U}, {0, 0, 2U}}) {
        change.first_index = row;
        change.second_index = column;
        kernel.send(change);
        settle(kernel);
        EXPECT_EQ(written_cells(records).size(), cells) << row << "," << column;
    }
    EXPECT_EQ(lines_with("Processing 'SV._System_QLNDbPerf' new value: Exception occured").size(), 1U);
    m::o::NV whole;
    whole.id = change.id;
    kernel.send(whole); // a value that is not a table
    settle(kernel);
    EXPECT_EQ(written_cells(records), Lines{});
}

// After the loss of its kernel, the process may go on with another one, in which the same id can belong to any other object.
TEST_F(Watching, TheNextKernelGetsNoCellsBeforeTheVariableIsOpen) {
    const std::vector<sv_system_qlndbperf::CPERF_CONNECTION> records = {{"", {{{1, 0, 0}}}}};
    run("variable SELF.QLN");
    open_variable();
    auto& outgoing = client::Connection_Slot(0).Outgoing;
    const auto usual = outgoing.get();
    outgoing.set({usual.stream, usual.connectionSqId + 1});
    sv_system_qlndbperf::Write(records);
    outgoing.set(usual);
    settle(kernel);
    EXPECT_EQ(kernel.next<m::o::RISNV>(), nullptr);
    EXPECT_EQ(written_cells(records), Lines{"1,2=1"});
}

TEST_F(Watching, AStandbyProcessClosesTheVariableAndTellsItsTriggers) {
    const std::vector<sv_system_qlndbperf::CPERF_CONNECTION> records = {{"", {{{1, 0, 0}}}}};
    run("variable SELF.QLN");
    open_variable();
    run("trigger a 600");
    run("trigger b 601");
    Redundancy_State = mess32::TRDSTATE::RS_SBS;
    on_message_thread(ChangeRDStatus);
    EXPECT_EQ(run("notice a"), "QUILLON_PASSIVE");
    EXPECT_EQ(run("notice b"), "QUILLON_PASSIVE");
    EXPECT_EQ(written_cells(records), Lines{});

    Redundancy_State = mess32::TRDSTATE::RS_HS;
    on_message_thread(ChangeRDStatus);
    EXPECT_EQ(written_cells(records), Lines{});
    open_variable();
    EXPECT_EQ(written_cells(records), Lines{"1,2=1"});
    run("finish a");
    run("finish b");
}
