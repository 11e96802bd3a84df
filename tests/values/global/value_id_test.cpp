#include "values/global/value_id.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>
#include <vector>

#include "base/errors.h"
#include "values/global/enumerations.h"

using namespace global;

namespace {

TEST(ValueId, Images) {
    EXPECT_EQ(Id_Image(1234), "$1234");
    EXPECT_EQ(Id_Image(0x0FFFFFFF), "$268435455");
    EXPECT_EQ(Id_Image(0x10000005), "$01/5");
    EXPECT_EQ(Id_Image(0xF0000000), "$15/0");
    EXPECT_EQ(Value_Id_Image({1234, 0, 3}), "$1234^3");
    EXPECT_EQ(Value_Id_Image({0xF0000000, 2, -1}), "$4026531840[2]^-1");
    EXPECT_EQ(Value_Id_Image({}), "");
}

TEST(ValueId, OrderAndRange) {
    EXPECT_GT((TVALUEID{0x80000000, 0, 0}), (TVALUEID{1, 0, 0}));
    EXPECT_LT((TVALUEID{5, -1, 7}), (TVALUEID{5, 0, 0}));
    EXPECT_EQ(Make_Value_Id(5, 1, 2), (TVALUEID{5, 1, 2}));
    EXPECT_THROW(Make_Value_Id(5, -1, 0), errors::RANGE_ERROR);
    EXPECT_THROW(Make_Value_Id(5, 0, -1), errors::RANGE_ERROR);
}

TEST(ValueId, SlotsCountInModeOneOnly) {
    EXPECT_EQ(Slot_Of_Id(0x30000001), 0);
    EXPECT_EQ(Slot_Index(4), 0);
    Slot_Mode = 1;
    EXPECT_EQ(Slot_Of_Id(0x30000001), 3);
    EXPECT_EQ(Slot_Index(4), 4);
    Slot_Mode = 0;
}

TEST(ValueId, Names) {
    for (const char* name : {"A1.b_c", "z", "Z_", "a..9"}) EXPECT_TRUE(Is_Valid_Name(name)) << name;
    for (const char* name : {"", "1A", "_a", "A-B", "A b", "\xC3\x81", "a\xC3\xA1", "a\xFF"}) {
        EXPECT_FALSE(Is_Valid_Name(name)) << name;
    }
    EXPECT_FALSE(Is_Name_Char(U'\u0161'));
    const std::string_view sixteen = "A234567890123456";
    EXPECT_TRUE(Is_Valid_Object_Name(sixteen, TOBJECTTYPE::POINT));
    EXPECT_FALSE(Is_Valid_Object_Name(sixteen, TOBJECTTYPE::APPMODULE));
    EXPECT_TRUE(Is_Valid_Object_Name(sixteen.substr(0, 15), TOBJECTTYPE::APPMODULE));
}

TEST(ValueId, NumbersAreUniqueAcrossThreads) {
    std::vector<std::vector<std::int32_t>> drawn(4);
    {
        std::vector<std::jthread> threads;
        for (auto& numbers : drawn) {
            threads.emplace_back([&numbers] {
                for (int i = 0; i < 2000; ++i) numbers.push_back(Next_Unique_Number());
            });
        }
    }
    std::set<std::int32_t> all;
    for (const auto& numbers : drawn) all.insert(numbers.begin(), numbers.end());
    EXPECT_EQ(all.size(), 8000u);
    EXPECT_GT(*all.begin(), 10000);
}

} // namespace
