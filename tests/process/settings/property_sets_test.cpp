#include "process/settings/property_sets.h"

#include <gtest/gtest.h>

#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/integer_literal.h"
#include "process/settings/property_files.h"
#include "tests/support/temporary_directory.h"

using namespace propdata2;

TEST(IntegerLiteral, ReadsWhatPeopleWrite) {
    using Number = std::optional<std::int32_t>;
    const struct {
        std::string_view text;
        Number at_start;
        Number whole;
    } cases[] = {
        {" \t3119 ", 3119, 3119},
        {"+7", 7, 7},
        {"-2147483648", INT32_MIN, INT32_MIN},
        {"2147483648", {}, {}},
        {"99999999999999999999999", {}, {}},
        {"3120x", 3120, {}},
        {"0x10", 0, {}},
        {"1_000", 1000, 1000},
        {"1__0", 1, {}},
        {"16#fF#", 255, 255},
        {"2#101#E3", 40, 40},
        {"16#10", 16, {}},
        {"17#10#", 17, {}},
        {"2#12#", 2, {}},
        {"12E2 words", 1200, {}},
        {"12E", 12, {}},
        {"1E10", {}, {}},
        {"0E999999999", 0, 0},
        {"", {}, {}},
        {"- 1", {}, {}},
        {"x", {}, {}},
    };
    for (const auto& [text, at_start, whole] : cases) {
        EXPECT_EQ(integer_literal::at_start(text), at_start) << text;
        EXPECT_EQ(integer_literal::whole(text), whole) << text;
    }
}

TEST(PropData2, KeepsThePropertyUnderItsFirstSpelling) {
    TPROPDATA set;
    Set_String(set, " Timeout ", " 30 ");
    EXPECT_EQ(Image(set), "Timeout=30");
    Set_String(set, "TIMEOUT", " 45");
    EXPECT_EQ(Image(set), "Timeout= 45");
    EXPECT_EQ(Find_Integer(set, "timeout"), 45);

    Set_String(set, "", "nothing");
    EXPECT_FALSE(Contains(set, ""));
    Set_String(set, "   ", "blank");
    EXPECT_EQ(Get_String(set, ""), "blank");

    Remove(set, "absent");
    Remove(set, "timeOut");
    EXPECT_EQ(set.Count(), 1);
    EXPECT_THROW(Get_String(set, "Timeout"), E_KEY_NOT_FOUND);
}

TEST(PropData2, ReadsTypedValues) {
    TPROPDATA set;
    Set_Integer(set, "number", -5);
    Set_Boolean(set, "yes", true);
    Load_Text(set, "no=fAlse\none=1\nzero=0\nother=on\nbad=x\xC5\xBE");
    EXPECT_EQ(Get_Integer(set, "Number"), -5);
    EXPECT_TRUE(Get_Boolean(set, "yes"));
    EXPECT_FALSE(Get_Boolean(set, "no"));
    EXPECT_TRUE(Get_Boolean(set, "one"));
    EXPECT_FALSE(Get_Boolean(set, "zero"));
    EXPECT_EQ(Find_Boolean(set, "other"), std::nullopt);
    EXPECT_THROW(Get_Boolean(set, "absent"), E_KEY_NOT_FOUND);
    EXPECT_THROW(Get_Integer(set, "bad"), E_KEY_NOT_FOUND);
}

TEST(PropData2, ReadsTexts) {
    TPROPDATA set;
    Load_Text(set, "a=1\r\n B = two words \r\nc\r\n=skip\r\nd=x=y\r\ne=1\\n2\\\\\\\xC5\xBE\\");
    EXPECT_EQ(set.Count(), 5);
    EXPECT_EQ(Get_String(set, "A"), "1");
    EXPECT_EQ(Get_String(set, "b"), "two words");
    EXPECT_EQ(Get_String(set, "c"), "");
    EXPECT_EQ(Get_String(set, "d"), "x=y");
    EXPECT_EQ(Get_String(set, "e"), "1\n2\\");

    Load_Text(set, "B=new\nlast");
    EXPECT_EQ(Get_String(set, "b"), "new");
    EXPECT_TRUE(Contains(set, "last"));

    EXPECT_THROW(Load_Text(set, "good=1\nbad=\xFF\nlater=1"), krvu::sfutf8::INVALID_UTFENCODING);
    EXPECT_TRUE(Contains(set, "good"));
    EXPECT_FALSE(Contains(set, "bad"));
}

TEST(PropData2, WritesTextsThatReadBack) {
    TPROPDATA set;
    Set_String(set, "b", "x\r\ny\\z\n\n");
    Set_String(set, "A", "");
    EXPECT_EQ(Image(set), "A=\r\nb=x\\ny\\\\z\\n\\n");
    TPROPDATA copy;
    Load_Text(copy, Image(set));
    EXPECT_EQ(Get_String(copy, "b"), "x\ny\\z\n\n");
}

TEST(PropIo2, ReadsAndWritesFiles) {
    const TemporaryDirectory directory;
    const std::string plain = directory.file("plain", "Port = 3119\nconnect_params=/S srv /TP");
    EXPECT_EQ(Get_String(propio2::Read_File(plain), "CONNECT_PARAMS"), "/S srv /TP");
    const std::string wide = directory.file("wide", {"\xFF\xFE"
                                                     "a\0=\0"
                                                     "1\0",
                                                     8});
    EXPECT_EQ(Image(propio2::Read_File(wide)), "a=1");
    EXPECT_THROW(propio2::Read_File(directory / "absent"), propio2::E_IO_ERROR);
    EXPECT_EQ(propio2::Read_File_Or_Empty(directory / "absent").Count(), 0);

    TPROPDATA set;
    Set_String(set, "b", "\xC3\xA9");
    Set_String(set, "A", "");
    propio2::Write_File(set, directory / "new/deep/file");
    EXPECT_EQ(content_of(directory / "new/deep/file"), "A\r\nb = \xE9\r\n");
    EXPECT_THROW(propio2::Write_File(set, directory / "new/deep"), propio2::E_IO_ERROR);
    EXPECT_THROW(propio2::Write_File(set, plain + "/below/file"), propio2::E_IO_ERROR);
}
