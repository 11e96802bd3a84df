#include "values/application_data.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "tests/support/temporary_directory.h"
#include "tests/support/written_lines.h"

namespace {

// Reads a document, and checks the resulting settings and the lines on the console.
class AppData : public testing::Test {
protected:
    appdata::TAPPDATA read(std::string_view document) {
        appdata::Read_Application_Data(document);
        lines = console.take();
        return appdata::Get_Application_Data();
    }

    WrittenLines console;
    std::vector<std::string> lines;
};

constexpr std::string_view complete =
    "\xEF\xBB\xBF<?xml version='1.0' encoding='windows-1250'?>"
    "<a><Days><x><Start Hour=' 6 ' Min='+30'/></x><Start Hour='x' Min=''/>"
    "<End StrongInequality=' True ' dynamGraph='FALSE' Hour='22' Min='15'/></Days>"
    "<Start Hour='1' Min='1'/>"
    "<TimeZone useServerTimeZone='true' timeZoneOffset='3600'/>"
    "<Colors MandatoryColor='255' ConditionalColor='-1'/><Support Address='&lt;Ko\xC5\xA1ice&gt;'/></a>";

TEST_F(AppData, ADocumentReplacesWhatItHas) {
    const appdata::TAPPDATA before = read("<a/>");
    EXPECT_EQ(before, appdata::TAPPDATA());
    const appdata::TAPPDATA data = read(complete);
    EXPECT_TRUE(lines.empty());
    const appdata::TAPPDATA expected{true, 6, 30, 22, 15, false, true, 3600, 0, 255, -1, "<Ko\xC5\xA1ice>"};
    EXPECT_EQ(data, expected);
    EXPECT_EQ(read("<a><Other/></a>"), expected);

    // A text that is not valid UTF-8 is read as Windows-1250.
    EXPECT_EQ(read("<Support Address='Ko\x9Aice'/>").Address, "Ko\xC5\xA1ice");
    EXPECT_EQ(read("<Support/>").Address, "");
}

TEST_F(AppData, AFaultKeepsEarlierSettings) {
    const appdata::TAPPDATA before = read(complete);
    for (const char* broken : {"", "<a><Support Address='x'/>", "<Days><Start Hour='' Min='1'/><End/></Days>",
                               "<Days><Start Hour='1 2' Min='1'/></Days>", "<Days><Start Hour='2147483648' Min='1'/></Days>",
                               "<Days><End StrongInequality='1'/></Days>"}) {
        EXPECT_EQ(read(broken), before) << broken;
        ASSERT_EQ(lines.size(), 6u) << broken;
        EXPECT_EQ(lines[0], "E " + std::string(49, '-'));
        EXPECT_EQ(lines[1], "E AppData: error reading XML data.");
        EXPECT_EQ(lines[2], "E           Exception name = RANGE_ERROR");
        EXPECT_EQ(lines[5], lines[0]);
        for (const std::string& line : lines) EXPECT_EQ(line.find('\n'), std::string::npos) << line;
    }

    appdata::TAPPDATA expected = before;
    expected.StrongInequality = false; // was read before the error
    EXPECT_EQ(read("<a><Days><End StrongInequality='False' dynamGraph='no' Hour='1' Min='1'/></Days>"
                   "<Support Address='x'/></a>"),
              expected);
}

TEST_F(AppData, NothingOutsideTheDocumentIsRead) {
    const TemporaryDirectory directory;
    const std::string file = directory.file("entity", "<Support Address='from a file'/>");
    const std::string entity = "<!DOCTYPE a [<!ENTITY e SYSTEM '" + file + "'>]>";
    const std::string address = read("<Support Address='known'/>").Address;
    EXPECT_EQ(read(entity + "<a>&e;</a>").Address, address);
    EXPECT_EQ(read(entity + "<Support Address='&e;'/>").Address, address);
    EXPECT_EQ(lines.size(), 6u); // this kind of entity is not allowed in an attribute

    // Entities that contain other entities would produce a text of several gigabytes.
    std::string growing = "<!DOCTYPE a [<!ENTITY e0 'eeeeeeeeee'>";
    for (int i = 1; i < 10; ++i) {
        growing += "<!ENTITY e" + std::to_string(i) + " '";
        for (int n = 0; n < 10; ++n) growing += "&e" + std::to_string(i - 1) + ";";
        growing += "'>";
    }
    EXPECT_EQ(read(growing + "]><Support Address='&e9;'/>").Address, address);

    // Many references to one long entity would do the same, and the parser itself has no limit for them.
    std::string wide = "<!DOCTYPE a [<!ENTITY e '" + std::string(50'000, 'x') + "'>]><a><Support Address='";
    for (int n = 0; n < 20'000; ++n) wide += "&e;";
    for (const std::string& document : {std::string("<!DOCTYPE a [<!ENTITY e 'x'>]><a><Support Address='1&e;"), wide}) {
        ASSERT_EQ(read(document + "'/></a>").Address, address);
        EXPECT_EQ(lines.size(), 6u);
    }
    EXPECT_EQ(read("<!DOCTYPE a [<!ENTITY e 'x'>]><Support Address='&lt;&amp;&#269;'/>").Address, "<&\xC4\x8D");
}

} // namespace
