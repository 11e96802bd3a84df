#include "foundation/containers/linked_list.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using LIST = dlist::DLIST<int, "TEST.PKGLIST">;

std::vector<int> backwards(LIST& list) {
    std::vector<int> elements;
    for (LIST::Position place = list.Last(); place; place = list.Previous(place)) elements.push_back(list.Element(place));
    return elements;
}

} // namespace

TEST(List, ChangesAtPositionsAndEnds) {
    LIST list;
    list.Insert_After({}, 2);
    list.Insert_Before({}, 1);
    list.Append(5);
    LIST::Position second = list.Next(list.First());
    list.Insert_After(second, 3);
    list.Insert_Before(list.Last(), 4);
    EXPECT_EQ(backwards(list), (std::vector{5, 4, 3, 2, 1}));

    list.Delete(second);
    EXPECT_FALSE(LIST::Has_Element(second));
    EXPECT_EQ(list.Remove_First() + list.Remove_Last(), 6);
    EXPECT_EQ(backwards(list), (std::vector{4, 3}));

    list.Clear();
    list.Prepend(7); // now the first and the last element
    EXPECT_EQ(list.First(), list.Last());
    EXPECT_FALSE(list.Next(list.First()));
}

TEST(List, RefusesWhatIsNotThere) {
    LIST list;
    LIST::Position none;
    EXPECT_FALSE(list.First() || list.Last());
    EXPECT_THROW(list.First_Element(), LIST::E_LIST_IS_EMPTY);
    EXPECT_THROW(list.Remove_Last(), LIST::E_LIST_IS_EMPTY);
    EXPECT_THROW(list.Next(none), LIST::E_INVALID_POS);
    EXPECT_THROW(list.Replace_Element(none, 1), LIST::E_INVALID_POS);
    EXPECT_THROW(list.Delete(none), LIST::E_INVALID_POS);
    EXPECT_EQ(LIST::E_INVALID_POS().name(), "TEST.PKGLIST.E_INVALID_POS");
}
