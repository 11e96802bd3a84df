#include "messages/records/uncarried_records.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <utility>

#include "tests/support/byte_stream.h"

using namespace mess32;

namespace {

// The size of the default form, and the position of its last byte that is not zero, counted from the end. The position is 0
// when all bytes are zero.
template <class Record>
std::pair<int, int> form() {
    const auto bytes = bytes_of(Record());
    const auto last = std::find_if(bytes.rbegin(), bytes.rend(), [](std::uint8_t byte) { return byte != 0; });
    return {static_cast<int>(bytes.size()), last == bytes.rend() ? 0 : static_cast<int>(last - bytes.rbegin()) + 1};
}

} // namespace

TEST(UncarriedRecords, HaveTheirWidthsAndDefaults) {
    const std::pair<std::pair<int, int>, std::pair<int, int>> cases[] = {
        {form<NameList>(), {4, 0}},
        {form<IdNameId>(), {76, 0}},
        {form<IdNameNumber>(), {76, 0}},
        {form<IdNameWord>(), {76, 0}},
        {form<IdName>(), {72, 0}},
        {form<CountName>(), {72, 0}},
        {form<IdLine>(), {88, 0}},
        {form<FiveWordsLine>(), {104, 0}},
        {form<TwoLinesWord>(), {172, 0}},
        {form<LineLabelFourWords>(), {136, 0}},
        {form<WordsAroundLongText>(), {224, 0}},
        {form<TwoIdsNameText>(), {208, 0}},
        {form<WordsAroundName>(), {104, 4}},
        {form<LabelId>(), {40, 0}},
        {form<ThreeTextsWord>(), {28, 8}},
        {form<FourIds>(), {16, 0}},
        {form<ThreeWords>(), {12, 0}},
        {form<ThreeWordsIntegerFlag>(), {17, 1}},
        {form<OneByte>(), {1, 0}},
    };
    for (const auto& row : cases) EXPECT_EQ(row.first, row.second) << "row " << &row - cases + 1;

    NameList list;
    list.names = {BOUNDED_64("a"), BOUNDED_64("b")};
    ByteStream stream(bytes_of(list));
    EXPECT_EQ(stream.bytes.size(), 4U + 2 * 68);
    EXPECT_EQ(root_stream::get<NameList>(stream), list);

    opi::IntegersAndRows table;
    EXPECT_EQ(table.integer, 127);
    EXPECT_EQ(table.rows.emplace_back().pair, (std::array{-1, -1}));
    EXPECT_NE(table, opi::IntegersAndRows());
}
