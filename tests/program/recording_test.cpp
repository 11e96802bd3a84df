// The program replays prepared files to the kernel.
#include <gtest/gtest.h>

#include <filesystem>
#include <thread>

#include "foundation/streams/memory_streams.h"
#include "tests/kernel/console.h"
#include "tests/program/quillon_process.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"
#include "values/nrcalendar/parsing.h"
#include "values/nrcalendar/pictures.h"

namespace {

using nrcalendar::TTIME;

TTIME at(const std::string& time) { return nrcalendar::Value("05-03-2024 " + time, nrcalendar::Mask_Sec, 0); }

struct Item {
    TTIME time;
    std::uint32_t id;
    std::int32_t row = 0;
};

// Each value is stamped with the time at which it was sent.
std::string data_file(TTIME begin, const std::vector<Item>& items, TTIME end) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC bytes;
    root_stream::put(bytes, begin);
    for (const Item& item : items) {
        m::o::RINV value;
        value.id = item.id;
        value.first_index = item.row;
        value.value.time = item.time;
        root_stream::put(bytes, item.time);
        messages::write_with_class(bytes, value);
    }
    root_stream::put(bytes, end);
    return {bytes.Data().begin(), bytes.Data().end()};
}

// The process's clock is the kernel's: 13:20 UTC.
struct Replay : testing::Test {
    static stand_in::Answers kernel_with_its_time() {
        setenv("TZ", "UTC", 1);
        nrcalendar::Set_Local_Offsets(0, 0);
        stand_in::Answers answers;
        answers.connect->info.server_time = at("13:20:00");
        return answers;
    }

    void prepare(const std::string& name, const std::string& content) const {
        std::filesystem::create_directories(quillon.directory() / "appl/Sample/" + name);
        quillon.directory().file("appl/Sample/" + name + "/QLN-SELF_2024_03_05_10.dat", content);
    }
    std::string tell(const std::string& line) { return command(kernel, find_object(kernel, "RTI::DataRec"), line); }
    // The thread may still be writing the last lines of the replay before.
    void start(const std::string& arguments) {
        std::string answer;
        while ((answer = tell("start_replay " + arguments)) == "Replaying is already in progress.") std::this_thread::yield();
        ASSERT_EQ(answer, "");
    }
    void expect_values(const std::vector<Item>& items, int hours_later) {
        for (const Item& item : items) {
            const auto value = kernel.wait_for<m::o::RINV>();
            EXPECT_EQ(std::pair(value->id, value->first_index), std::pair(item.id, item.row));
            EXPECT_EQ(value->value.time, item.time + hours_later * 3600);
        }
    }
    void SetUp() override { kernel.wait_for<m::CCONNECTMESS>(); }

    const TestSettings settings;
    const WrittenLines written;
    stand_in::Kernel kernel{kernel_with_its_time()};
    QuillonProcess quillon{kernel.options() + " /F0"};
};

} // namespace

TEST_F(Replay, CatchesUpAndIsRecordedAgain) {
    prepare(
        "old",
        data_file(
            at("10:00:00"),
            {{at("10:01:00"), 9}, {at("10:02:00"), 7, 2}, {at("10:03:00"), 7, 1}, {at("10:04:00"), 7, 2}, {at("10:50:00"), 5}},
            at("11:00:00")));
    ASSERT_EQ(tell("start_recording new \"05-03-2024 14:00:00\""), "");
    start("old \"05-03-2024 10:10:00\" /NOW");
    expect_values({{at("10:03:00"), 7, 1}, {at("10:04:00"), 7, 2}, {at("10:01:00"), 9}}, 3);
    quillon.wait_for(") - 3 MSGS was sent to kernel");

    EXPECT_EQ(tell("start_replay old"), "Replaying is already in progress.");
    EXPECT_EQ(tell("stop_replay"), ""); // half an hour before the next value
    EXPECT_EQ(tell("stop_replay"), "Replaying is not in progress.");
    quillon.wait_for("EndReplay");
    ASSERT_EQ(tell("stop_recording"), "");
    EXPECT_EQ(content_of(quillon.directory() / "appl/Sample/new/QLN-SELF_2024_03_05_13.dat").size(),
              data_file(0, {{0, 1}, {0, 2}, {0, 3}}, 0).size());

    for (int round = 0; round < 20; ++round) {
        start("old \"05-03-2024 10:50:00\"");
        ASSERT_EQ(tell("stop_replay"), "");
    }
    EXPECT_EQ(kernel.next<m::o::RINV>(), nullptr);
}

TEST_F(Replay, KeepsOrderAndSpacingUpToADamagedItem) {
    prepare("far", data_file(at("10:00:00"), {{1e12, 1}}, 1e12));
    start("far");
    quillon.wait_for("far\\QLN-SELF_2024_03_05_10.dat cannot be read: RANGE_ERROR");
    start("far \"05-03-2024 11:00:00\"");
    quillon.wait_for("ReP@: Defined data time [05-03-2024 11:00:00.000] is out of recorded datetime range.");

    // Whenever the replay begins, values lie before it.
    std::vector<Item> items;
    for (std::uint32_t id = 0; id < 2400; ++id) items.push_back({at("10:20:00") + id * 0.125, id});
    prepare("old", data_file(at("10:00:00"), items, at("11:00:00")));
    start("old");
    const std::uint32_t first = kernel.wait_for<m::o::RINV>()->id;
    expect_values({items.begin() + first + 1, items.begin() + first + 5}, 3);
    EXPECT_EQ(tell("stop_replay"), "");
    start("far \"05-03-2024 12:00:00\"");
    quillon.wait_for("[05-03-2024 12:00:00.000] is out of");
    EXPECT_EQ(kernel.next<m::o::RINV>({}, [](const m::o::RINV& value) { return value.id == 2399; }), nullptr);
    while (kernel.next<m::o::RINV>()) continue;

    const std::string whole = data_file(at("10:00:00"), {{at("10:05:00"), 1}, {at("10:06:00"), 2}}, at("11:00:00"));
    prepare("cut", whole.substr(0, whole.size() - 20));
    start("cut \"05-03-2024 10:01:00\" /NOW");
    expect_values({{at("10:05:00"), 1}}, 3);
    quillon.wait_for("cut\\QLN-SELF_2024_03_05_10.dat cannot be read: END_ERROR");
}

TEST_F(Replay, LoopsOnceASecondWithoutData) {
    std::filesystem::create_directories(quillon.directory() / "appl/Sample/none");
    const auto begin = std::chrono::steady_clock::now();
    start("none /LOOP");
    quillon.wait_for("Replaying /LOOP");
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::seconds(1));
    quillon.wait_for("ReP@: Cannot find data files with format QLN-SELF_[_0123456789]*.dat in directory ");
    EXPECT_EQ(tell("stop_replay"), "");
    start("none");
}
