#include "console/texts/language_files.h"

#include <gtest/gtest.h>

#include "console/texts/text_container_data.h"
#include "tests/support/temporary_directory.h"

using namespace textcontainer;
using namespace std::string_literals;

namespace {

std::string count(char number) { return number + "\0\0\0"s; }
std::string text(const std::string& bytes) { return count(1) + count(static_cast<char>(bytes.size())) + bytes; }

const std::string header = count(12) + count(0) + "\2";                                             // English
const std::string sections = text("errors") + count(2) +                                            //
                             "\1" + count(1) + text("lost") + text("") + text("Spojení ztraceno") + //
                             "\2" + count(2) + text("lost") + text("EQLN00042") + text("Lost") + text("late") + text("") +
                             text("Late") + text("menu") + count(1) + "\2" + count(1) + text("end") + text("") + text("End");

struct LanguageFiles : testing::Test {
    ~LanguageFiles() override {
        Clear();
        contents().loaded = false;
        contents().current_language = contents().file_language = LANGUAGE::SLOVAK;
    }
    void load(const std::string& bytes) const { Load_Language_File(directory.file("texts", bytes)); }

    const TemporaryDirectory directory;
};

} // namespace

TEST_F(LanguageFiles, AreLoadedSavedAndExported) {
    load(header + sections);
    EXPECT_EQ(Get_Text("LATE", "errors") + Get_Text_By_Index("EQLN00042"), "LateLost");
    EXPECT_EQ(Get_Text_In_Language("lost", "errors", LANGUAGE::CZECH), "Spojení ztraceno");

    testing::internal::CaptureStdout();
    Save_Language_File(directory / "saved");
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "TextsNr =  1\n");
    EXPECT_EQ(content_of(directory / "saved"), header + sections);

    Export_Indexed_Texts(directory / "list", LANGUAGE::ENGLISH);
    EXPECT_EQ(content_of(directory / "list"), "\r\n[errors]\r\nlost;EQLN00042;Lost\r\n");
    Export_Indexed_Texts(directory / "list", LANGUAGE::CZECH);
    EXPECT_EQ(content_of(directory / "list"), "");
}

TEST_F(LanguageFiles, CountTheBytesOfATextFromOne) {
    const std::string before = header + text("s") + count(1) + "\2" + count(1);
    const std::string empty = count(0) + "\xFF\xFF\xFF\xFF"; // from 0 to -1
    load(before + text("a") + empty + text("A"));
    EXPECT_EQ(Get_Text("a", "s"), "A");
    EXPECT_THROW(load(before + count(0) + count(0) + "b" + text("") + text("B")), errors::RANGE_ERROR);
}

TEST_F(LanguageFiles, MayEndAnywhereBehindTheirHeader) {
    EXPECT_THROW(load(header.substr(0, 8)), errors::END_ERROR);
    EXPECT_THROW(load(header + text("a") + "\xFF\xFF\xFF\xFF"), errors::RANGE_ERROR);
    EXPECT_THROW(load(header + text("a") + count(1) + "\6"), errors::RANGE_ERROR);
    EXPECT_THROW(load(header + text("a") + count(1) + "\2" + count(1) + text("k") + text("wrong") + text("")), ERRINDEXERROR);
    EXPECT_FALSE(contents().loaded);

    load(header + sections.substr(0, sections.size() - 1));
    EXPECT_TRUE(contents().loaded);
    EXPECT_TRUE(Text_Exists("late", "errors"));
    EXPECT_FALSE(Text_Exists("end", "menu"));
}

// Without the fixture: the process that ends here would leave the fixture's directory behind.
TEST(LanguageFilesDeathTest, AMissingOneEndsTheProcess) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(Load_Language_File("/no/such"), testing::ExitedWithCode(1),
                "TextContainer Error: Missing language file /no/such");
}
