#include "foundation/containers/list_table.h"

#include <gtest/gtest.h>

#include <string>

#include "base/errors.h"

using table::linlist::TLINTABLE;
using enum table::linlist::TPOSITION;

namespace {

// The letter is the key. The digit distinguishes items with the same key.
struct Item {
    char letter;
    char digit;
    char key() const { return letter; }
    bool operator==(const Item&) const = default;
};

using List = TLINTABLE<Item>;

List list(std::string_view text) {
    List result;
    for (; !text.empty(); text.remove_prefix(2)) result.Add({text[0], text[1]});
    return result;
}

std::string text(const List& list) {
    std::string result;
    for (const Item& item : list) result += {item.letter, item.digit};
    return result;
}

} // namespace

TEST(LinList, AddsAtItsPlaces) {
    List items;
    for (const char* item : {"c1", "a1", "c2", "b1", "a2"}) items.Add({item[0], item[1]}, SORTED);
    EXPECT_EQ(text(items), "a1a2b1c1c2");
    items.Add({'z', '1'}, AT_FRONT);
    items.Add({'a', '3'}, AT_END);
    items.Insert_Before({'x', '1'}, 'c');
    items.Insert_Before({'x', '2'}, 'q');
    EXPECT_EQ(text(items), "z1a1a2b1x1c1c2a3x2");
    EXPECT_THROW(items.Add({'a', '4'}, static_cast<table::linlist::TPOSITION>(3)), errors::RANGE_ERROR);
    EXPECT_EQ(items.Count(), 9u);

    TLINTABLE<std::string> without_keys;
    for (const char* each : {"b", "a"}) without_keys.Add(each, SORTED);
    EXPECT_EQ(*without_keys.Tail(), "a");
}

TEST(LinList, FindsTheFirstWithAKey) {
    List items = list("a1b1b2c1b3");
    EXPECT_EQ(items.Find('b'), (Item{'b', '1'}));
    EXPECT_EQ(items.Find('x'), std::nullopt);
    EXPECT_TRUE(items.Replace({'b', '9'}));
    EXPECT_FALSE(items.Replace({'x', '9'}));
    EXPECT_EQ(text(items), "a1b9b2c1b3");
    items.Search('c')->digit = '7';
    items.Remove('b');
    items.Remove('x');
    EXPECT_EQ(text(items), "a1b2c7b3");
    items.Remove_From('x');
    items.Remove_From('c');
    EXPECT_EQ(text(items), "a1b2");
    EXPECT_EQ(items.Tail()->letter, 'b');
    items.Remove_From('a');
    EXPECT_TRUE(items.Is_Empty());
}

TEST(LinList, IsEmptiedWhileWalked) {
    List items = list("a1b1c1d1");
    EXPECT_EQ(items.Remove_First(), (Item{'a', '1'}));
    for (auto cursor = items.begin(); cursor != items.end();) {
        cursor = cursor->letter == 'c' ? std::next(cursor) : items.Remove_Current(cursor);
    }
    EXPECT_EQ(text(items), "c1");
    items.Purge([](const Item&) { return false; });
    EXPECT_EQ(items.Remove_First(), std::nullopt);
    EXPECT_EQ(items.Head(), nullptr);
    EXPECT_EQ(items.Tail(), nullptr);
}

TEST(LinList, MovesToAnotherList) {
    List items = list("e1d1c1b1a1"), target = list("c2");
    items.Move_To(2, false, target, AT_END);
    EXPECT_EQ(text(target), "c2e1d1");
    items.Move_To(1, true, target, AT_FRONT);
    EXPECT_EQ(text(target), "a1c2e1d1");
    EXPECT_EQ(text(items), "c1b1");
    items.Move_To(9, false, target, SORTED);
    EXPECT_EQ(text(target), "a1b1c2c1e1d1");
    EXPECT_TRUE(items.Is_Empty());
}
