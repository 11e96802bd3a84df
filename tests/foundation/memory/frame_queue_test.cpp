#include "foundation/memory/frame_queue.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "base/errors.h"

TEST(FrameQueue, DeliversEachFrameAsOnePiece) {
    queue_frame4::TQUEUE queue;
    EXPECT_EQ(queue.Read_Position(), nullptr);
    // The first two blocks share a frame. A block that is not the first one in a standard frame never fills it to the last
    // byte.
    for (const std::int32_t length : {10, 1'048'565, 1, 2'000'000}) {
        std::fill_n(queue.Reserve(length), length, static_cast<std::uint8_t>(length));
        queue.Commit();
        queue.Commit();
    }
    queue.Reserve(5); // never committed
    for (const auto& [length, last] : {std::pair(1'048'575, 1'048'565), {1, 1}, {2'000'000, 2'000'000}}) {
        ASSERT_EQ(std::ssize(queue.Readable()), length);
        EXPECT_EQ(queue.Readable().back(), static_cast<std::uint8_t>(last));
        EXPECT_THROW(queue.Advance(length + 1), errors::RANGE_ERROR);
        queue.Advance(length - 1);
        EXPECT_EQ(*queue.Read_Position(), static_cast<std::uint8_t>(last));
        queue.Advance(1);
    }
    EXPECT_TRUE(queue.Readable().empty());
    EXPECT_THROW(queue.Reserve(-1), errors::RANGE_ERROR);
    EXPECT_THROW(queue.Advance(-1), errors::RANGE_ERROR);
}
