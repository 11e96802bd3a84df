#include "foundation/containers/ordered_table.h"

#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "foundation/containers/list_table.h"

using table::tree::TTREE;

namespace {

struct Element {
    std::uint32_t id = 0;
    std::string text;
    std::uint32_t key() const { return id; }
    bool operator==(const Element&) const = default;
};

std::vector<std::uint32_t> keys(const TTREE<Element>& tree) {
    std::vector<std::uint32_t> result;
    tree.Iterate([&](const Element& element) { result.push_back(element.id); });
    return result;
}

std::uint32_t key_or_0(const std::optional<Element>& element) { return element ? element->id : 0; }

TTREE<Element> filled(std::initializer_list<std::uint32_t> ids) {
    TTREE<Element> tree;
    for (const std::uint32_t id : ids) tree.Insert({id, std::to_string(id)});
    return tree;
}

} // namespace

TEST(Tree, KeepsOneElementForEachKeyInOrder) {
    TTREE<Element> tree = filled({20, 0x80000000, 10, 30});
    const Element* const stored = tree.Get(20);
    EXPECT_EQ(&tree.Insert({20, "new"}), stored); // overwritten in place
    EXPECT_EQ(stored->text, "new");
    EXPECT_EQ(keys(tree), (std::vector<std::uint32_t>{10, 20, 30, 0x80000000}));

    EXPECT_EQ(tree.Find(10), (Element{10, "10"}));
    EXPECT_EQ(tree.Find(11), std::nullopt);
    EXPECT_EQ(tree.Get(11), nullptr);
    EXPECT_EQ(tree.Remove(11), std::nullopt);
    EXPECT_EQ(tree.Remove(20), (Element{20, "new"}));
    EXPECT_EQ(tree.Count(), 3u);
    EXPECT_EQ(tree, filled({10, 30, 0x80000000}));
    tree.Clear();
    EXPECT_TRUE(tree.Is_Empty());
}

TEST(Tree, FindsTheNearestElement) {
    const TTREE<Element> tree = filled({10, 20, 30});
    struct Case {
        std::uint32_t key, next, previous;
    };
    for (const auto& [key, next, previous] : std::to_array<Case>({{5, 10, 0}, {20, 20, 20}, {21, 30, 20}, {31, 0, 30}})) {
        EXPECT_EQ(key_or_0(tree.Next(key)), next) << key;
        EXPECT_EQ(key_or_0(tree.Previous(key)), previous) << key;
    }
    EXPECT_EQ(key_or_0(tree.First()), 10u);
    EXPECT_EQ(key_or_0(tree.Last()), 30u);
    const TTREE<Element> empty;
    EXPECT_FALSE(empty.First() || empty.Last() || empty.Next(1) || empty.Previous(1));
}

TEST(Tree, CopiesARange) {
    const TTREE<Element> tree = filled({10, 20, 30, 40});
    EXPECT_EQ(tree.Copy_Range(20, 30), filled({20, 30}));
    EXPECT_EQ(tree.Copy_Range(20, 20), filled({20}));
    EXPECT_EQ(tree.Copy_Range(11, 19), filled({}));
    EXPECT_EQ(tree.Copy_Range(30, 20), filled({}));
}

// A section contains languages, and a language contains texts. Nested tables are members of their elements, and a text key can
// be searched with any type of text.
TEST(Tree, HoldsNestedTables) {
    struct Language {
        std::uint8_t code = 0;
        table::linlist::TLINTABLE<std::string> texts;
        std::uint8_t key() const { return code; }
    };
    struct Section {
        std::string name;
        TTREE<Language> languages;
        std::string_view key() const { return name; }
    };
    TTREE<Section> sections;
    sections.Insert({"a section whose name is kept outside its element", {}}).languages.Insert({2, {}}).texts.Add("one");
    Section copy = *sections.Find("a section whose name is kept outside its element");
    copy.languages.Get(2)->texts.Add("two");
    EXPECT_EQ(sections.Get(copy.name)->languages.Get(2)->texts.Count(), 1u);
    sections.Insert(copy);
    EXPECT_EQ(sections.Get(copy.name)->languages.Get(2)->texts.Count(), 2u);
    EXPECT_EQ(sections.Count(), 1u);
}
