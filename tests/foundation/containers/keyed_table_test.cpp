#include "foundation/containers/keyed_table.h"

#include <gtest/gtest.h>

#include <string>

using TREE = gavltree::TTREE<int, std::string, "TEST.PKGTREE">;

TEST(Tree, HandsOverWhatItReplacesAndDeletes) {
    TREE tree;
    std::string handed;
    const auto hand_over = [&](std::string& element) { handed += element; };
    tree.Insert(2, "b", hand_over);
    tree.Insert(1, "a", hand_over);
    tree.Insert(2, "B", hand_over);
    EXPECT_EQ(handed, "b");
    tree.Process(1, [](std::string& element) { element = "A"; });
    EXPECT_EQ(tree.First() + tree.Last(), "AB");

    tree.Delete(3, hand_over);
    tree.Delete(2, hand_over);
    EXPECT_EQ(handed, "bB");
    EXPECT_EQ(tree.Count(), 1);
}

TEST(Tree, TellsWhatItDoesNotHave) {
    TREE tree;
    EXPECT_THROW(tree.First(), TREE::E_ITEM_NOT_FOUND);
    EXPECT_THROW(tree.Element(1), TREE::E_ITEM_NOT_FOUND);
    EXPECT_EQ(TREE::E_ITEM_NOT_FOUND().name(), "TEST.PKGTREE.E_ITEM_NOT_FOUND");
    EXPECT_FALSE(tree.Find(1));
    EXPECT_EQ(tree.Element_Or_Default(1, "none"), "none");
    bool missing = false;
    tree.Process(
        1, [](std::string&) { FAIL(); }, [&] { missing = true; });
    EXPECT_TRUE(missing);
}
