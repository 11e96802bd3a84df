#include "foundation/memory/small_block_heap.h"

#include <gtest/gtest.h>

#include <array>

#include "platform/thread.h"

using optimal_heap::TSTATISTICS;

TEST(SmallBlockHeap, GivesItsCellsLastInFirstOut) {
    std::array<optimal_heap::Cell, 3> cells{};
    optimal_heap::Pool pool(cells);
    pool.Enable();
    EXPECT_EQ(pool.Allocate(1), nullptr);
    EXPECT_EQ(pool.Statistics(), TSTATISTICS{});

    pool.Initialize(platform::thread_number());
    EXPECT_EQ(pool.Allocate(1), nullptr);
    pool.Initialize(optimal_heap::no_thread);
    EXPECT_EQ(pool.Allocate(57), nullptr);
    void* const first = pool.Allocate(56);
    void* const second = pool.Allocate(7);
    EXPECT_EQ(first, cells[0].user_area.data());
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(second) % 16, 0U);
    EXPECT_NE(pool.Allocate(1), nullptr);
    EXPECT_EQ(pool.Allocate(1), nullptr);
    EXPECT_EQ(pool.Bytes_In_Use(), 64U);

    EXPECT_EQ(pool.Free(cells.data() + cells.size()), 0U);
    EXPECT_EQ(pool.Free(first), 56U);
    EXPECT_EQ(pool.Free(second), 7U);
    EXPECT_EQ(pool.Allocate(2), second);
    EXPECT_EQ(pool.Statistics(), (TSTATISTICS{true, 2, 3, 4, 1, 56, 3, 0}));

    pool.Disable();
    EXPECT_EQ(pool.Allocate(1), nullptr);
    EXPECT_EQ(pool.Free(second), 2U);
    EXPECT_EQ(pool.Statistics(), (TSTATISTICS{false, 1, 3, 0, 1, 56, 3, 0}));
}
