#include "streams/core/memory_input_stream.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "streams/core/data_streams.h"

TEST(MemoryInputStream, RecordsOfAllThreadsArriveWholeAndInTheirOrder) {
    constexpr std::uint32_t writers = 4;
    constexpr std::uint32_t records = 300;
    constexpr std::size_t words = 4001; // so that some records cross the boundary of a chunk
    const auto stream = std::make_unique<t3inputstream_mem::CT3INPUTSTREAM_MEM>();
    std::vector<std::jthread> threads;
    for (std::uint32_t writer = 0; writer < writers; ++writer) {
        threads.emplace_back([&, writer] {
            for (std::uint32_t number = 0; number < records; ++number) {
                const std::vector<std::uint32_t> record(words, writer << 16 | number);
                stream->Append({reinterpret_cast<const std::uint8_t*>(record.data()), words * sizeof(std::uint32_t)});
            }
        });
    }
    t3datainputstream::TDATAINPUTSTREAM reader(*stream);
    std::vector<std::uint32_t> next(writers);
    std::vector<std::uint32_t> record(words);
    for (std::uint32_t i = 0; i < writers * records; ++i) {
        reader.Read_Exact({reinterpret_cast<std::uint8_t*>(record.data()), words * sizeof(std::uint32_t)});
        const std::uint32_t writer = record[0] >> 16;
        ASSERT_LT(writer, writers);
        ASSERT_EQ(record, std::vector<std::uint32_t>(words, writer << 16 | next[writer]++));
    }
}
