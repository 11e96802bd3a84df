#include "values/global/conversions.h"

#include <gtest/gtest.h>

#include <limits>

using namespace global;

namespace {

TUNIVAL valid(TUNIVAL value) {
    value.status = TVALUESTATUS(0xF801); // `VALID` and bits that are not flags
    value.limit = TLIMITSTATE::H_LIMIT;
    value.time = 5.0;
    value.id = {1, 2, 3};
    return value;
}

TEST(Conversions, Types) {
    EXPECT_EQ(Basic_Type_Of(TOBJVALUETYPE::QI), TBASICTYPE::INT);
    EXPECT_EQ(Basic_Type_Of(TOBJVALUETYPE::UNUSED_1), TBASICTYPE::NONE);
    EXPECT_EQ(Basic_Type_Of(TOBJVALUETYPE::TXTO), TBASICTYPE::TEXT);
    EXPECT_EQ(Object_Value_Type_Of(TUNIVALKIND::QX), TOBJVALUETYPE::QI);
    EXPECT_EQ(Object_Value_Type_Of(TCOLUMNKIND::TIMR), TOBJVALUETYPE::TMR);
    EXPECT_EQ(Kind_Of(TCOLUMNKIND::HOBJ_TYPE), TUNIVALKIND::NAN_);
    EXPECT_EQ(Kind_Of(TBASICTYPE::HBJ), TUNIVALKIND::INT);
    EXPECT_THROW(Kind_Of(static_cast<TOBJVALUETYPE>(30)), errors::RANGE_ERROR);
}

TEST(Conversions, NumbersOfAnotherKind) {
    using enum TOBJVALUETYPE;
    struct Case {
        double number;
        TOBJVALUETYPE type;
        std::optional<Payload> expected;
    };
    const std::uint8_t one = 1, two = 2;
    const std::int32_t largest = std::numeric_limits<std::int32_t>::max();
    for (const Case& c : std::initializer_list<Case>{{2.5, INT, 3},
                                                     {-2.5, CI, -3},
                                                     {0.49999999999999994, INT, 0},
                                                     {2147483646.9, INT, largest},
                                                     {2147483647.0, INT, {}},
                                                     {-2147483648.0, INT, {}},
                                                     {3e9, CI, {}},
                                                     {std::numeric_limits<double>::quiet_NaN(), INT, {}},
                                                     {1.4, DI, one},
                                                     {2.4, BO, two},
                                                     {2.6, DI, {}},
                                                     {-0.6, DI, {}},
                                                     {4.4, QI, std::uint8_t{4}},
                                                     {5.4, AL, std::uint8_t{5}},
                                                     {5.5, ST, {}},
                                                     {3.5, PR, {}},
                                                     {1e300, TIA, 1e300},
                                                     {1.0, TXT, {}},
                                                     {1.0, REC, {}}}) {
        const TUNIVAL before = valid(TUNIVAL(TUNIVALKIND::RE, c.number));
        TUNIVAL value = before;
        ASSERT_EQ(Convert(value, c.type), !c.expected) << c.number;
        if (!c.expected) {
            EXPECT_EQ(value.kind(), TUNIVALKIND::RE);
            EXPECT_EQ(value.obj_value_type, NAN_);
            continue;
        }
        TUNIVAL expected(Kind_Of(c.type), *c.expected, before);
        expected.obj_value_type = c.type;
        EXPECT_EQ(value, expected) << c.number;
        EXPECT_EQ(value.status.word, 0xF801);
    }
}

TEST(Conversions, ValuesWithoutNumber) {
    TUNIVAL text = valid(TUNIVAL(TUNIVALKIND::TXT, "5"));
    EXPECT_TRUE(Convert(text, TOBJVALUETYPE::AI));
    EXPECT_THROW(Convert_Or_Raise(text, TOBJVALUETYPE::AI), CONVERT_ERROR);
    EXPECT_FALSE(Convert(text, TOBJVALUETYPE::TXTO));
    EXPECT_EQ(text.text(), "5");
    EXPECT_EQ(text.obj_value_type, TOBJVALUETYPE::TXTO);

    text.status = {}; // not valid, so it counts as 0
    EXPECT_FALSE(Convert(text, TOBJVALUETYPE::AI));
    EXPECT_EQ(text.real(), 0.0);
    EXPECT_FALSE(text.status.has(TSTATUSBIT::VALID));
}

TEST(Conversions, ArchiveNumber) {
    EXPECT_EQ(To_Archive_Number(valid(TUNIVAL(TUNIVALKIND::TMA, 7.5))), 7.5);
    EXPECT_EQ(To_Archive_Number(valid(TUNIVAL(TUNIVALKIND::QX))), 1.0);
    EXPECT_EQ(To_Archive_Number(valid(TUNIVAL(TUNIVALKIND::TXT, "5"))), std::nullopt);
    EXPECT_EQ(To_Archive_Number(TUNIVAL(TUNIVALKIND::INT, 5)), std::nullopt);
}

TEST(Conversions, SimpleValues) {
    struct Case {
        TUNIVAL value;
        TSIMPLEVAL simple;
        TOBJVALUETYPE type_back;
    };
    using enum TOBJVALUETYPE;
    for (const Case& c :
         std::initializer_list<Case>{{{}, {}, NAN_},
                                     {TUNIVAL(TUNIVALKIND::BO, std::uint8_t{1}), {TBASICTYPE::BOOL, std::uint8_t{1}}, DE},
                                     {TUNIVAL(TUNIVALKIND::INT, -5), {TBASICTYPE::INT, -5}, CE},
                                     {TUNIVAL(TUNIVALKIND::ST, std::uint8_t{4}), {TBASICTYPE::INT, 4}, CE},
                                     {TUNIVAL(TUNIVALKIND::RE, 1.5), {TBASICTYPE::REAL, 1.5}, AE},
                                     {TUNIVAL(TUNIVALKIND::TMA, 1.5), {TBASICTYPE::TIMA, 1.5}, TMA},
                                     {TUNIVAL(TUNIVALKIND::TMR, 1.5), {TBASICTYPE::TIMR, 1.5}, TMR},
                                     {TUNIVAL(TUNIVALKIND::TXT, "text"), {TBASICTYPE::TEXT, "text"}, TXT},
                                     {TUNIVAL(TUNIVALKIND::REC), {}, NAN_}}) {
        const TUNIVAL value = valid(c.value);
        const TSIMPLEVAL simple = To_Simple_Value(value);
        EXPECT_EQ(simple.kind(), c.simple.kind());
        EXPECT_EQ(simple.payload(), c.simple.payload());
        EXPECT_EQ(simple.status, TVALUESTATUS(TSTATUSBIT::VALID));
        const TUNIVAL back = From_Simple_Value(simple);
        EXPECT_EQ(back.obj_value_type, c.type_back);
        EXPECT_EQ(back.time, 5.0);
        EXPECT_EQ(back.id, value.id);
        EXPECT_EQ(To_Simple_Value(back), simple);
    }

    const TSIMPLEVAL undecided = To_Simple_Value(valid(TUNIVAL(TUNIVALKIND::BO, std::uint8_t{2})));
    EXPECT_EQ(undecided.payload(), PlainPayload(std::uint8_t{0}));
    EXPECT_EQ(undecided.status, TVALUESTATUS());
    EXPECT_THROW(To_Simple_Value(TUNIVAL(TUNIVALKIND::BO, std::uint8_t{3})), errors::RANGE_ERROR);
    EXPECT_EQ(From_Simple_Value({TBASICTYPE::HBJ, 5}).integer(), 5);
    EXPECT_THROW(From_Simple_Value({TBASICTYPE::HBJ, -5}), errors::RANGE_ERROR);
}

TEST(Conversions, CodesAndTags) {
    EXPECT_EQ(Invert_Bool3(0), 1);
    EXPECT_EQ(Invert_Bool3(1), 0);
    EXPECT_EQ(Invert_Bool3(2), 2);
    EXPECT_THROW(Invert_Bool3(3), errors::RANGE_ERROR);
    EXPECT_EQ(Check_Bool(1), 1);
    EXPECT_THROW(Check_Bool(2), errors::RANGE_ERROR);
    EXPECT_EQ(conversions::global::Context_Tag(5, -3), "DbCtx[ 5;-3]");
    EXPECT_EQ(conversions::global::Context_Tag(0, 0), "DbCtx[ 0; 0]");
    EXPECT_EQ(conversions::global::To_Status(0xFFFF).word, 0x07FF);
}

} // namespace
