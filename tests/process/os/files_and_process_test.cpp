#include "process/os/files_and_process.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <deque>
#include <filesystem>
#include <thread>

#include <sched.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "platform/files/nameless_file.h"
#include "process/os/paths.h"
#include "process/os/programs.h"
#include "tests/support/environment_variable.h"
#include "tests/support/stand_in_program.h"
#include "tests/support/temporary_directory.h"

using namespace os_services;
namespace fs = std::filesystem;

namespace {

// Changes the current directory of the process, and restores it in the destructor.
class CurrentDirectory {
public:
    explicit CurrentDirectory(const fs::path& path) { fs::current_path(path); }
    ~CurrentDirectory() { fs::current_path(old_); }

private:
    fs::path old_ = fs::current_path();
};

// Creates a directory tree with some hundred files and directories.
std::string make_tree(const TemporaryDirectory& directory, const char* name) {
    const std::string root = directory / name;
    for (int i = 0; i < 20; ++i) {
        const fs::path branch = root + "/branch " + std::to_string(i) + "/deeper\\still";
        fs::create_directories(branch);
        for (int j = 0; j < 10; ++j) std::ofstream(branch / std::to_string(j)) << j;
    }
    return root;
}

} // namespace

TEST(OsServices, ReadsAndWritesWholeFiles) {
    const TemporaryDirectory directory;
    const std::string name = directory.path() + "\\data"; // in the system's own form of paths
    const std::string content = std::string(200'000, 'x') + '\0' + "end";
    EXPECT_TRUE(Write_File(name, content));
    EXPECT_TRUE(File_Exists(name));
    EXPECT_EQ(Read_File_To_String(name), content);
    EXPECT_EQ(Read_File_To_Bytes(name), std::vector<std::uint8_t>(content.begin(), content.end()));
    EXPECT_EQ(Count_File_Bytes(name), 200'004);
    EXPECT_TRUE(File_Equals(name, content));
    EXPECT_FALSE(File_Equals(name, content + "."));
    EXPECT_FALSE(File_Equals(name, std::string_view(content).substr(1)));

    EXPECT_TRUE(Can_Create_File(name));
    EXPECT_EQ(Read_File_To_Bytes(name), std::vector<std::uint8_t>());
    EXPECT_TRUE(File_Equals(name, ""));
    EXPECT_FALSE(Write_File("/dev/full", "x"));

    // A missing file, a directory, and a file that causes an error while it is read.
    for (const std::string& bad : {directory / "missing", directory.path(), std::string("/proc/self/mem")}) {
        EXPECT_EQ(Read_File_To_Bytes(bad), std::nullopt) << bad;
        EXPECT_EQ(Count_File_Bytes(bad), -1) << bad;
        EXPECT_THROW(Read_File_To_String(bad), NAME_ERROR) << bad;
        EXPECT_THROW(File_Equals(bad, ""), errors::RANGE_ERROR) << bad;
    }
}

TEST(OsServices, CopiesFiles) {
    const TemporaryDirectory directory;
    const std::string source = directory.file("source", std::string(250'000, 's'));
    const std::string target = directory.file("target", "old");

    EXPECT_FALSE(Copy_File(source, target, true));
    EXPECT_EQ(content_of(target), "old");
    EXPECT_TRUE(Copy_File(source, target));
    EXPECT_TRUE(File_Equals(target, content_of(source)));

    fs::create_hard_link(source, directory / "link");
    fs::create_symlink(source, directory / "symlink");
    for (const char* same : {"source", "link", "symlink"}) {
        EXPECT_FALSE(Copy_File(source, directory / same)) << same;
        EXPECT_EQ(Get_File_Size(source), 250'000.0 / 1024) << same;
    }

    fs::permissions(source, fs::perms(0640));
    fs::last_write_time(source, fs::last_write_time(source) - std::chrono::hours(100));
    EXPECT_TRUE(Copy_File(source, directory / "twin", true, true));
    EXPECT_EQ(fs::last_write_time(directory / "twin"), fs::last_write_time(source));
    EXPECT_EQ(fs::status(directory / "twin").permissions(), fs::perms(0640));

    EXPECT_FALSE(Copy_File(directory / "missing", target));
    EXPECT_TRUE(File_Exists(target));
    EXPECT_FALSE(Copy_File("/proc/self/mem", directory / "part")); // cannot be read
    EXPECT_FALSE(File_Exists(directory / "part"));
    EXPECT_FALSE(Copy_File(source, "/dev/full"));
    EXPECT_TRUE(fs::exists("/dev/full"));
}

TEST(OsServices, RenamesAndDeletes) {
    const TemporaryDirectory directory;
    const std::string name = directory.file("a", "1");
    const std::string other = directory.file("b", "2");
    EXPECT_FALSE(Rename_File(name, other));
    EXPECT_EQ(content_of(other), "2");
    EXPECT_TRUE(Rename_File(name, directory / "c"));
    EXPECT_EQ(content_of(directory / "c"), "1");
    EXPECT_FALSE(Delete_File(name));
    EXPECT_TRUE(Delete_File(other));
    fs::create_directory(name);
    EXPECT_FALSE(Delete_File(name));
    EXPECT_TRUE(Directory_Exists(name));
}

TEST(OsServices, TellsAttributes) {
    const TemporaryDirectory directory;
    const std::string name = directory.file("a", "");
    fs::resize_file(name, std::uintmax_t{5} << 30);
    EXPECT_EQ(Get_File_Size(name), 5'242'880.0);
    EXPECT_EQ(Get_File_Size(directory / "*"), -1.0);

    const TFILE_STAMP stamp = Get_File_Time_Stamp(name);
    EXPECT_TRUE(stamp.Exists);
    EXPECT_EQ(stamp.Size, std::int64_t{5} << 30);
    EXPECT_NEAR(stamp.Time, nrcalendar::Raw_Clock(), 60);
    EXPECT_FALSE(Get_File_Time_Stamp(directory / "b").Exists);

    EXPECT_TRUE(Is_Writable_File_Flag(name));
    EXPECT_TRUE(Set_Read_Only_Flag(name, true));
    EXPECT_FALSE(Is_Writable_File_Flag(name));
    EXPECT_TRUE(Clear_File_Attributes(name));
    EXPECT_TRUE(Is_Writable_File_Flag(name));
    EXPECT_FALSE(Set_Read_Only_Flag(directory / "b", false));
    EXPECT_FALSE(Is_Writable_File_Flag(directory / "b"));

    EXPECT_GT(Get_Disk_Free_Space(directory.path()), 0.0);
    EXPECT_EQ(Get_Disk_Free_Space(directory / "b"), -1.0);
}

TEST(OsServices, MakesAndRemovesDirectories) {
    const TemporaryDirectory directory;
    const std::string name = directory / "d";
    Make_Directory(name + "\\");
    EXPECT_TRUE(Directory_Exists(name));
    EXPECT_THROW(Make_Directory(name), DIRECTORY_ERROR);
    EXPECT_FALSE(Try_Make_Directory(directory / "x/y"));
    EXPECT_TRUE(Is_Directory_Empty(name));

    const std::string file = directory.file("d/f", "");
    EXPECT_FALSE(Is_Directory_Empty(name));
    EXPECT_THROW(Remove_Directory_Tree(name, false), DIRECTORY_ERROR);
    EXPECT_THROW(Remove_Directory_Tree(file, true), DIRECTORY_ERROR);
    EXPECT_TRUE(File_Exists(file));
    EXPECT_TRUE(Remove_Directory(name, RemovalMode::RD_CONTENTS_ONLY));
    EXPECT_TRUE(Is_Directory_Empty(name));
    EXPECT_TRUE(Remove_Directory(name, RemovalMode::RD_DIRECTORY_ONLY));
    EXPECT_FALSE(Directory_Exists(name));

    EXPECT_THROW(Remove_Directory_Tree(name, true), DIRECTORY_ERROR);
    EXPECT_FALSE(Delete_Directory_Contents(name));
    EXPECT_FALSE(Delete_Path(name, true));
    EXPECT_FALSE(Is_Directory_Empty(name));
    EXPECT_TRUE(Delete_Path(make_tree(directory, "tree"), true));
    EXPECT_TRUE(Is_Directory_Empty(directory.path()));
}

// Deleting a tree must not change the current directory of the process, and must not follow links out of the tree.
TEST(OsServices, RemovesTreesSideBySide) {
    const TemporaryDirectory directory;
    const CurrentDirectory here(directory.path());
    directory.file("relative", "");
    const std::string first = make_tree(directory, "first");
    const std::string second = make_tree(directory, "second");
    const std::string outside = make_tree(directory, "outside");
    fs::create_directory_symlink(outside, first + "/link");
    fs::create_directory_symlink(outside, directory / "link");

    std::atomic<bool> done = false;
    int missed = 0, opened = 0;
    std::thread opener([&] {
        while (!done || opened == 0) {
            ++opened;
            if (!std::ifstream("relative")) ++missed;
        }
    });
    std::thread remover([&] { EXPECT_TRUE(Delete_Path(first, true)); });
    Remove_Directory_Tree("second", true);
    remover.join();
    done = true;
    opener.join();

    EXPECT_EQ(missed, 0) << "of " << opened;
    EXPECT_FALSE(fs::exists(first));
    EXPECT_FALSE(fs::exists(second));
    Remove_Directory_Tree(directory.path() + "\\link\\", true);
    EXPECT_FALSE(fs::exists(fs::symlink_status(directory / "link")));
    EXPECT_EQ(std::distance(fs::recursive_directory_iterator(outside), {}), 20 * 12);
}

TEST(OsServices, FindsFilesByRegularExpression) {
    const TemporaryDirectory directory;
    fs::create_directory(directory / "sub");
    fs::create_directory_symlink(directory.path(), directory / "sub/again");
    for (const char* name : {"a.log", "sub/a.log", "sub/b.log", "sub/č.log", "sub/~"}) directory.file(name, "");

    const auto find = [&](std::string_view pattern) {
        std::vector<std::string> names;
        EXPECT_TRUE(Find_Files(directory.path(), pattern, [&](std::string_view name, std::int32_t number, bool&) {
            EXPECT_EQ(number, std::ssize(names) + 1);
            names.emplace_back(name.substr(directory.path().size()));
        }));
        std::ranges::sort(names);
        return names;
    };
    using Names = std::vector<std::string>;
    EXPECT_EQ(find(""), (Names{"\\.", "\\..", "\\a.log", "\\sub", "\\sub\\.", "\\sub\\..", "\\sub\\a.log", "\\sub\\again",
                               "\\sub\\b.log"}));
    EXPECT_EQ(find("a|sub|.\\.log"), (Names{"\\a.log", "\\sub", "\\sub\\a.log", "\\sub\\b.log", "\\sub\\č.log"}));
    EXPECT_EQ(find("*log"), (Names{"\\a.log", "\\sub\\a.log", "\\sub\\b.log"}));
    EXPECT_EQ(find("A.*"), Names{});

    int calls = 0;
    EXPECT_TRUE(Find_Files(directory.path(), "", [&](std::string_view, std::int32_t, bool& stop) { stop = ++calls == 3; }));
    EXPECT_EQ(calls, 3);
    EXPECT_TRUE(Find_Files(directory.path(), "", nullptr));
    EXPECT_FALSE(Find_Files(directory / "missing", "", nullptr));
    EXPECT_FALSE(Find_Files(directory.path(), "(", nullptr));
}

// The operating system would only use the part of a name before the NUL, which is the name of another file.
TEST(OsServices, FindsAndCreatesNothingUnderANameWithANul) {
    const TemporaryDirectory directory;
    const CurrentDirectory here(directory.path()); // nor does an operation use this directory in place of the name
    const std::string file = directory.file("keep", "content"), tree = directory / "tree", made = directory / "made";
    fs::create_directory(tree);
    directory.file("tree/leaf", "");
    const auto with_nul = [](const std::string& name) { return name + '\0' + ".bak"; };

    for (const std::string& name : {with_nul(file), with_nul(made)}) {
        EXPECT_FALSE(File_Exists(name));
        EXPECT_FALSE(Can_Create_File(name));
        EXPECT_EQ(Count_File_Bytes(name), -1);
        EXPECT_FALSE(Copy_File(name, directory / "copy"));
        EXPECT_FALSE(Copy_File(file, name));
        EXPECT_FALSE(Rename_File(name, directory / "new"));
        EXPECT_FALSE(Rename_File(file, name));
        EXPECT_FALSE(Set_Read_Only_Flag(name, true));
        EXPECT_FALSE(Delete_File(name));
        EXPECT_EQ(Get_File_Size(name), -1.0);
        EXPECT_FALSE(Get_File_Time_Stamp(name).Exists);
        EXPECT_FALSE(os_services_windows::Find_First_File(name).Found);
        EXPECT_NE(os_services_windows::Delete_File_On_Reboot(name), 0);
        EXPECT_THROW(platform::NamelessFile{name}, platform::DEVICE_ERROR);
    }
    for (const std::string& name : {with_nul(tree), with_nul(made)}) {
        EXPECT_FALSE(Directory_Exists(name));
        EXPECT_FALSE(Is_Directory_Empty(name));
        EXPECT_FALSE(Try_Make_Directory(name));
        EXPECT_FALSE(filenameutils::Create_Path(name));
        EXPECT_FALSE(Find_Files(name, "", nullptr));
        EXPECT_FALSE(Delete_Directory_Contents(name));
        EXPECT_THROW(Remove_Directory_Tree(name, true), DIRECTORY_ERROR);
        EXPECT_EQ(Get_Disk_Free_Space(name), -1.0);
    }
    EXPECT_EQ(os_services_windows::Load_Library(with_nul("libm.so.6")), nullptr);
    EXPECT_NE(os_services_exec::Execute({.Command_Line = with_nul("/bin/true")}), 0);
    EXPECT_NE(os_services_exec::Execute({.Command_Line = "/bin/true", .Directory = with_nul(tree)}), 0);

    EXPECT_EQ(content_of(file), "content");
    EXPECT_TRUE(Is_Writable_File_Flag(file));
    EXPECT_TRUE(File_Exists(tree + "/leaf"));
    EXPECT_EQ(std::distance(fs::directory_iterator(directory.path()), {}), 2);
}

TEST(OsServices, TemporaryFilesLeaveDescriptorsForOthers) {
    const TemporaryDirectory directory;
    rlimit usual{};
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &usual), 0);
    const rlimit small{.rlim_cur = 100, .rlim_max = usual.rlim_max};
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &small), 0);
    std::deque<platform::NamelessFile> files;
    EXPECT_THROW(while (files.size() < 76) files.emplace_back(directory / "upload"), platform::DEVICE_ERROR);
    EXPECT_GT(files.size(), 50U);
    files.pop_front();
    EXPECT_NO_THROW(files.emplace_back(directory / "upload"));
    setrlimit(RLIMIT_NOFILE, &usual);
}

TEST(OsServices, ExpandsVariablesInPaths) {
    const EnvironmentVariable known("QUILLON_TEST", "C:\\data");
    const std::pair<const char*, const char*> cases[]{
        {"%QUILLON_TEST%\\log", "C:\\data\\log"}, {"%NO_SUCH_VARIABLE%x%%y", "xy"}, {"a%", "a"}, {"a%b", "a"}, {"", ""}};
    for (const auto& [path, expected] : cases) EXPECT_EQ(Expand_Path(path), expected) << path;

    EXPECT_EQ(Dir_Name("a\\b/c"), "a\\b/");
    EXPECT_EQ(Dir_Name("c"), ".\\");
}

TEST(OsServices, KnowsItsLanguage) {
    using enum arguments::TLANGUAGE;
    const EnvironmentVariable all("LC_ALL", nullptr);
    const EnvironmentVariable messages("LC_MESSAGES", "");
    const std::pair<const char*, arguments::TLANGUAGE> cases[]{{"sk_SK.UTF-8", SK}, {"cs", CZ}, {"hr_HR", RS},
                                                               {"de_DE", EN},       {"C", EN},  {nullptr, EN}};
    for (const auto& [language, expected] : cases) {
        const EnvironmentVariable lang("LANG", language);
        EXPECT_EQ(Get_OS_Language(), expected) << (language ? language : "unset");
    }
    const EnvironmentVariable lang("LANG", "sk_SK");
    const EnvironmentVariable stronger("LC_ALL", "ru_RU");
    EXPECT_EQ(Get_OS_Language(), RU);
}

TEST(OsServices, KnowsItself) {
    EXPECT_EQ(fs::path(Get_Self_File_Name()).filename(), "tests-process");
    EXPECT_NE(Get_Self_Base_Address().Load_Base, 0u);

    EXPECT_FALSE(Get_Local_Host_Name(true).empty());
    Set_Local_Host_Name("plant");
    EXPECT_EQ(Get_Local_Host_Name(true), "plant");
    EXPECT_NE(Get_Local_Host_Name(false), "plant");
    Set_Local_Host_Name("");

    cpu_set_t before, one;
    ASSERT_EQ(sched_getaffinity(0, sizeof before, &before), 0);
    CPU_ZERO(&one);
    for (int i = 0; CPU_COUNT(&one) == 0; ++i) {
        if (CPU_ISSET(i, &before)) CPU_SET(i, &one);
    }
    ASSERT_EQ(sched_setaffinity(0, sizeof one, &one), 0);
    EXPECT_EQ(Query_Number_Of_Processors(), 1);
    ASSERT_EQ(sched_setaffinity(0, sizeof before, &before), 0);
    EXPECT_EQ(Query_Number_Of_Processors(), CPU_COUNT(&before));

    const std::string guid = New_Guid_Text();
    EXPECT_EQ(guid.size(), 32u);
    EXPECT_EQ(guid.find_first_not_of("0123456789ABCDEF"), std::string::npos);
    EXPECT_NE(guid, New_Guid_Text());
}

TEST(OsServices, ShutsThisComputerDownAndNoOther) {
    {
        const StandInProgram shutdown("shutdown");
        EXPECT_TRUE(System_Shutdown("", "--help $HOME", 61, true, true));
        EXPECT_TRUE(System_Shutdown(Get_Local_Host_Name(false), "", 0, false, false));
        EXPECT_EQ(shutdown.calls(), "<-r><--><+2><--help $HOME>\n<-P><--><+0>\n");
        EXPECT_FALSE(System_Shutdown("elsewhere", "", 0, false, false));
        EXPECT_THROW(System_Shutdown("", "", -1, false, false), errors::RANGE_ERROR);
        EXPECT_FALSE(shutdown.was_called());
    }
    const StandInProgram refuses("shutdown", "exit 1");
    EXPECT_FALSE(System_Shutdown("", "", 60, false, false));
}
