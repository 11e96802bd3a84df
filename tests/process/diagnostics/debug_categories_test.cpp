#include "process/diagnostics/debug_categories.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

namespace {

// Registers categories for a test, and releases them in the destructor.
class Categories {
public:
    ~Categories() {
        for (const std::int32_t index : indices_) debuginfo::Unregister(index);
    }
    std::int32_t add(std::string_view name, debuginfo::TCHANGECALLBACK callback = nullptr) {
        return indices_.emplace_back(debuginfo::Register(name, {}, std::move(callback)));
    }

private:
    std::vector<std::int32_t> indices_;
};

std::optional<debuginfo::TCATEGORYDESCR> listed(std::string_view name) {
    const auto all = debuginfo::List_Registered();
    const auto found = std::ranges::find(all, name, &debuginfo::TCATEGORYDESCR::name);
    if (found == all.end()) return std::nullopt;
    return *found;
}

} // namespace

TEST(DebugCategories, LiveAsLongAsTheirLastRegistration) {
    const std::int32_t index = debuginfo::Register("T1.A", "first", [](std::int32_t, bool) {});
    EXPECT_EQ(debuginfo::Register("T1.A", "second"), index);
    const std::int32_t other_case = debuginfo::Register_Wide(U"T1.a");
    EXPECT_NE(other_case, index);
    debuginfo::Set(index, true, true);

    debuginfo::Unregister(index);
    EXPECT_TRUE(debuginfo::Is_On(index));
    EXPECT_EQ(listed("T1.A"), (debuginfo::TCATEGORYDESCR{"T1.A", "first", true, true}));
    debuginfo::Unregister(index);
    EXPECT_EQ(listed("T1.A"), std::nullopt);
    EXPECT_THROW(debuginfo::Is_On(index), debuginfo::E_FASTSET_NOT_FOUND);
    EXPECT_THROW(debuginfo::Set(index, true, true), debuginfo::E_FASTSET_NOT_FOUND);
    EXPECT_THROW(debuginfo::Unregister(index), debuginfo::E_FASTSET_NOT_FOUND);
    EXPECT_THROW(debuginfo::Is_On(-1), debuginfo::E_FASTSET_NOT_FOUND);

    EXPECT_EQ(debuginfo::Register("T1.B"), index);
    EXPECT_FALSE(debuginfo::Is_On(index));
    debuginfo::Unregister(index);
    debuginfo::Unregister(other_case);
}

TEST(DebugCategories, TheIndexZeroIsNone) {
    EXPECT_FALSE(debuginfo::Is_On(0));
    debuginfo::Set(0, true, true);
    debuginfo::Unregister(0);
    EXPECT_FALSE(debuginfo::Is_On(0));
}

TEST(DebugCategories, OnlyForceSwitchesAgain) {
    Categories categories;
    std::vector<bool> calls;
    const std::int32_t index = categories.add("T2", [&](std::int32_t switched, bool on) {
        EXPECT_EQ(debuginfo::Is_On(switched), on);
        calls.push_back(on);
    });
    debuginfo::Set(index, true, false);
    debuginfo::Set(index, false, false);
    EXPECT_TRUE(debuginfo::Is_On(index));
    debuginfo::Set(index, false, true);
    debuginfo::Set(index, false, true);
    EXPECT_FALSE(debuginfo::Is_On(index));
    EXPECT_EQ(calls, (std::vector{true, false, false}));
}

TEST(DebugCategories, PatternsSwitchWhatIsThereAndWhatComes) {
    Categories categories;
    std::string called;
    const auto note = [&called](std::string name) { return [&called, name](std::int32_t, bool) { called += name; }; };
    const std::int32_t socket = categories.add("T3.SOCKET", note("s"));
    const std::int32_t rd = categories.add("T3.RD", note("r"));
    const std::int32_t other = categories.add("OTHER.T3", note("o"));

    debuginfo::Set_By_Pattern("t3.*", true, false);
    EXPECT_TRUE(debuginfo::Is_On(socket) && debuginfo::Is_On(rd) && !debuginfo::Is_On(other));
    EXPECT_EQ(called, "r"); // only the last one was called
    debuginfo::Set_By_Pattern("T3.?D", false, false);
    EXPECT_TRUE(debuginfo::Is_On(rd));
    debuginfo::Set_By_Pattern("T3.SOCKET", false, true);
    EXPECT_FALSE(debuginfo::Is_On(socket));
    EXPECT_EQ(called, "rs");

    // A new category gets its state from the newest pattern that matches its name. The default that its unit sets afterwards
    // does not change that.
    const std::int32_t later = categories.add("T3.LATER", note("l"));
    debuginfo::Set(later, false, false);
    EXPECT_TRUE(debuginfo::Is_On(later));
    debuginfo::Set_By_Pattern("T3.*", false, true);
    debuginfo::Set_By_Pattern("T3.*", true, true);
    EXPECT_TRUE(debuginfo::Is_On(categories.add("T3.LAST")));
    EXPECT_EQ(called, "rsll");
}

// A set in brackets before the first "*" is a literal text for the categories that exist when the pattern is set, but a set for
// categories that are registered later.
TEST(DebugCategories, ReadsSetsInTwoWays) {
    Categories categories;
    const std::int32_t rd = categories.add("T4.RD"), literal = categories.add("T4.[RS]D");
    debuginfo::Set_By_Pattern("T4.[RS]D", true, true);
    EXPECT_FALSE(debuginfo::Is_On(rd));
    EXPECT_TRUE(debuginfo::Is_On(literal));
    EXPECT_TRUE(debuginfo::Is_On(categories.add("T4.SD")));
}

TEST(DebugCategories, TextsNeedNotBeValid) {
    Categories categories;
    const std::int32_t index = categories.add("T5.\xE9");
    debuginfo::Set_By_Pattern("T5.?", true, true);
    debuginfo::Set_By_Pattern("T6.\xE9*", true, true);
    EXPECT_TRUE(debuginfo::Is_On(index));
    EXPECT_TRUE(debuginfo::Is_On(categories.add("T6.\xC3\x89"))); // the capital form of the same letter, in UTF-8
}

// Registers more categories than there are states that can be read without the lock.
TEST(DebugCategories, AreNotLimited) {
    Categories categories;
    const std::size_t before = debuginfo::List_Registered().size();
    std::vector<std::int32_t> indices;
    for (int i = 0; i < 1100; ++i) indices.push_back(categories.add("T7." + std::to_string(i)));
    std::ranges::sort(indices);
    EXPECT_EQ(std::ranges::adjacent_find(indices), indices.end());
    EXPECT_GT(indices.back(), 1099);
    const auto all = debuginfo::List_Registered();
    ASSERT_EQ(all.size(), before + 1100);
    EXPECT_EQ(all.back().name, "T7.1099");
    debuginfo::Set(indices.back(), true, true);
    EXPECT_TRUE(debuginfo::Is_On(indices.back()));
    EXPECT_FALSE(debuginfo::Is_On(indices.front()));
}
