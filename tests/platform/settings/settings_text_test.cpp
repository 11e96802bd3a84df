#include "platform/settings/settings_text.h"

#include <gtest/gtest.h>

#include <cerrno>

using platform::SettingData;
using platform::SettingsText;
using Bytes = std::vector<std::uint8_t>;

namespace {

const std::string edited = "\xEF\xBB\xBF[HKEY_LOCAL_MACHINE\\Software\\X]\r\n"
                           "  # Log_Dir=\"old\"\n"
                           "Log_Dir = \"C:\\a \"b\"\\\" \r\n"
                           "log_dir=\"second\"\n"
                           "Size=4294967295\n"
                           "Too large=4294967296\n"
                           "Stamp=hex:00fF2A\n"
                           "Half=hex:00F\n"
                           "Open=\"\n"
                           "no value at all\n"
                           "[HKEY_LOCAL_MACHINE\\Software\\Broken\n"
                           "Size=1\n"
                           "[hkey_local_machine\\SOFTWARE\\x\\Installed\\/opt/one]\n"
                           "Base=\"One\"";

} // namespace

TEST(SettingsText, ReadsWhatPeopleWrite) {
    const auto root = SettingsText(edited).tree();
    const auto* key = root.find("HKEY_LOCAL_MACHINE\\software\\X");
    ASSERT_TRUE(key);
    const std::vector<std::pair<std::string, SettingData>> expected = {
        {"Log_Dir", "C:\\a \"b\"\\"},    {"Size", 4294967295U}, {"Too large", {}},
        {"Stamp", Bytes{0, 0xFF, 0x2A}}, {"Half", {}},          {"Open", {}}};
    ASSERT_EQ(key->values.size(), expected.size());
    for (std::size_t i = 0; i < expected.size(); ++i) {
        EXPECT_EQ(key->values[i].name, expected[i].first);
        EXPECT_EQ(key->values[i].data, expected[i].second) << expected[i].first;
    }
    ASSERT_TRUE(key->find("installed\\/opt/one"));
    EXPECT_EQ(key->find("Installed\\/opt/one")->find_value("BASE")->data, SettingData("One"));
    EXPECT_EQ(root.find("HKEY_LOCAL_MACHINE")->keys.at("software").keys.size(), 1U);
}

TEST(SettingsText, ChangesOnlyItsOwnLines) {
    const std::string key = "HKEY_LOCAL_MACHINE\\Software\\X";
    SettingsText text("# top\n[" + key + "]\nnobody reads this\nA=1\n# about B\nB=2\n\n# end");
    EXPECT_EQ(text.write(key, {"a", "x"}), 0);
    EXPECT_EQ(text.write(key, {"C", Bytes{1, 0xAB}}), 0);
    EXPECT_EQ(text.delete_value(key + "\\", "b"), 0);
    EXPECT_EQ(text.delete_value(key, "b"), ENOENT);
    EXPECT_EQ(text.write(key + "\\New", {"D", 7U}), 0);
    EXPECT_EQ(text.text(),
              "# top\n[" + key + "]\nnobody reads this\na=\"x\"\n# about B\nC=hex:01AB\n\n# end\n\n[" + key + "\\New]\nD=7\n");
}

TEST(SettingsText, RefusesWhatALineCannotHold) {
    SettingsText text("[K]\nA=1\n");
    const std::vector<platform::Setting> refused = {{"A", "two\nlines"}, {"A", "x\r"}, {"A", std::string("\0", 1)},
                                                    {"A", {}},           {"a=b", "x"}, {" A", "x"},
                                                    {"#A", "x"},         {"[A", "x"}};
    for (const auto& setting : refused) EXPECT_EQ(text.write("K", setting), EINVAL) << setting.name;
    EXPECT_EQ(text.write("K\nL", {"A", "x"}), EINVAL);
    EXPECT_EQ(text.create_key("K\nL"), EINVAL);
    EXPECT_EQ(text.text(), "[K]\nA=1\n");
}

TEST(SettingsText, CopiesAndDeletesKeys) {
    SettingsText text("[R\\Old]\nA=1\nBad=?\n[R\\Old\\Sub]\nB=\"b\"\n[R\\New]\nA=2\nC=3\n");
    EXPECT_EQ(text.copy_key("R\\None", "R\\New"), ENOENT);
    EXPECT_EQ(text.copy_key("R\\Old", "R\\New"), 0);
    EXPECT_EQ(text.delete_key("R\\Old", false), ENOTEMPTY);
    EXPECT_EQ(text.delete_key("R\\Old", true), 0);
    EXPECT_EQ(text.delete_key("R\\Old", true), ENOENT);
    EXPECT_EQ(text.text(), "[R\\New]\nA=1\nC=3\n\n[R\\New\\Sub]\nB=\"b\"\n");

    EXPECT_EQ(text.delete_key("R\\New", true), 0);
    EXPECT_TRUE(text.tree().find("R")) << "the key above stays";
}

TEST(SettingsText, NamesItsMistakesButNoValue) {
    const platform::SettingsText text("\xEF\xBB\xBF# comment\nEarly=1\n[K]\nSize=1 # MB\nDir=/secret\n\r\nGood=1\nsecret\n"
                                      "[Other]\nGood=2\n[k]\nGOOD=\"secret\"\n[Open\n");
    std::vector<std::string> found;
    for (const auto& mistake : text.mistakes()) found.push_back(std::to_string(mistake.line) + " " + mistake.text);
    const std::string unreadable = " cannot be read; it is no text in quotes, number or bytes";
    EXPECT_EQ(found, (std::vector<std::string>{"2 Early stands below no key", "4 the value of Size" + unreadable,
                                               "5 the value of Dir" + unreadable, "8 the line cannot be read",
                                               "12 GOOD is repeated; line 7 counts", "13 the line cannot be read"}));
}
