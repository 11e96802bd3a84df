#include "recording/recorder.h"

#include <sys/fsuid.h>
#include <sys/resource.h>

#include <csignal>
#include <limits>
#include <thread>

#include "client/connection/send.h"
#include "recording/data_files.h"
#include "tests/recording/recording_room.h"

using namespace datarec;
using namespace std::string_literals;
using Lines = std::vector<std::string>;

namespace {

std::string bytes_of(double time) { return {reinterpret_cast<const char*>(&time), sizeof time}; }

struct Recorder : RecordingRoom {
    Recorder() { Set_Recorded_Classes({typeid(m::o::RINV)}); }

    std::string directory() const { return settings.directory().path() + "/Plant/d/"; }
    std::string path(const std::string& stamp) const { return settings.directory() / "Plant/d/QLN-SELF_" + stamp + ".dat"; }

    // Sends a value to the recorder as the client does.
    template <class Value = m::o::RINV>
    static void send(std::uint32_t id) {
        Value value;
        value.id = id;
        if (const auto hook = client::Send_Hook.load()) hook(value);
    }

    // The ids of all values that a replay would read, followed by how the data end.
    std::string read_all() const {
        DataFileReader reader;
        if (!reader.List_Data_Files(directory())) return "not listed";
        reader.Open_Data_File(0);
        std::string ids;
        RecordedValue next;
        while ((next = reader.Read_Next_Value()).message) ids += std::to_string(next.message->id) + " ";
        return ids + (next.continuous ? "until " : "gap at ") + log_image(next.time).substr(11, 5);
    }

    static std::string errors() {
        std::string all;
        for (const std::string& line : WrittenLines::take()) all += line.starts_with("E ") ? line.substr(2) : "";
        return all;
    }
};

// Opens files as the user "nobody", because root can open every file.
struct FilesAsNobody {
    FilesAsNobody() { setfsuid(65534); }
    ~FilesAsNobody() { setfsuid(geteuid()); }
};

} // namespace

TEST_F(Recorder, GivesEveryHourItsFile) {
    set_clock("14:25:00");
    ASSERT_EQ(Start_Recording("d", at("14:25:10"), at("16:05:00")), "");
    EXPECT_EQ(Start_Recording("other", 0.0, at("17:00:00")), "Recording is already in progress.");
    EXPECT_EQ(written.take().back(), "I Actual REC: '" + directory() + "' <05-03-2024 14:25:10.000, 05-03-2024 16:05:00.000>.");
    set_clock("14:25:00");
    send(1); // before the recording begins
    set_clock("17:20:00");
    send(2); // after it has ended
    EXPECT_EQ(client::Send_Hook.load(), nullptr);
    EXPECT_EQ(Stop_Recording(), "Recording is not in progress.");

    EXPECT_EQ(content_of(path("2024_03_05_14")), bytes_of(at("14:25:10")) + bytes_of(at("15:00:00")));
    EXPECT_EQ(content_of(path("2024_03_05_15")), bytes_of(at("15:00:00")) + bytes_of(at("16:00:00")));
    EXPECT_EQ(content_of(path("2024_03_05_16")), bytes_of(at("16:00:00")) + bytes_of(at("16:05:00")));
    const Lines lines = written.take();
    ASSERT_EQ(lines.size(), 7U);
    EXPECT_EQ(lines[0], "I ReC@: 05-03-2024 15:00:00.000 - END TIME of closed file");
    EXPECT_EQ(lines[1],
              "I ReC@: 05-03-2024 15:00:00.000 - BEGIN TIME of created file " + directory() + "QLN-SELF_2024_03_05_15.dat");
    EXPECT_TRUE(lines[5].ends_with(" - recording into " + directory() + " was succesfully finished"));
    EXPECT_EQ(read_all(), "until 16:05");

    std::filesystem::remove(path("2024_03_05_15"));
    EXPECT_EQ(read_all(), "gap at 15:00");
    EXPECT_TRUE(errors().ends_with("16.dat is with begin time different from previous data file end time."));
    std::ofstream(path("2024_13_01_00")).put('x');
    EXPECT_EQ(read_all(), "not listed");
    EXPECT_EQ(errors(),
              "ReP@: Data file name time stamp 2024_13_01_00 hasn't correct syntax rrrr_mm_dd_hh or datetime is invalid.");
}

TEST_F(Recorder, IsReadWholeBesideDirectoriesOfOthers) {
    using std::filesystem::perms;
    const auto closed = [&](int hour) { return directory() + "lost+found" + std::to_string(hour); };
    for (int hour = 10; hour < 20; ++hour) {
        std::filesystem::create_directories(closed(hour));
        std::filesystem::permissions(closed(hour), perms::none);
        std::ofstream(path("2024_03_05_" + std::to_string(hour)))
            << bytes_of(at(std::to_string(hour) + ":00:00")) << bytes_of(at(std::to_string(hour + 1) + ":00:00"));
    }
    std::filesystem::permissions(settings.directory().path(), perms::all);
    {
        const FilesAsNobody another_user;
        EXPECT_EQ(read_all(), "until 20:00");
    }
    for (int hour = 10; hour < 20; ++hour) std::filesystem::permissions(closed(hour), perms::all);

    std::filesystem::permissions(directory(), perms::none);
    {
        const FilesAsNobody another_user;
        EXPECT_EQ(read_all(), "not listed");
    }
    std::filesystem::permissions(directory(), perms::all);
    EXPECT_EQ(errors(), "ReP@: Data directory " + directory() + " cannot be read.");
}

