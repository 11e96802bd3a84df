#include "console/texts/text_container.h"

#include <gtest/gtest.h>

#include <vector>

#include "console/texts/text_container_data.h"
#include "process/identity/process_kind.h"
#include "tests/support/written_lines.h"

using namespace textcontainer;

namespace {

class TextContainer : public testing::Test {
protected:
    TextContainer() {
        prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON;
        contents().current_language = LANGUAGE::SLOVAK;
        Begin_Section("Menu");
        Add_Text(LANGUAGE::SLOVAK, "Open", ERROR_INDEX{'E', "QLN", 7}, "Otvor %1 a %1");
        Add_Text(LANGUAGE::SLOVAK, "close", {}, "Zavri");
        Add_Text(LANGUAGE::ENGLISH, "open", ERROR_INDEX{'E', "QLN", 7}, "Open");
    }
    ~TextContainer() {
        Clear();
        Select_Section("");
        contents().loaded = false;
    }

    const WrittenLines written_;
};

} // namespace

TEST_F(TextContainer, FindsTextsByKeyAndByIndex) {
    EXPECT_EQ(Get_Text("OPEN", "MENU", "x"), "Otvor x a x");
    EXPECT_EQ(Get_Text_UTF32(U"open"), "Otvor %1 a %1");
    EXPECT_EQ(Get_Text_By_Index("EQLN00007", "x"), "Otvor x a x");
    EXPECT_EQ(Get_Text_By_Index("eqln00007"), "?ErrMsg: eqln00007");
    EXPECT_TRUE(Text_Exists("Close", "menu"));
    EXPECT_EQ(Text_Count("menu"), 2);

    EXPECT_EQ(Get_Text_In_Language("open", "menu", LANGUAGE::RUSSIAN), "Open"); // only kind 2 has this language
    EXPECT_FALSE(Text_Exists("close", "menu"));
    EXPECT_EQ(Text_Count("menu"), 1);
    EXPECT_THROW(Get_Text_In_Language("open", "menu", LANGUAGE{6}), errors::RANGE_ERROR);
}

TEST_F(TextContainer, WarnsOnlyAfterALoad) {
    EXPECT_EQ(Get_Text("Save", "Menu"), "..!?");
    EXPECT_TRUE(written_.take().empty());
    contents().loaded = true;
    EXPECT_EQ(Get_Text("Save", "Menu"), "..!?");
    EXPECT_EQ(Get_Text("Save", "File"), "..!?");
    EXPECT_EQ(Get_Text_In_Language("Save", "Menu", LANGUAGE::CZECH), "..!?");
    EXPECT_EQ(written_.take(), (std::vector<std::string>{
                                   "W TextContainer: String: \"Save\" not found in section: \"menu\".",
                                   "W TextContainer: Section: \"file\" for string: \"Save\" not found.",
                                   "W TextContainer: Current language: CZECH is not supported.",
                               }));
}

TEST_F(TextContainer, WalksTheSelectedSection) {
    ASSERT_TRUE(Select_Section(U"MENU"));
    for (const char* text : {"Otvor %1 a %1", "Zavri", "?S: menu, GetNext", "?S: menu, GetNext"}) EXPECT_EQ(Next_Text(), text);
    ASSERT_TRUE(Select_Section("menu"));
    contents().current_language = LANGUAGE::CZECH;
    EXPECT_EQ(Next_Text(), "? Current language not supported.");
    EXPECT_FALSE(Select_Section("file"));
    EXPECT_EQ(Get_Text("open"), "..!?");
}

TEST(ErrorIndex, ReadsAndWritesItsText) {
    EXPECT_EQ(Parse_Error_Index("EQLN7"), (ERROR_INDEX{'E', "QLN", 7}));
    EXPECT_EQ(Error_Index_Image(Parse_Error_Index("WKNL 7 ")), "WKNL00007");
    EXPECT_EQ(Error_Index_Image({'I', "K19", 1234567}), "IK191234567");
    for (const char* text : {"", "EQLN", "XQLN7", "eQLN7", "Eqln7", "EABC7", "EQLN-7", "EQLN7x", "EQLN "}) {
        EXPECT_THROW(Parse_Error_Index(text), ERRINDEXERROR) << text;
    }
}

TEST(TextContainerDeathTest, ContradictionsEndTheProcess) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    struct Case {
        void (*build)();
        int exit_code;
    };
    const Case cases[] = {
        {[] { Begin_Section("MENU"); }, 1},
        {[] {
             Clear();
             Add_Text(LANGUAGE::CZECH, "open", {}, "");
         },
         2},
        {[] {
             Select_Section("none");
             Add_Text(LANGUAGE::CZECH, "open", {}, "");
         },
         1},
        {[] { Add_Text(LANGUAGE::CZECH, "OPEN", {}, ""); }, 1},
        {[] {
             Add_Text(LANGUAGE::CZECH, "close", ERROR_INDEX{'E', "QLN", 7}, "");
         },
         3},
    };
    for (const Case& test : cases) {
        EXPECT_EXIT(
            {
                Begin_Section("Global");
                Begin_Section("GLOBAL");
                Begin_Section("menu");
                Add_Text(LANGUAGE::CZECH, "open", ERROR_INDEX{'E', "QLN", 7}, "");
                Add_Text(LANGUAGE::SLOVAK, "open", ERROR_INDEX{'E', "QLN", 7}, "");
                test.build();
            },
            testing::ExitedWithCode(test.exit_code), "")
            << &test - cases;
    }
}
