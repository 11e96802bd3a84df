#include "console/hub/files.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include <sys/resource.h>

#include "console/hub/screen_device.h"
#include "foundation/text/letters/utf8.h"
#include "platform/terminal/terminal.h"
#include "process/os/files_and_process.h"
#include "process/settings/settings.h"
#include "tests/console/hub/hub_run.h"

using cono::Line_Kind;
namespace fs = std::filesystem;

namespace {

class LogFiles : public HubRun {
protected:
    static void set_size_limit(std::uint32_t limit) {
        registrykey::Write_DWORD(registrykey::Base_Key() + "Max_Log_Size", limit);
    }
    void write(std::string_view name, std::string_view text) {
        fs::create_directories(logs());
        std::ofstream(path(name), std::ios::binary) << text;
    }
    bool exists(std::string_view name) const { return fs::exists(path(name)); }
};

constexpr std::string_view previous = "QLN-SELF.prev.log", history = "QLN-SELF.his.log", overflow = "QLN-SELF.his.log.bak";

} // namespace

TEST_F(LogFiles, KeepTheLogsOfEarlierRuns) {
    run("run 1");
    EXPECT_FALSE(exists(previous));
    for (const char* text : {"run 2", "run 3", "run 4"}) run(text);
    put("more");
    EXPECT_EQ(lines(), (Lines{"I run 4", "I more"}));
    EXPECT_EQ(lines(previous), Lines{"I run 3"});
    EXPECT_EQ(lines(history), (Lines{"I run 1", "I run 2"}));
    EXPECT_EQ(blocks(), 1U);
    EXPECT_NE(settings_.text().find("Max_Log_Size=10\n"), std::string::npos);
}

TEST_F(LogFiles, LoseNoLineWhileTheHistoryCannotBeWritten) {
    fs::create_directories(path(history));
    for (const char* text : {"run 1", "run 2", "run 3", "run 4"}) run(text);
    EXPECT_EQ(lines(previous), Lines{"I run 1"});
    EXPECT_EQ(lines(), (Lines{"I run 2", "I run 3", "I run 4"}));
    EXPECT_EQ(blocks(), 3U);
    EXPECT_NE(cono::Previous_Log_Content().find("I run 1\r\n"), std::string::npos);
    EXPECT_EQ(lines(previous), Lines{"I run 1"});
}

