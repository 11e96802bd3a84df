#include "values/global/value_texts.h"

#include <gtest/gtest.h>

#include "values/nrcalendar/calendar.h"

using namespace global;
using namespace global::textutils;

namespace {

TEST(TextUtils, ValueImage) {
    const auto code = [](int number) { return static_cast<std::uint8_t>(number); };
    for (const auto& [value, image] :
         std::initializer_list<std::pair<TUNIVAL, const char*>>{{TUNIVAL(), "NaN"},
                                                                {TUNIVAL(TUNIVALKIND::BO, code(2)), "BOSC"},
                                                                {TUNIVAL(TUNIVALKIND::BO, code(3)), "<exception>"},
                                                                {TUNIVAL(TUNIVALKIND::INT, 0), " 0"},
                                                                {TUNIVAL(TUNIVALKIND::INT, -2147483647 - 1), "-2147483648"},
                                                                {TUNIVAL(TUNIVALKIND::RE, 125.5), " 1.25500000000000E+02"},
                                                                {TUNIVAL(TUNIVALKIND::RE, -0.0), " 0.00000000000000E+00"},
                                                                {TUNIVAL(TUNIVALKIND::TMR, -0.001), "-1.00000000000000E-03"},
                                                                {TUNIVAL(TUNIVALKIND::RE, -1e-300), "-1.00000000000000E-300"},
                                                                {TUNIVAL(TUNIVALKIND::ST, code(5)), "STWAIT"},
                                                                {TUNIVAL(TUNIVALKIND::AL), "ALARM"},
                                                                {TUNIVAL(TUNIVALKIND::PR, code(3)), "WDERR"},
                                                                {TUNIVAL(TUNIVALKIND::QX, code(4)), "Q_OSC"},
                                                                {TUNIVAL(TUNIVALKIND::TMA, 0.0004), "(null)"},
                                                                {TUNIVAL(TUNIVALKIND::TMA, 0.0006), "01.01.1972 00:00:00.001"},
                                                                {TUNIVAL(TUNIVALKIND::TXT, "text"), "text"},
                                                                {TUNIVAL(TUNIVALKIND::ARR), "Array"},
                                                                {TUNIVAL(TUNIVALKIND::REC), "Record"}}) {
        TUNIVAL valid = value;
        valid.status = TSTATUSBIT::VALID;
        EXPECT_EQ(Value_Image(valid), image);
        EXPECT_EQ(Value_Image(value), "(invalid)");
    }
}

TEST(TextUtils, TimesAreLocalOrUTC) {
    nrcalendar::Set_Local_Offsets(3600, 3600);
    EXPECT_EQ(Time_Image(86'400.0 * 182), "01.07.1972 02:00:00.000");
    EXPECT_EQ(Time_Image_LNK(86'400.0 * 182), "01.07.1972 00:00:00.000");
    EXPECT_EQ(Time_Image_LNK(-0.0001), "(null)");
    nrcalendar::Set_Local_Offsets(0, 0);
}

TEST(TextUtils, NamesAndFlags) {
    EXPECT_EQ(Kind_Name(TUNIVALKIND::REC), "Record");
    EXPECT_EQ(Kind_Name(static_cast<TUNIVALKIND>(13)), "<exception>");
    EXPECT_EQ(Kind_Name_Padded(TUNIVALKIND::TMA, 15), "TimeAbsolute   ");
    EXPECT_EQ(Kind_Name_Padded(TUNIVALKIND::TMA, 11), std::string(11, ' '));
    EXPECT_EQ(Kind_Name_Padded(TUNIVALKIND::TMA, -1), "");
    EXPECT_EQ(Flags_Image({0x8001}), "T,F,F,F,F,F,F,F,F,F,F,F,F,F,F,T");
    EXPECT_EQ(Bool_Image(true) + Bool_Image(false), "yesno");
}

} // namespace
