#include "console/monitors/text_log.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "platform/files/path.h"
#include "platform/thread.h"
#include "tests/support/test_settings.h"

using textlog::CTEXTLOG;
namespace fs = std::filesystem;

namespace {

class TextLog : public testing::Test {
protected:
    TextLog() : settings_(std::string(TestSettings::installation) + "ApplDir=\"" + directory_.path() + "\"\n") {}

    std::string file(const std::string& name) const { return directory_ / ("app/trace/" + name); }
    std::string content(const std::string& name) const { return content_of(file(name)); }
    // The content of a file, with "#" in place of every digit.
    std::string picture(const std::string& name) const {
        std::string text = content(name);
        std::ranges::replace_if(
            text, [](char c) { return c >= '0' && c <= '9'; }, '#');
        return text;
    }

    TemporaryDirectory directory_;
    TestSettings settings_;
    CTEXTLOG log_;
};

constexpr int MiB = 1 << 20;

} // namespace

TEST_F(TextLog, WritesStampedLinesToItsTwoFiles) {
    textlog::Put_Line(log_, "not opened", false, false);
    ASSERT_TRUE(textlog::Open(log_, 1, "app", "my.db/..\\x"));
    textlog::Put_Line(log_, "ž", false, false);
    textlog::Put_Line(log_, "only error", true, false);
    textlog::Put_Line_Long(log_, "both", true, true);
    textlog::Close(log_);
    textlog::Put_Line(log_, "closed", false, false);

    const std::string time = "##:##:##.### ##.## ", with_year = "##:##:##.### ##.##.#### ";
    EXPECT_EQ(picture("my_db____x.log"), time + "ž\r\n" + with_year + "both\r\n");
    EXPECT_EQ(picture("my_db____x_ERR.log"), time + "only error\r\n" + with_year + "both\r\n");
    EXPECT_EQ(textlog::Error_Path(log_), directory_.path() + "/app/trace/my_db____x_ERR.log");
}

TEST_F(TextLog, PutsAwayWhatHasGrownTooLarge) {
    ASSERT_TRUE(textlog::Open(log_, 0, "app", "db"));
    const std::string large(MiB, 'x');
    for (const std::string which : {"first", "second"}) {
        textlog::Put_Line(log_, which + large, false, false);
        EXPECT_EQ(content("db.log"), "");
        EXPECT_NE(content("db_prev.log").find(which), std::string::npos) << "the older one is replaced";
    }
    fs::remove(file("db_prev.log"));
    fs::create_directories(file("db_prev.log") + "/in the way");
    textlog::Put_Line(log_, "third" + large, false, false);
    textlog::Put_Line(log_, "fourth", false, false);
    EXPECT_NE(content("db.log").find("third"), std::string::npos) << "a file that cannot be moved goes on";
    EXPECT_TRUE(content("db.log").ends_with("fourth\r\n"));

    ASSERT_TRUE(textlog::Open(log_, 1, "app", "db"));
    textlog::Put_Line(log_, large.substr(100), true, false);
    EXPECT_GT(content("db_ERR.log").size(), 1000U) << "one more MiB by the new limit";
}

TEST_F(TextLog, CreatesItsDirectoryAgain) {
    ASSERT_TRUE(textlog::Open(log_, 1, "app", "db"));
    fs::remove_all(file(""));
    textlog::Put_Line(log_, "after that", true, true);
    for (const char* name : {"db.log", "db_ERR.log"}) EXPECT_TRUE(content(name).ends_with("after that\r\n")) << name;
}

TEST_F(TextLog, StaysClosedWhereItCannotWrite) {
    ASSERT_TRUE(textlog::Open(log_, 1, "app", "db"));
    EXPECT_THROW(textlog::Open(log_, 1, "app", std::string(250, 'x')), errors::LENGTH_ERROR);
    EXPECT_TRUE(log_.Enabled());

    directory_.file("file", "");
    for (const std::string sub_directory : {"file", "app/..", "..", "a\\..\\b"}) {
        EXPECT_FALSE(textlog::Open(log_, 1, sub_directory, "db")) << sub_directory;
        EXPECT_FALSE(log_.Enabled());
        EXPECT_EQ(textlog::Main_Path(log_), directory_ / platform::native_path(sub_directory) + "/trace/db.log");
    }
    fs::create_directories(file("taken_ERR.log"));
    EXPECT_FALSE(textlog::Open(log_, 1, "app", "taken"));
}

TEST_F(TextLog, KeepsEveryLineWhileItIsOpenedAgain) {
    constexpr int writers = 4, count = 200;
    ASSERT_TRUE(textlog::Open(log_, 1, "app", "db"));
    std::vector<platform::Thread> threads;
    for (int i = 0; i < writers; ++i) {
        threads.emplace_back("writer", 0, [&, i] {
            for (int n = 0; n < count; ++n) textlog::Put_Line(log_, "line of " + std::to_string(i), n % 2 == 0, true);
        });
    }
    for (int i = 0; i < 50; ++i) EXPECT_TRUE(textlog::Open(log_, 1 + i % 2, "app", "db"));
    for (auto& thread : threads) thread.join();

    std::string expected;
    for (int n = 0; n < writers * count; ++n) expected += "##:##:##.### ##.## line of #\r\n";
    EXPECT_EQ(picture("db.log"), expected);
}