TEST_F(LogFiles, TakeBackACopyThatBreaksOff) {
    const std::string older = "older\r\n", old(28'000, 'x');
    write(history, older);
    write(previous, old);
    platform::survive_lost_readers();
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{12'000, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    run("run 1");
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_TRUE(content(history) == older) << content(history).size();
    EXPECT_EQ(lines(), Lines{"I run 1"});

    run("run 2");
    EXPECT_TRUE(content(history) == older + old + "\r\n");
}

TEST_F(LogFiles, RollOverWhenTheyHaveGrownTooLarge) {
    set_size_limit(1);
    write(previous, "old");
    write(history, "older");
    write(overflow, "oldest");
    run(std::string(1'000'000, 'x'));
    EXPECT_FALSE(exists("QLN-SELF.log") || exists(previous) || exists(history));
    EXPECT_EQ(lines(overflow).size(), 1U);
    put("next");
    EXPECT_EQ(lines(), Lines{"I next"});
    EXPECT_EQ(blocks(), 1U);

    // The size is also checked regularly while the process runs.
    const auto usual_period = cono::size_check_period.exchange(std::chrono::hours(1));
    EXPECT_EQ(usual_period, std::chrono::seconds(30));
    put(std::string(1'000'000, 'y'));
    EXPECT_EQ(lines().size(), 2U) << "it is not the time to look";
    cono::size_check_period = std::chrono::milliseconds(1);
    std::this_thread::sleep_for(cono::size_check_period.load());
    put("last");
    cono::size_check_period = usual_period;
    EXPECT_FALSE(exists("QLN-SELF.log"));
    EXPECT_EQ(lines(overflow).size(), 3U);
}

// When the files are merged, every line is written to the debug file first and then to the log.
TEST_F(LogFiles, RollOverEachByItself) {
    set_size_limit(1);
    switch_category(cono::categories.file_debug, true);
    switch_category(cono::categories.file_debug_merge, true);
    run(std::string(1'000'000, 'x'));
    EXPECT_TRUE(exists("QLN-SELF.his.debug.bak"));
    EXPECT_TRUE(exists(overflow));
}

TEST_F(LogFiles, FollowTheSizeLimitOfTheSettings) {
    const std::string large(1'000'000, 'x');
    set_size_limit(0);
    run(large);
    put("no limit");
    EXPECT_EQ(lines().size(), 2U);
    set_size_limit(1); // takes effect at once, because without a limit the settings are read for every line
    put("last");
    EXPECT_EQ(lines(overflow).size(), 3U);

    set_size_limit(0x80000000); // an invalid size: the log continues, with a warning
    const std::string screen = directory_ / "screen";
    cono_platform::Redirect_Output(screen);
    start();
    cono::EnableScreen(true);
    put(large);
    EXPECT_EQ(lines().size(), 1U);
    EXPECT_NE(content_of(screen).find("CONO::WARNING:FILE.ROLL: Exception name: RANGE_ERROR"), std::string::npos);
}

TEST_F(LogFiles, GiveTheEndOfThePreviousLogOnce) {
    // The size limit is inside a character with two bytes.
    std::string text;
    while (text.size() < 30'000) text += "ž";
    text += 'x';
    run("run 1");
    write("QLN-SELF.log", text);
    run("run 2");
    const std::string tail = cono::Previous_Log_Content();
    EXPECT_TRUE(krvu::sfutf8::Is_Valid(tail));
    const std::string banner = "\n#############################     Subor bol skrateny z povodnej velkosti : 30001 b     "
                               "####################";
    EXPECT_TRUE(tail == text.substr(30'001 - 20'479) + banner) << tail.size() << tail.substr(tail.size() - 120);
    EXPECT_EQ(cono::Previous_Log_Content(), "");
    EXPECT_FALSE(exists(previous));
    EXPECT_TRUE(content(history).ends_with(text + "\r\n"));

    // Until the new run writes its first line, the current file is still that of the last run.
    start();
    cono::EnableScreen(false);
    EXPECT_NE(cono::Previous_Log_Content().find("]I run 2\r\n"), std::string::npos);
    put("run 3");
    EXPECT_EQ(lines(), Lines{"I run 3"});
    EXPECT_FALSE(exists(previous));
    EXPECT_NE(content(history).find("]I run 2\r\n"), std::string::npos);
}

TEST_F(LogFiles, JoinPiecesToLines) {
    run("begin");
    cono::Put("abc", Line_Kind::I);
    put("between", Line_Kind::W);
    put("def");
    cono::Put("left", Line_Kind::I);
    cono::New_Line(Line_Kind::I);
    cono::New_Line(Line_Kind::I);
    EXPECT_EQ(lines(), (Lines{"I begin", "W between", "I abcdef", "I left"}));
    EXPECT_TRUE(content().ends_with("I left\r\n\r\n"));
}

TEST_F(LogFiles, WarnOfLinesThatTheyCannotTake) {
    const std::string screen = directory_ / "screen";
    cono_platform::Redirect_Output(screen);
    cono::EnableScreen(true);
    const auto warned = [&](std::string_view text) {
        put("lost");
        return content_of(screen).find("\r\nCONO::WARNING:" + std::string(text)) != std::string::npos;
    };
    put("first");
    fs::remove(path("QLN-SELF.log"));
    fs::create_directories(path("QLN-SELF.log"));
    EXPECT_TRUE(warned("FILE.STAGE1: " + logs() + "/QLN-SELF.log DEVICE_ERROR "));
    fs::remove_all(logs());
    std::ofstream(logs()) << "no directory";
    cono::SetLogFileName("sub/QLN.log");
    EXPECT_TRUE(warned("FILE.STAGE1: "));
    fs::remove(logs());
    EXPECT_TRUE(warned("FILE.CREATE: "));
    cono::SetLogFileName("QLN-SELF.log");
    put("written"); // creates the directory again
    EXPECT_EQ(lines(), Lines{"I written"});
    EXPECT_EQ(blocks(), 1U);

    fs::remove_all(logs());
    fs::create_symlink("nowhere/at/all", logs());
    EXPECT_TRUE(warned("FILE.CREATE: " + path("QLN-SELF.log") + " DEVICE_ERROR cannot create the directory " + logs() +
                       "/: File exists"));

    fs::remove(logs());
    fs::create_directory(logs());
    fs::create_symlink("/dev/full", path("QLN-SELF.log"));
    EXPECT_TRUE(warned("FILE.PUT: DEVICE_ERROR "));
}

// A service has no screen, and its log may be the fault.
TEST_F(LogFiles, WarnOnceOfEachFaultWhenThereIsNoScreen) {
    std::ofstream(logs()) << "no directory";
    cono::EnableScreen(false);
    testing::internal::CaptureStderr();
    for (int time = 0; time < 3; ++time) put("lost");
    const std::string warning = testing::internal::GetCapturedStderr();
    EXPECT_TRUE(warning.starts_with("CONO::WARNING:FILE.STAGE1: " + path("QLN-SELF.log") + " ")) << warning;
    EXPECT_EQ(std::ranges::count(warning, '\n'), 1) << warning;
}

TEST(LogFileNames, TellProcessesApart) {
    using prockind::TPROCESSKIND;
    using enum prockind::TPROCESSROLE;
    const auto stem = [](int own_kind, std::string_view name, int number) {
        prockind::Own_Kind = TPROCESSKIND(own_kind);
        return cono::Process_File_Stem(prockind::Own_Kind, PROCESNORMAL, name, number);
    };
    EXPECT_EQ(stem(24, "", 0), "QLN-SELF");
    EXPECT_EQ(stem(24, "PLANT1", 2), "QLN-PLANT1-2");
    EXPECT_EQ(stem(24, "plant/1\\a.b", 0), "QLN-plant_1_a.b");
    EXPECT_EQ(stem(4, "PLANT1", 2), "K04-2");
    EXPECT_EQ(stem(5, "PLANT1", 0), "K05-PLANT1");
    EXPECT_EQ(stem(5, "", 0), "K05");
    cono::Host_Name_Part_Wanted = true;
    EXPECT_GT(stem(5, "", 0).size(), 4U);
    cono::Host_Name_Part_Wanted = false;
    prockind::Own_Role = PROCESSERVER;
    EXPECT_EQ(cono::Process_File_Stem(TPROCESSKIND::QUILLON, PROCESCLIENT, "A", 0), "QLN_CLI-A");
    prockind::Own_Role = PROCESNORMAL;
}
