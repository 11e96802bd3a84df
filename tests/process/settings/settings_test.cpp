#include "process/settings/settings.h"

#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>

#include "platform/process_figures.h"
#include "platform/thread.h"
#include "tests/support/test_settings.h"

using namespace registrykey;

namespace {

const std::string product = "HKEY_LOCAL_MACHINE\\Software\\Korvane\\";
const std::string user = "HKEY_CURRENT_USER\\Software\\Korvane\\";
const std::string key = "HKEY_LOCAL_MACHINE\\Software\\X\\";

std::string reported;

} // namespace

TEST(RegistryKey, WritesOnlyDefaultsOfMissingValues) {
    const TestSettings settings("# ours\n[" + key + "]\nEmpty=\"\"\nText=\"t\"\nNumber=5\nBad=what\n");
    EXPECT_EQ(Read_String(key + "Text\\", "d"), "t");
    EXPECT_EQ(Read_String(key + "Empty", "d", true), "d");
    EXPECT_EQ(Read_String(key + "Number", "d", true), "d");
    EXPECT_EQ(Read_DWORD(key + "Number", 7), 5U);
    EXPECT_EQ(Read_DWORD(key + "Text", 7), 0U);
    EXPECT_EQ(Read_DWORD(key + "Bad", 7), 0U);
    EXPECT_EQ(Read_String(key + "None", ""), "");
    EXPECT_EQ(Read_DWORD(key + "None", 0), 0U);
    const std::string before = settings.text();
    EXPECT_TRUE(before.ends_with("Bad=what\n")) << "nothing written";

    EXPECT_EQ(Read_DWORD(key + "New", 7), 7U);
    EXPECT_TRUE(Read_Boolean(key + "On", true));
    EXPECT_EQ(Read_DWORD(key + "Zero", 0, true), 0U);
    EXPECT_EQ(Read_String(key + "Name", "n"), "n");
    EXPECT_EQ(settings.text(), before + "New=7\nOn=1\nZero=0\nName=\"n\"\n");
}

TEST(RegistryKey, AnswersTheDefaultsOfSettingsThatCannotBeRead) {
    const TemporaryDirectory directory;
    const std::string unreadable = directory / "settings"; // a directory cannot be read as a settings file
    std::filesystem::create_directory(unreadable);
    platform::settings().use_file(unreadable);
    EXPECT_EQ(Read_DWORD(key + "Number", 7), 7U);
    EXPECT_EQ(Read_String(key + "Text", "d"), "d");
    EXPECT_FALSE(Key_Exists(key));
    EXPECT_NE(Write_DWORD(key + "Number", 8), 0);
    EXPECT_TRUE(std::filesystem::is_empty(unreadable));
}

TEST(RegistryKey, ListsAndChangesKeys) {
    const TestSettings settings;
    EXPECT_EQ(Write_String_Result(key + "B", "text"), 0);
    EXPECT_EQ(Write_Boolean(key + "A", true), 0);
    const std::vector<std::uint8_t> bytes = {1, 0, 255};
    EXPECT_EQ(Write_Binary(key + "Sub\\C", bytes), 0);
    EXPECT_EQ(Read_Binary(key + "Sub\\C"), bytes);
    EXPECT_EQ(Read_Binary(key + "B"), std::nullopt);

    EXPECT_EQ(Count_Entries(key), (EntryCounts{1, 2}));
    EXPECT_EQ(Enum_Key(key, 0), "Sub");
    EXPECT_EQ(Enum_Key(key, 1), "");
    EXPECT_EQ(Enum_Key(key, -1), "");
    EXPECT_EQ(Enum_Value(key, 0, false) + Enum_Value(key, 0, true), "BS");
    EXPECT_EQ(Enum_Value(key, 1, false) + Enum_Value(key, 1, true), "AN");
    EXPECT_EQ(Enum_Value(key + "Sub", 0, true), "B");

    EXPECT_TRUE(Copy_Key(key, "HKEY_USERS\\Y"));
    EXPECT_NE(Delete_Key(key), 0);
    EXPECT_EQ(Delete_Value(key + "A"), 0);
    EXPECT_EQ(Delete_Tree(key), 0);
    EXPECT_FALSE(Key_Exists(key));
    EXPECT_EQ(Read_Binary("HKEY_USERS\\Y\\Sub\\C"), bytes);

    Failure_Report_Hook = [](std::string_view text) { reported = text; };
    Write_String(key + "A", "two\nlines");
    Failure_Report_Hook = nullptr;
    EXPECT_EQ(reported, "SET " + key + "A := two\nlines FAILED with error code =  22");
}

