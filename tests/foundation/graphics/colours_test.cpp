#include "foundation/graphics/colours.h"

#include <gtest/gtest.h>

#include <vector>

using namespace tabcolordef;

TEST(TabColorDef, ColoursByIndex) {
    EXPECT_EQ(Extra_Colors(), ExtraColors{});
    ExtraColors extra{};
    extra.front() = 0x010203;
    extra.back() = 0x040506;
    Set_Extra_Colors(extra);

    const struct {
        std::uint32_t index;
        Color color;
    } cases[] = {{0, 0xFFFFFF},    {15, 0},          {85, 0xFF3FFF},   {127, 0},         {128, 0xFFFFFF},
                 {1279, 0xFFFFFF}, {1280, 0x010203}, {1290, 0x040506}, {1291, 0xFFFFFF}, {0xFFFFFFFF, 0xFFFFFF}};
    for (const auto& row : cases) EXPECT_EQ(Color_Of(row.index), row.color) << row.index;
    Set_Extra_Colors({});
}

TEST(TabColorDef, Tables) {
    Set_Extra_Colors({7});
    const auto table = Color_Table_With_Extra();
    ASSERT_EQ(table.size(), 1291u);
    for (std::size_t i = 0; i < 1280; ++i) EXPECT_EQ(table[i], Default_Palette()[i % 128]);
    EXPECT_EQ(table[1280], 7u);
    EXPECT_EQ(Color_Table(), std::vector(table.begin(), table.begin() + 1280));
    Set_Extra_Colors({});
}
