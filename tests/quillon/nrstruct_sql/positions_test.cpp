#include "quillon/nrstruct_sql/positions.h"

#include <gtest/gtest.h>

using namespace nrstruct_sql;

TEST(Positions, CodesAndImagesBelongTogether) {
    const std::pair<Position, std::pair<int, std::string_view>> cases[] = {
        {Position::D_NONE, {0, "D_NONE"}},
        {D_PREPARESELECTSTMT(before_0), {16, "D_PREPARESELECTSTMT00"}},
        {D_PREPARESELECTSTMT(0), {17, "D_PREPARESELECTSTMT0"}},
        {D_PREPARESELECTSTMT(51), {62, "D_PREPARESELECTSTMT51"}},
        {D_PREPARESELECTSTMT(71) + 19, {90, "D_PREPARESELECTSTMT90"}},
        {D_READRECORD(31), {233, "D_READRECORD31"}},
        {D_UPDATEBLOB(45), {636, "D_UPDATEBLOB45"}},
    };
    for (const auto& [position, expected] : cases) {
        EXPECT_EQ(static_cast<int>(position), expected.first);
        EXPECT_EQ(Image(position), expected.second);
    }
    EXPECT_THROW(Image(Position(637)), errors::RANGE_ERROR);
    EXPECT_THROW(D_READRECORD(24), errors::RANGE_ERROR);
}
