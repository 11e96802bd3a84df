// The expected digests and bytes were computed with separate code.
#include "process/digests/password_digests.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "process/texts/text_fields.h"
#include "tests/support/test_settings.h"

using namespace passutil;

namespace {

Scrambled bytes_of(std::string_view digits) {
    Scrambled bytes{};
    std::ranges::copy(strutils::HEXTOTBUFF(digits), bytes.begin());
    return bytes;
}

} // namespace

TEST(PasswordDigests, AreThoseOfTheSystem) {
    EXPECT_EQ(strutils::Buffer_To_Hex(Hash_Pair(0x0102030405060708, "žofia", "Heslo")),
              "30BCE079F11565FECEDD302D1B3425DED1C041D4E8DF99C7D9EA0FDA771EAAED");
    EXPECT_EQ(Hash_Hex("ab", "c"), "900150983cd24fb0d6963f7d28e17f72");
    EXPECT_EQ(To_Hex(From_Hex("900150983CD24FB0D6963F7D28E17F72")), "900150983cd24fb0d6963f7d28e17f72");
    for (const char* wrong : {"g00150983cd24fb0d6963f7d28e17f72", " 00150983cd24fb0d6963f7d28e17f72", "90"}) {
        EXPECT_THROW(From_Hex(wrong), MALFORMED);
    }
}

TEST(PasswordDigests, ScrambleByKeyAndSettings) {
    const TestSettings usual;
    const struct {
        BOUNDED_64 key;
        BOUNDED_20 password;
        const char* scrambled;
    } cases[] = {
        {"admin", "heslíčko", "0EAA4BCDC9DE18C8C57880E952BB248DF65FC8319A"},
        {"x", "12345678901234567890", "4CBAA0AA9C8288F2ECD0DAC4323822141A007A7E59"},
        {"\xFB\xDB", "", "71E253C435A61788F96ADB4CBD2E9F1081F263D445"}, // both sums are 0
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Scramble(c.key, c.password), bytes_of(c.scrambled));
        EXPECT_EQ(Unscramble(c.key, bytes_of(c.scrambled)), c.password);
    }
    EXPECT_EQ(Unscramble("AD", bytes_of("2751A63F94ED42DB30891E77CC25BA1368C156AF9A")), BOUNDED_20("Ažžžžžžžžž"));
    EXPECT_EQ(Unscramble_1250("AD", Scramble("AD", "é")), BOUNDED_20("Ă©"));
    EXPECT_THROW(Scramble("", "a"), errors::RANGE_ERROR);

    const TestSettings own(std::string(TestSettings::installation) + "PasswordAddend=191\nPasswordStep=3\nPasswordZero=9\n");
    EXPECT_EQ(Scramble("a", "b"), bytes_of("6B0C0F1215181B1E2124272A2D303336393C3F4245"));
}
