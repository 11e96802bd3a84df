#include "foundation/streams/memory_streams.h"

#include <array>

#include <gtest/gtest.h>

using stream_buf::dynamic::CSTREAMBUFFERDYNAMIC;
using stream_buf::memory::CSTREAMBUFFERMEMORY;
using Bytes = std::vector<std::uint8_t>;

TEST(MemoryStream, TakesWhatFitsAndThenRaises) {
    Bytes block(10, 9);
    const Bytes eleven{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    CSTREAMBUFFERMEMORY stream(block);
    EXPECT_THROW(stream.Write(eleven), stream_buf::E_STREAM_FULL);
    EXPECT_EQ(block, Bytes(eleven.begin(), eleven.end() - 1));
    EXPECT_NO_THROW(CSTREAMBUFFERMEMORY(block).Write(block));

    const Bytes constant = block;
    EXPECT_THROW(CSTREAMBUFFERMEMORY(constant).Write(Bytes{1}), stream_buf::E_STREAM_FULL);
    EXPECT_THROW(CSTREAMBUFFERMEMORY(std::span<const std::uint8_t>(block.data(), std::size_t{1} << 31)), errors::RANGE_ERROR);
}

TEST(MemoryStream, DeliversTheWholeBlockAndThenNothing) {
    const Bytes block{1, 0, 0, 0, 2, 3};
    CSTREAMBUFFERMEMORY stream(block);
    EXPECT_EQ(root_stream::get<std::int32_t>(stream), 1);
    std::array<std::uint8_t, 4> rest{};
    EXPECT_EQ(stream.Read(rest), 2u);
    EXPECT_EQ(rest, (std::array<std::uint8_t, 4>{2, 3, 0, 0}));
    EXPECT_EQ(stream.Read(rest), 0u);
    EXPECT_THROW(root_stream::get<std::int32_t>(stream), errors::END_ERROR);
}

TEST(GrowingStream, DeliversWhatWasWritten) {
    CSTREAMBUFFERDYNAMIC stream;
    for (std::uint32_t i = 0; i < 1000; ++i) root_stream::put(stream, i);
    for (std::uint32_t i = 0; i < 997; ++i) ASSERT_EQ(root_stream::get<std::uint32_t>(stream), i);
    EXPECT_EQ(stream.Length_Int(), 12);

    stream.Data()[0] = 7; // fills in a count that is known only later
    EXPECT_EQ(root_stream::get<std::uint32_t>(stream), 999 / 256 * 256 + 7);
    Bytes rest(100);
    EXPECT_EQ(stream.Read(rest), 8u);

    stream.Write(rest);
    stream.Reset();
    EXPECT_EQ(stream.Length(), 0u);
    EXPECT_EQ(stream.Read(rest), 0u);
}

TEST(GrowingStream, RefusesWhatIsTooLargeAndStaysAsItWas) {
    CSTREAMBUFFERDYNAMIC stream;
    root_stream::put(stream, std::uint8_t{5});
    const std::uint8_t byte = 0;
    EXPECT_THROW(stream.Write(std::span(&byte, 3'758'096'384)), errors::STORAGE_ERROR);
    EXPECT_EQ(stream.Length(), 1u);
    EXPECT_EQ(root_stream::get<std::uint8_t>(stream), 5);
}
