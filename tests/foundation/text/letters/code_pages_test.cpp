#include "foundation/text/letters/code_pages.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"

using namespace charencoding;
using namespace krvu::sfutf8;
using enum ENCODING;

namespace {

int conversion_reports = 0;

// Reports an invalid text. As the console does, this reads the text in the default encoding.
void report(const Text& text, std::int64_t) {
    ++conversion_reports;
    From_Encoded(text, Default_Encoding());
}

struct Encodings : testing::Test {
    void SetUp() override {
        conversion_reports = 0;
        set_error_hook(report);
    }
    void TearDown() override {
        set_error_hook(nullptr);
        EXPECT_TRUE(Set_Default_Encoding(WINDOWS_1250));
        Set_Replacement_Byte('?');
    }
};

} // namespace

TEST_F(Encodings, CodePages) {
    const struct {
        ENCODING encoding;
        std::string_view bytes, utf8, back;
    } cases[] = {
        {WINDOWS_1250, "a\x80z", "a\xE2\x82\xACz", "a\x80z"},
        {WINDOWS_1250, "\x81\x83\x98", "\xEF\xBF\xBD\xEF\xBF\xBD\xEF\xBF\xBD",
         "\x81\x81\x81"}, // not a character: becomes the lowest such byte
        {WINDOWS_1250, "\x8E\xE8\xFF", "\xC5\xBD\xC4\x8D\xCB\x99", "\x8E\xE8\xFF"},
        {WINDOWS_1251, "\x80\xC0\xFF", "\xD0\x82\xD0\x90\xD1\x8F", "\x80\xC0\xFF"},
        {WINDOWS_1252, "\x80\x9F\xE9", "\xE2\x82\xAC\xC5\xB8\xC3\xA9", "\x80\x9F\xE9"},
        {KZ_1048, "\x80\x8D\xBF", "\xD0\x82\xD2\x9A\xD2\xAF", "\x80\x8D\xBF"},
        {ISO_8859_1, "\x80\xFF", "\xC2\x80\xC3\xBF", "\x80\xFF"},
        {BINARY, "\x80\xFF", "\xC2\x80\xC3\xBF", "\x80\xFF"},
        {WINDOWS_1251, "", "", ""},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(From_Encoded(row.bytes, row.encoding), row.utf8);
        EXPECT_EQ(To_Encoded(row.utf8, row.encoding), row.back);
    }
    EXPECT_EQ(To_Encoded("1\xE2\x82\xAC", ISO_8859_1), "1?");
    Set_Replacement_Byte('_');
    EXPECT_EQ(To_Encoded("1\xEF\xBF\xBD", ISO_8859_1), "1_");
    EXPECT_THROW(From_Encoded("", UTF_16LE), errors::PROGRAM_ERROR);
    EXPECT_THROW(To_Encoded("", UTF_16BE), errors::PROGRAM_ERROR);
    EXPECT_THROW(From_Encoded("", ENCODING{9}), errors::RANGE_ERROR);
    EXPECT_THROW(To_Encoded("\xFF", ISO_8859_1), INVALID_UTFENCODING);
}

TEST_F(Encodings, TextThatOnlyClaimsToBeUtf8IsReadAsWindows1250) {
    EXPECT_TRUE(Set_Default_Encoding(WINDOWS_1251));
    EXPECT_EQ(From_Encoded("\xC3\xA9", UTF_8), "\xC3\xA9");
    EXPECT_EQ(conversion_reports, 0);
    EXPECT_EQ(From_Encoded("\xE9", UTF_8), "\xC3\xA9");
    EXPECT_EQ(conversion_reports, 1);
    EXPECT_EQ(New_From_Encoded("\xE9", UTF_8), "\xE9");
    EXPECT_EQ(From_Encoded_Until_NUL(std::string_view("\xE9\0x", 3), UTF_8), "\xC3\xA9");
    EXPECT_EQ(Concat_Default_Encoded("A", "\xC0"), "A\xD0\x90");
}

TEST_F(Encodings, OneReportForOneBadByte) {
    EXPECT_TRUE(Set_Default_Encoding(UTF_8));
    EXPECT_THROW(To_UTF32("ab\xFF"), INVALID_UTFENCODING);
    EXPECT_EQ(conversion_reports, 1);
    EXPECT_EQ(From_Encoded("\xE9", UTF_8), "\xC3\xA9");
    EXPECT_EQ(conversion_reports, 2);
    EXPECT_EQ(utils::From_C_Array(std::string_view("\xE9\0", 2)), "\xC3\xA9");
    EXPECT_EQ(conversion_reports, 3);
    EXPECT_THROW(utils::Check_Valid("\xE9"), INVALID_UTFENCODING);
    EXPECT_EQ(conversion_reports, 4);
}

TEST_F(Encodings, DefaultEncodingIsOneOf8BitText) {
    for (const ENCODING refused : {UTF_16BE, UTF_16LE, ENCODING{9}, ENCODING{255}}) {
        EXPECT_FALSE(Set_Default_Encoding(refused));
        EXPECT_EQ(Default_Encoding(), WINDOWS_1250);
    }
    EXPECT_TRUE(Set_Default_Encoding(BINARY));
    EXPECT_EQ(Default_Encoding(), BINARY);
}

TEST(OutputEncodings, KeepTheirEncodingAndMark) {
    for (const ENCODING encoding : enumeration::values<ENCODING>()) {
        const OUTPUT_ENCODING output = Encoding_To_Output(encoding);
        EXPECT_EQ(enumeration::image(output), "OCE" + std::string(enumeration::image(encoding)));
        EXPECT_EQ(Output_To_Encoding(output), encoding);
        EXPECT_EQ(Output_BOM(output), BOM_KIND::OBNONE);
    }
    for (const EIGHT_BIT_ENCODING encoding : enumeration::values<EIGHT_BIT_ENCODING>()) {
        EXPECT_EQ(enumeration::image(encoding), "EA_" + std::string(enumeration::image(Eight_Bit_To_Encoding(encoding))));
    }
    EXPECT_EQ(Output_BOM(OUTPUT_ENCODING::OCEUTF_8_WITH_BOM), BOM_KIND::OBUTF8);
    EXPECT_EQ(Output_BOM(OUTPUT_ENCODING::OCEUTF_16BE_WITH_BOM), BOM_KIND::OBUTF16BE);
    EXPECT_EQ(Output_BOM(OUTPUT_ENCODING::OCEUTF_16LE_WITH_BOM), BOM_KIND::OBUTF16LE);
    EXPECT_EQ(Output_To_Encoding(OUTPUT_ENCODING::OCEUTF_16LE_WITH_BOM), UTF_16LE);
    EXPECT_THROW(Output_BOM(OUTPUT_ENCODING{12}), errors::RANGE_ERROR);
}
