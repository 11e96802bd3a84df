#include "platform/settings/settings_store.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <csignal>
#include <filesystem>
#include <functional>

#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include "tests/support/temporary_directory.h"

using platform::SettingsStore;
using platform::SettingsText;

namespace {

int write(SettingsStore& store, const std::string& name, std::uint32_t number) {
    return store.change([&](SettingsText& text) { return text.write("K", {name, number}); });
}

std::uint32_t number(SettingsStore& store, const std::string& name) {
    return std::get<std::uint32_t>(store.read()->find("K")->find_value(name)->data);
}

pid_t start(const std::function<bool()>& work) {
    const pid_t process = fork();
    if (process == 0) _exit(work() ? 0 : 1);
    return process;
}

int end_of(pid_t process) {
    int status = 0;
    waitpid(process, &status, 0);
    return status;
}

} // namespace

TEST(SettingsStore, SeesEveryChangeAtOnce) {
    const TemporaryDirectory directory;
    SettingsStore one(directory / "s"), other(directory / "s");
    EXPECT_TRUE(one.read()->keys.empty());
    for (std::uint32_t i = 10; i < 30; ++i) {
        ASSERT_EQ(write(one, "A", i), 0);
        ASSERT_EQ(number(other, "A"), i);
    }
    for (std::uint32_t i = 30; i < 90; ++i) { // same file and size, and many changes within one step of the clock
        directory.file("s", "[K]\nA=" + std::to_string(i) + "\n");
        ASSERT_EQ(number(other, "A"), i);
    }
}

TEST(SettingsStore, LosesNoValueOfTwoProcesses) {
    const TemporaryDirectory directory;
    const std::string file = directory.file("s", "# ours\n[K]\n");
    const auto writer = [&](const std::string& letter) {
        return start([&file, letter] {
            SettingsStore store(file);
            for (std::uint32_t i = 0; i < 30; ++i) {
                if (write(store, letter + std::to_string(i), i) != 0) return false;
            }
            return true;
        });
    };
    const pid_t first = writer("a"), second = writer("b");
    EXPECT_EQ(end_of(first), 0);
    EXPECT_EQ(end_of(second), 0);
    EXPECT_EQ(SettingsStore(file).read()->find("K")->values.size(), 60U);
    EXPECT_TRUE(content_of(file).starts_with("# ours\n[K]\n"));
}

TEST(SettingsStore, IsWholeWheneverAWriterDies) {
    const TemporaryDirectory directory;
    const std::string link = directory / "link";
    std::string text = "[K]\nN=0\n";
    for (int i = 0; i < 2000; ++i) text += "# a comment of many\n";
    const std::string file = directory.file("s", text);
    ASSERT_EQ(symlink(file.c_str(), link.c_str()), 0);
    ASSERT_EQ(chmod(file.c_str(), 0640), 0);
    SettingsStore store(link);
    for (int round = 0; round < 5; ++round) {
        const std::uint32_t before = number(store, "N");
        const pid_t writer = start([&] {
            for (std::uint32_t i = before + 1; write(store, "N", i) == 0; ++i) {
            }
            return false;
        });
        while (number(store, "N") < before + 2) {
        }
        kill(writer, SIGKILL);
        end_of(writer);
        text.replace(0, text.find('#'), "[K]\nN=" + std::to_string(number(store, "N")) + "\n");
        ASSERT_EQ(content_of(file), text);
    }
    EXPECT_EQ(write(store, "N", 1), 0);
    struct stat status {};
    EXPECT_EQ(lstat(link.c_str(), &status), 0);
    EXPECT_TRUE(S_ISLNK(status.st_mode));
    EXPECT_EQ(stat(file.c_str(), &status), 0);
    EXPECT_EQ(status.st_mode & 0777, 0640U);
}

TEST(SettingsStore, LeavesAFileAloneThatItMayNotReadOrWrite) {
    const TemporaryDirectory directory;
    const std::string text = "[K]\nA=1\n";
    const std::string file = directory.file("s", text);
    ASSERT_EQ(chmod(directory.path().c_str(), 0777), 0);
    for (const bool readable : {false, true}) {
        ASSERT_EQ(chmod(file.c_str(), readable ? 0444 : 0), 0);
        const pid_t process = start([&] {
            if (geteuid() == 0 && setuid(65534) != 0) return false; // because root can read every file
            SettingsStore store(file);
            return (store.read() != nullptr) == readable && write(store, "A", 2) == EACCES;
        });
        EXPECT_EQ(end_of(process), 0) << readable;
    }
    ASSERT_EQ(chmod(file.c_str(), 0600), 0);
    EXPECT_EQ(content_of(file), text);
}

TEST(SettingsStore, KeepsWhatItHasReadWhenTheFileIsLost) {
    const TemporaryDirectory directory;
    SettingsStore store(directory / "s");
    std::vector<std::string> warnings;
    store.on_loss([&](const std::string& warning) { warnings.push_back(warning); });
    EXPECT_TRUE(store.read()->keys.empty());
    EXPECT_EQ(write(store, "A", 1), 0);
    EXPECT_EQ(number(store, "A"), 1u);

    const std::filesystem::path file = directory / "s", elsewhere = directory / "elsewhere";
    const std::string names = "Settings file " + file.string() + " cannot be read: ";
    const std::string what_holds = ". The settings that were read last stay in force.";
    std::filesystem::rename(file, elsewhere);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(number(store, "A"), 1u);
    EXPECT_EQ(write(store, "B", 2), ENOENT) << "nearly all settings would be missing in a new file";
    std::filesystem::create_directory(file);
    EXPECT_EQ(number(store, "A"), 1u);
    EXPECT_EQ(warnings, std::vector{names + "No such file or directory" + what_holds});

    std::filesystem::remove(file);
    std::filesystem::rename(elsewhere, file);
    EXPECT_EQ(write(store, "A", 3), 0);
    EXPECT_EQ(number(store, "A"), 3u);
    std::filesystem::remove(file);
    std::filesystem::create_directory(file);
    EXPECT_EQ(number(store, "A"), 3u);
    EXPECT_EQ(warnings.size(), 2u);
    EXPECT_EQ(warnings.back(), names + "Is a directory" + what_holds);

    store.use_file(directory / "none");
    EXPECT_TRUE(store.read()->keys.empty());
}

TEST(SettingsStore, WarnsOfAFileThatCannotBeRead) {
    const TemporaryDirectory directory;
    EXPECT_TRUE(SettingsStore(directory / "none").warnings().empty());
    SettingsStore named(directory / "none", true);
    EXPECT_NE(named.change([](SettingsText& text) { return text.create_key("A"); }), 0) << "the next start must warn, too";
    EXPECT_EQ(named.warnings(), std::vector{"Settings file " + directory / "none" +
                                            " cannot be read: No such file or directory. All settings have their defaults."});
    EXPECT_EQ(SettingsStore(directory.path()).warnings(),
              std::vector{"Settings file " + directory.path() +
                          " cannot be read: Is a directory. All settings have their defaults."});
}
