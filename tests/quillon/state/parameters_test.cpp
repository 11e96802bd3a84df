#include "quillon/state/parameters.h"

#include <gtest/gtest.h>

#include "base/errors.h"
#include "quillon/state/column_list.h"

using namespace utility;

TEST(Parameters, AreReadFromADatabasesText) {
    const std::pair<std::string_view, TDB_PARAMS> texts[] = {
        {"", {.NTC = 5}},
        {"PRE=2;MAX=8", {.PRE = 2, .MAX = 8, .NTC = 2}},
        {"max= 3 ;mr=-5;close=-1;ls=-1;WDC=-2", {.MAX = 3, .CLOSE = -1, .NTC = 1, .WDC = -2}},
        {"debug;off;MR=abc;BRC=1;BRC=4;NTC=7", {.DEBUG = true, .OFF = true, .NTC = 7, .BRC = 4}},
        {"DEBUG=1;PRE;EO=5;LO=1=2;UNKNOWN=3;;", {.EO = 5, .NTC = 5}}, // keys in a wrong form are ignored
        {"PRE=2;A_KEY_OF_MORE_THAN_THIRTY_BYTES=1;LO=0000000000000000000000000000009", {.PRE = 2, .NTC = 5}},
        {"abcdefghijklmnopqrstuvwxyzabcž=1;PRE=2", {.PRE = 2, .NTC = 5}},
    };
    for (const auto& [text, expected] : texts) EXPECT_EQ(Parse_Db_Params(text), expected) << text;
}

TEST(Parameters, AreReadFromAConnectString) {
    TCONNECT_OPTIONS expected{.login = {"plant", "me", "a=b c"}, .AutoCommit = false, .TIM = 3};
    expected.parameters.CLOSE = 3'000'000;
    expected.parameters.MR = 50;
    EXPECT_EQ(Parse_Connect_String("dsn=plant;UID=me;Pwd=a=b c;acd;TIM=3;CLOSE=3000000;MR=50;PRE=4"), expected);
    EXPECT_EQ(Parse_Connect_String("").parameters.CLOSE, 10);
    EXPECT_THROW(Parse_Connect_String("DSN=a_source_whose_name_is_much_too_long"), errors::LENGTH_ERROR);
    EXPECT_THROW(Parse_Connect_String("a_key_of_more_than_thirty_two_bytes;DSN=x"), errors::LENGTH_ERROR);
}

TEST(Parameters, HideThePasswordOfAConnectString) {
    EXPECT_EQ(Masked_Connect_String("DSN=plant;pwd=secret=1;UID=me;ACD"), "DSN=plant;pwd=***;UID=me;ACD");
    EXPECT_EQ(Masked_Connect_String(" PWD =secret;"), " PWD =***");
}

TEST(ColumnLists, HoldOnlyColumnsOfTheStructure) {
    using List = std::vector<std::int32_t>;
    using enum BelowFirst;
    const struct {
        std::string_view list;
        BelowFirst below_first;
        List expected;
    } lists[] = {
        {"", refuse, {}},  {"0", refuse, {}},  {"2,1", refuse, {2, 1}}, {" 3 ,8", refuse, {3, 8}}, {"1,2,9", refuse, {}},
        {"1,x", drop, {}}, {"1,,2", drop, {}}, {"0,1", refuse, {}},     {"-1,0,4", drop, {4}},
    };
    for (const auto& [list, below_first, expected] : lists)
        EXPECT_EQ(Parse_Column_List("keys", "PUMPS", 8, list, below_first), expected) << list;
}
