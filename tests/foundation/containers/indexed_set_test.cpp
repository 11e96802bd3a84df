#include "foundation/containers/indexed_set.h"

#include <gtest/gtest.h>

#include <cstdint>
#include <limits>
#include <string>
#include <vector>

namespace {

using Names = fastset::FASTSET<std::string, std::int32_t, "RTI.EXECUTIVE.PGKRTIPS">;
using Few = fastset::FASTSET<std::string, std::uint8_t, "FEW">;

constexpr std::int32_t lowest = std::numeric_limits<std::int32_t>::min();

std::string walk(const auto& set) {
    std::string result;
    set.Iterate([&](auto, const std::string& name) { result += name; });
    return result;
}

template <class E>
std::string_view raised(auto&& action) {
    try {
        action();
    } catch (const E& failure) {
        return failure.name();
    }
    return "nothing";
}

} // namespace

TEST(FastSet, GivesIndicesInOrderAndTheLastFreedFirst) {
    Names set(lowest);
    for (const char* name : {"a", "b", "c", "d", "e"}) set.Add(name);
    EXPECT_EQ(set.Get(lowest), "a");
    EXPECT_EQ(set.Get(lowest + 4), "e");

    EXPECT_EQ(set.Delete(lowest + 1), "b");
    EXPECT_EQ(walk(set), "aecd"); // the last element moves to the free position
    EXPECT_EQ(set.Delete(lowest + 3), "d");
    EXPECT_EQ(set.Delete(lowest), "a");
    EXPECT_EQ(walk(set), "ce");
    EXPECT_EQ(set.Count(), 2u);

    EXPECT_EQ(set.Add("f"), lowest);
    EXPECT_EQ(set.Add("g"), lowest + 3);
    EXPECT_EQ(set.Add("h"), lowest + 1);
    EXPECT_EQ(set.Add("i"), lowest + 5);
    EXPECT_EQ(walk(set), "cefghi");
    set.Iterate([&](std::int32_t index, std::string& name) { EXPECT_EQ(&set.Get(index), &name); });
}

TEST(FastSet, KnowsWhatIsNotInIt) {
    Names set(1);
    set.Add("a");
    set.Add("b");
    set.Delete(1);
    for (const std::int32_t index : {0, 1, 3, lowest, std::numeric_limits<std::int32_t>::max()}) {
        EXPECT_EQ(set.Find(index), nullptr);
        EXPECT_EQ(set.Get_Or_Default(index, "-"), "-");
        EXPECT_EQ(raised<Names::E_FASTSET_NOT_FOUND>([&] { set.Get(index); }), "RTI.EXECUTIVE.PGKRTIPS.E_FASTSET_NOT_FOUND");
        EXPECT_THROW(set.Delete(index), Names::E_FASTSET_NOT_FOUND);
    }
    EXPECT_EQ(set.Get_Or_Default(2, "-"), "b");
    EXPECT_EQ(set.Count(), 1u);
    set.Clear();
    EXPECT_EQ(set.Add("c"), 1);
}

TEST(FastSet, EndsWithItsIndexType) {
    Few set(254);
    EXPECT_EQ(set.Add("a"), 254);
    EXPECT_EQ(set.Add("b"), 255);
    EXPECT_EQ(raised<Few::E_FASTSET_NO_MORE_SPACE>([&] { set.Add("c"); }), "FEW.E_FASTSET_NO_MORE_SPACE");
    EXPECT_EQ(walk(set), "ab");
    set.Delete(254);
    EXPECT_EQ(set.Add("c"), 254);
}
