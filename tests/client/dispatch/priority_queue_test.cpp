#include "client/dispatch/priority_queue.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/thread.h"

namespace {

unicom::Channel_Message element(std::uint32_t number) {
    auto message = std::make_unique<m::CMESSAGE>();
    message->header.transNr = number;
    return {nullptr, std::move(message)};
}

} // namespace

TEST(PriorityQueue, ServesTheHighestLevelFirst) {
    queueprio_mpsc::TQUEUE queue;
    for (const auto& [number, level] : {std::pair{1u, 3u}, {2u, 0u}, {3u, 15u}, {4u, 3u}}) queue.Put(element(number), level);
    for (const std::uint32_t level : {16u, 0xFFFFFFFFu}) EXPECT_THROW(queue.Put(element(9), level), errors::RANGE_ERROR);
    EXPECT_EQ(queue.Count(), 4);
    for (const std::uint32_t number : {3u, 1u, 4u, 2u}) EXPECT_EQ(queue.Get().message->header.transNr, number);
    EXPECT_TRUE(queue.Is_Empty());

    platform::Thread producer("producer", 0, [&] { queue.Put({}, 7); });
    EXPECT_EQ(queue.Get().message, nullptr); // waits for the element
    producer.join();
}