TEST_F(Recorder, WritesAnItemAsTheKernelGetsIt) {
    set_clock("14:25:00");
    ASSERT_EQ(Start_Recording("d", 0.0, at("15:00:00")), "");
    send<m::o::DBNV>(1); // a derived class
    m::o::RINV value;
    value.header.clientId = 0x11;
    value.id = 0x22;
    value.idClient = 0x33;
    value.value = global::TUNIVAL(global::TUNIVALKIND::INT, 0x44);
    value.first_index = 0x55;
    value.second_index = 0x66;
    Record_Sent_Message(value);
    written.take();
    ASSERT_EQ(Stop_Recording(), "");
    EXPECT_TRUE(written.take().at(0).ends_with(" was aborted by user"));

    const std::string file = content_of(path("2024_03_05_14"));
    const std::string header = "\x11" + std::string(21, '\0') + "\x0A\0\0\0\0"s;
    const std::string integer = "\2" + std::string(35, '\0') + "\x44\0\0\0"s;
    EXPECT_EQ(file.substr(16, file.size() - 24),
              "\1\0\0\0\x08\0\0\0M.O.RINV"s + header + "\0\x22\0\0\0\x33\0\0\0"s + integer + "\x55\0\0\0\x66\0\0\0"s);
    EXPECT_EQ(read_all(), "34 until 14:25");
}

TEST_F(Recorder, HasNoGapInTheHourThatComesTwice) {
    const TTIME begin = at("01:30:00", "27-10-2024");
    nrcalendar::Set_Clock(begin);
    ASSERT_EQ(Start_Recording("d", 0.0, begin + 3.25 * 3600), "");
    for (std::uint32_t hours = 0; hours <= 4; ++hours) {
        nrcalendar::Set_Clock(begin + 60 + hours * 3600);
        send(hours);
    }
    for (const char* hour : {"01", "A2", "B2", "03"}) EXPECT_TRUE(std::filesystem::exists(path("2024_10_27_"s + hour))) << hour;
    EXPECT_EQ(read_all(), "0 1 2 3 until 03:45");
}

TEST_F(Recorder, EndsBehindAWholeItemWhenTheDiskIsFull) {
    std::signal(SIGXFSZ, SIG_IGN);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    constexpr rlim_t item = 104;
    for (const rlim_t room : {8 + item + 50, 8 + item + 5}) {
        set_clock("14:25:00");
        ASSERT_EQ(Start_Recording("d", 0.0, at("15:00:00")), "");
        const rlimit small{room, usual.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
        for (const std::uint32_t id : {1U, 2U, 3U}) send(id);
        setrlimit(RLIMIT_FSIZE, &usual);
        EXPECT_EQ(errors(), "ReC@: Writing to file failed. Recording interrupt.");
        EXPECT_EQ(Stop_Recording(), "Recording is not in progress.");
        EXPECT_EQ(content_of(path("2024_03_05_14")).size(), 8 + item + (room > 16 + item ? 8 : 0));
        EXPECT_EQ(read_all(), "1 until 14:25");
    }

    ASSERT_EQ(Start_Recording("d", 0.0, at("16:00:00")), "");
    std::filesystem::create_directory(path("2024_03_05_15"));
    written.take();
    set_clock("15:01:00");
    send(4);
    EXPECT_EQ(errors(), "ReC@: Creating file or writing to file " + directory() +
                            "QLN-SELF_2024_03_05_15.dat failed. Exception detected. Recording interrupt.");
    EXPECT_EQ(Start_Recording("d", 0.0, at("16:00:00")), "Access to dir '" + directory() + "' failed.");
}

TEST_F(Recorder, LeavesFilesWhoseWholeItemsCanBeReadAfterAnyDamage) {
    set_clock("14:25:00");
    ASSERT_EQ(Start_Recording("d", 0.0, at("15:00:00")), "");
    send(1);
    set_clock("14:30:00");
    send(2);
    Stop_Recording();
    const std::string whole = content_of(path("2024_03_05_14"));
    const std::size_t second = 8 + (whole.size() - 16) / 2;

    std::vector<std::string> damaged;
    for (std::size_t length = second; length < whole.size() - 8; ++length) {
        if (length != second + 8) damaged.push_back(whole.substr(0, length)); // would look complete
    }
    damaged.push_back(std::string(whole).replace(second + 16, 8, "M.O.WHAT"));
    damaged.push_back(std::string(whole).replace(second + 12, 12, "\4\0\0\0M.WD"s));
    damaged.push_back(std::string(whole).replace(second, 8, bytes_of(std::numeric_limits<double>::quiet_NaN())));
    for (const std::string& content : damaged) {
        std::ofstream(path("2024_03_05_14"), std::ios::binary) << content;
        EXPECT_EQ(read_all(), "1 until 14:25") << content.size();
        EXPECT_TRUE(errors().starts_with("ReP@: Data file " + directory() + "QLN-SELF_2024_03_05_14.dat cannot be read: "));
    }
}

TEST_F(Recorder, StartsAndStopsWhileThreadsSend) {
    set_clock("14:00:00");
    std::vector<std::jthread> senders;
    for (std::uint32_t id = 0; id < 8; ++id) {
        senders.emplace_back([=](const std::stop_token& stop) {
            for (; !stop.stop_requested(); std::this_thread::yield()) send(id);
        });
    }
    for (int round = 0; round < 30; ++round) {
        ASSERT_EQ(Start_Recording("d", 0.0, at("15:00:00")), "");
        send(9);
        ASSERT_EQ(Stop_Recording(), "");
        EXPECT_NE(read_all().find("9 "), std::string::npos);
        ASSERT_EQ(errors(), "");
    }
}
