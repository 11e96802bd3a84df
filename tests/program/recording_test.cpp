// The program replays recorded values from prepared files, and sends them to the kernel.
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

enum class Class : std::uint8_t { NV, OV, RINV, RISNV, CASSIGNNRREC };

struct Item {
    TTIME time;
    std::uint32_t id;
    std::int32_t row = 0;
    Class type = Class::RINV;
};

template <class Value>
std::unique_ptr<m::o::NV> value_with(const auto& set_row) {
    auto value = std::make_unique<Value>();
    set_row(*value);
    return value;
}

std::unique_ptr<m::o::NV> value_of(const Item& item) {
    std::unique_ptr<m::o::NV> value;
    switch (item.type) {
    case Class::NV: value = std::make_unique<m::o::NV>(); break;
    case Class::OV: value = value_with<m::o::OV>([&](auto& old) { old.numbers[1] = item.row; }); break;
    case Class::RINV: value = value_with<m::o::RINV>([&](auto& cell) { cell.first_index = item.row; }); break;
    case Class::RISNV: value = value_with<m::o::RISNV>([&](auto& cell) { cell.Row = item.row; }); break;
    case Class::CASSIGNNRREC: value = value_with<m::o::CASSIGNNRREC>([&](auto& whole) { whole.numbers[0] = item.row; }); break;
    }
    value->id = item.id;
    value->value.time = item.time;
    return value;
}

// The content of a recording. Before each value is the time at which it was sent.
std::string data_file(TTIME begin, const std::vector<Item>& items, TTIME end) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC bytes;
    root_stream::put(bytes, begin);
    for (const Item& item : items) {
        root_stream::put(bytes, item.time);
        messages::write_with_class(bytes, *value_of(item));
    }
    root_stream::put(bytes, end);
    return {bytes.Data().begin(), bytes.Data().end()};
}

std::string bytes_of(const m::CMESSAGE& message) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC bytes;
    messages::write_with_class(bytes, message);
    return {bytes.Data().begin(), bytes.Data().end()};
}

// The process takes its clock from the kernel, which says that it is 13:20 UTC.
struct Replay : testing::Test {
    static stand_in::Answers kernel_with_its_time() {
        setenv("TZ", "UTC", 1);
        nrcalendar::Set_Local_Offsets(0, 0);
        stand_in::Answers answers;
        answers.connect->info.server_time = at("13:20:00");
        return answers;
    }

    void prepare(const std::string& name, const std::string& content, const std::string& hour = "10") const {
        std::filesystem::create_directories(quillon.directory() / "appl/Sample/" + name);
        quillon.directory().file("appl/Sample/" + name + "/QLN-SELF_2024_03_05_" + hour + ".dat", content);
    }
    std::string tell(const std::string& line) { return command(kernel, find_object(kernel, "RTI::DataRec"), line); }
    // Repeats the command while the thread is still writing the last lines of the replay before.
    void start(const std::string& arguments) {
        std::string answer;
        while ((answer = tell("start_replay " + arguments)) == "Replaying is already in progress.") std::this_thread::yield();
        ASSERT_EQ(answer, "");
    }
    void expect_values(const std::vector<Item>& items, int hours_later) {
        for (Item item : items) {
            const auto value = kernel.wait_for<m::o::NV>();
            item.time += hours_later * 3600;
            const auto expected = value_of(item);
            expected->header = value->header;
            EXPECT_EQ(bytes_of(*value), bytes_of(*expected)) << value->Image();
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
    const std::vector<Item> latest{{at("10:03:00"), 7, 1, Class::RINV},
                                   {at("10:04:00"), 7, 2, Class::RISNV},
                                   {at("10:05:00"), 8, 3, Class::OV},
                                   {at("10:07:00"), 8, 4, Class::CASSIGNNRREC},
                                   {at("10:01:00"), 9, 0, Class::NV}};
    prepare("old", data_file(at("10:00:00"),
                             {latest[4],
                              {at("10:02:00"), 7, 2, Class::RINV},
                              latest[0],
                              latest[1],
                              latest[2],
                              {at("10:06:00"), 8, 4, Class::OV},
                              latest[3],
                              {at("10:50:00"), 5}},
                             at("11:00:00")));
    ASSERT_EQ(tell("start_recording new \"05-03-2024 14:00:00\""), "");
    start("old \"05-03-2024 10:10:00\" /NOW");
    expect_values(latest, 3);
    quillon.wait_for(") - 5 MSGS was sent to kernel");

    EXPECT_EQ(tell("start_replay old"), "Replaying is already in progress.");
    EXPECT_EQ(tell("stop_replay"), ""); // the next value is due in half an hour
    EXPECT_EQ(tell("stop_replay"), "Replaying is not in progress.");
    quillon.wait_for("EndReplay");
    ASSERT_EQ(tell("stop_recording"), "");
    EXPECT_EQ(content_of(quillon.directory() / "appl/Sample/new/QLN-SELF_2024_03_05_13.dat").size(),
              data_file(0, latest, 0).size());

    for (int round = 0; round < 20; ++round) {
        start("old \"05-03-2024 10:50:00\"");
        ASSERT_EQ(tell("stop_replay"), "");
    }
    EXPECT_EQ(kernel.next<m::o::NV>(), nullptr);
}

TEST_F(Replay, KeepsOrderAndSpacingUpToADamagedItem) {
    prepare("far", data_file(at("10:00:00"), {{1e12, 1}}, 1e12));
    start("far");
    quillon.wait_for("far/QLN-SELF_2024_03_05_10.dat cannot be read: RANGE_ERROR");
    start("far \"05-03-2024 11:00:00\"");
    quillon.wait_for("ReP@: Defined data time [05-03-2024 11:00:00.000] is out of recorded datetime range.");

    // Without a start time, the replay begins where the recording first reaches the present minute of the hour; here, that is
    // in the second file. Some values are always earlier than that, and must be left out.
    std::vector<Item> items;
    for (std::uint32_t id = 0; id < 2400; ++id) items.push_back({at("11:20:00") + id * 0.125, id});
    prepare("old", data_file(at("10:30:00"), {{at("10:40:00"), 4000}}, at("11:00:00")));
    prepare("old", data_file(at("11:00:00"), items, at("12:00:00")), "11");
    start("old");
    const std::uint32_t first = kernel.wait_for<m::o::RINV>()->id;
    ASSERT_LT(first, 2390U);
    expect_values({items.begin() + first + 1, items.begin() + first + 5}, 2);
    EXPECT_EQ(tell("stop_replay"), "");
    start("far \"05-03-2024 12:00:00\"");
    quillon.wait_for("[05-03-2024 12:00:00.000] is out of");
    EXPECT_EQ(kernel.next<m::o::RINV>({}, [](const m::o::RINV& value) { return value.id == 2399; }), nullptr);
    while (kernel.next<m::o::RINV>()) continue;

    const std::string whole = data_file(at("10:00:00"), {{at("10:05:00"), 1}, {at("10:06:00"), 2}}, at("11:00:00"));
    prepare("cut", whole.substr(0, whole.size() - 20));
    start("cut \"05-03-2024 10:01:00\" /NOW");
    expect_values({{at("10:05:00"), 1}}, 3);
    quillon.wait_for("cut/QLN-SELF_2024_03_05_10.dat cannot be read: END_ERROR");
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