TEST(RegistryKey, KnowsItsRoots) {
    for (const std::string path :
         {"HKLM\\Software\\X\\Y", "hkey_local_machine\\Software\\X", "HKEY_LOCAL_MACHINE\\Y", "", "X"}) {
        EXPECT_THROW(Read_String(path, ""), INVLID_REGISTRY_PATH) << path;
        EXPECT_THROW(Write_DWORD(path, 1), INVLID_REGISTRY_PATH) << path;
    }
    EXPECT_THROW(Key_Exists("HKEY_LOCAL_MACHINE\\"), INVLID_REGISTRY_PATH);
}

TEST(RegistryKey, FindsTheInstallation) {
    std::string own = platform::own_path();
    own.erase(own.rfind('/'));
    const std::string cut_short = own.substr(0, own.size() - 1);
    for (char& c : own) c = static_cast<char>(std::toupper(c));
    const auto installed = [](const std::string& directory, const std::string& base) {
        return "[" + product + "Norda\\Installed\\" + directory + "]\nBase=\"" + base + "\"\n";
    };
    struct Case {
        std::string settings, base, per_user, copied_from;
    };
    for (const Case& c : std::vector<Case>{
             {"", "NordaV70", "NordaV70", ""},
             {"[" + product + "NordaV50]\n[" + product + "NordaV55]\n", "NordaV55", "NordaV70", ""},
             {"[" + user + "NordaV55]\nWho=\"55\"\n[" + user + "NordaV50]\nWho=\"50\"\n", "NordaV70", "NordaV70", "55"},
             {"[" + user + "NordaV50]\nWho=\"50\"\n", "NordaV70", "NordaV70", "50"},
             {"[" + user + "NordaV70]\nWho=\"70\"\n[" + user + "NordaV50]\nWho=\"50\"\n", "NordaV70", "NordaV70", "70"},
             {installed(cut_short, "Wrong") + installed(own, "Mine") + "[" + user + "NordaV50]\nWho=\"50\"\n", "Mine", "Mine",
              ""}}) {
        SCOPED_TRACE(c.settings);
        const TestSettings settings(c.settings);
        EXPECT_EQ(Base_Key(), product + c.base + "\\");
        EXPECT_EQ(Per_User_Key(), user + c.per_user + "\\");
        EXPECT_EQ(Read_String(user + "NordaV70\\Who", ""), c.copied_from);
    }
    Select_Version("Other");
    EXPECT_EQ(Base_Key(), product + "Other\\");
    EXPECT_EQ(Per_User_Key(), user + "Mine\\");
}

TEST(RegistryKey, NamesTheDirectories) {
    const TemporaryDirectory directory;
    ASSERT_EQ(setenv("QLN_TEST_ROOT", directory.path().c_str(), 1), 0);
    const TestSettings settings(std::string(TestSettings::installation) +
                                "InstallDir=\"%QLN_TEST_ROOT%\\norda\\\"\nApplDir=\"%QLN_TEST_ROOT%\\a\\b\"\n");
    EXPECT_EQ(Get_Install_Dir(), directory.path() + "\\norda");
    EXPECT_EQ(Get_Bin_Dir(), directory.path() + "\\norda\\bin\\");
    EXPECT_EQ(Get_Protdll_Dir(), directory.path() + "\\norda\\protdll\\");
    EXPECT_EQ(Get_Resdll_Dir(), directory.path() + "\\norda\\resdll\\");
    EXPECT_EQ(Get_Appl_Dir(), directory.path() + "\\a\\b");
    EXPECT_TRUE(std::filesystem::is_directory(directory / "a/b"));

    Set_Last_User_Logon_Name("eva");
    Set_Last_User_Logon_Domain("plant");
    Set_Last_User_Auth_Method("own");
    EXPECT_EQ(Get_Last_User_Logon_Name() + Get_Last_User_Logon_Domain() + Get_Last_User_Auth_Method(), "evaplantown");
    EXPECT_TRUE(Key_Exists(user + "NordaV70"));
}

TEST(RegistryKey, ServesManyThreadsAtOnce) {
    const TestSettings settings("[" + product + "NordaV55]\n");
    std::vector<platform::Thread> threads;
    for (std::uint32_t i = 0; i < 6; ++i) {
        threads.emplace_back("settings", 0, [i] {
            const std::string own = Base_Key() + "V" + std::to_string(i);
            for (std::uint32_t n = 1; n <= 10; ++n) {
                EXPECT_EQ(Write_DWORD(own, n), 0);
                EXPECT_EQ(Read_DWORD(own, 0), n);
                EXPECT_EQ(Read_DWORD(Base_Key() + "Shared", 3), 3U);
            }
        });
    }
    for (auto& thread : threads) thread.join();
    EXPECT_EQ(Count_Entries(product + "NordaV55"), (EntryCounts{0, 7}));
}
