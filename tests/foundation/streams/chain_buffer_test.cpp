#include "foundation/streams/chain_buffer.h"

#include <condition_variable>
#include <mutex>
#include <random>
#include <thread>
#include <vector>

#include <gtest/gtest.h>

#include "base/errors.h"
#include "base/root_stream.h"
#include "foundation/streams/memory_streams.h"

using chain_buffer::Chain;
using Bytes = std::vector<std::uint8_t>;

TEST(SendChain, TheReaderGetsWhatIsMarkedChunkByChunk) {
    Chain chain;
    EXPECT_TRUE(chain.Read().empty());
    chain.Append(Bytes{1, 2, 3});
    EXPECT_TRUE(chain.Read().empty());
    chain.Mark_Tail();
    const auto first = chain.Read();
    chain.Append(Bytes(Chain::Chunk_Size - 3, 4)); // fills the chunk exactly
    EXPECT_EQ(Bytes(first.begin(), first.end()), (Bytes{1, 2, 3}));
    EXPECT_TRUE(chain.Read().empty());

    chain.Append(Bytes(2 * Chain::Chunk_Size + 5, 5));
    chain.Mark_Tail();
    EXPECT_EQ(chain.chunk_count(), 4u);
    std::vector<std::size_t> lengths;
    for (auto span = chain.Read(); !span.empty(); span = chain.Read()) lengths.push_back(span.size());
    EXPECT_EQ(lengths, (std::vector<std::size_t>{Chain::Chunk_Size - 3, Chain::Chunk_Size, Chain::Chunk_Size, 5}));
    EXPECT_EQ(chain.chunk_count(), 1u);
}

TEST(SendChain, ALengthIsPutBeforeItsRecordAcrossTwoChunks) {
    Chain chain;
    chain.Append(Bytes(Chain::Chunk_Size - 2));
    chain.Mark_Tail();
    chain.Read();

    EXPECT_EQ(chain.Count, Chain::Chunk_Size - 2);
    const Chain::Place length = chain.Reserve(4);
    EXPECT_EQ(chain.Count, Chain::Chunk_Size + 2);
    chain.Count = 0;
    chain_buffer::CTYPEDOUTPUTSTREAM_MEMBUFFERTRANS stream(chain);
    root_stream::put(stream, std::uint16_t{0x0605});
    EXPECT_THROW(Chain::Copy_Out(length, Bytes(5)), errors::LENGTH_ERROR);
    Chain::Copy_Out(length, root_stream::to_bytes(chain.Count));
    chain.Mark_Tail();
    for (const Bytes& expected : {Bytes{2, 0}, Bytes{0, 0, 5, 6}, Bytes{}}) {
        const auto read = chain.Read();
        EXPECT_EQ(Bytes(read.begin(), read.end()), expected);
    }
    std::uint8_t byte = 0;
    EXPECT_THROW(root_stream::get(stream, byte), errors::PROGRAM_ERROR);
}

namespace {

constexpr std::uint32_t writers = 4;
constexpr std::uint32_t records_each = 400;

struct RecordHead {
    std::uint32_t writer = 0, number = 0, length = 0;
    void fields(auto&& f) { f(writer), f(number), f(length); }
};

std::uint8_t content_of(const RecordHead& head) { return static_cast<std::uint8_t>(head.writer * 64 + head.number % 64); }

// Uses the buffer as a send queue, in the same way as its owner does.
struct Queue {
    std::mutex lock;
    std::condition_variable marked;
    Chain chain;

    void append(std::span<const std::uint8_t> record) {
        {
            const std::lock_guard guard(lock);
            chain.Append(record);
            chain.Mark_Tail();
        }
        marked.notify_one();
    }

    std::span<const std::uint8_t> read() {
        std::unique_lock guard(lock);
        std::span<const std::uint8_t> span;
        marked.wait(guard, [&] { return !(span = chain.Read()).empty(); });
        return span;
    }
};

void write_records(Queue& queue, std::uint32_t writer) {
    std::mt19937 random(writer);
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC record;
    for (std::uint32_t number = 0; number < records_each; ++number) {
        const RecordHead head{writer, number, static_cast<std::uint32_t>(random() % (number % 100 == 0 ? 1'500'000 : 3'000))};
        record.Reset();
        root_stream::put(record, head);
        record.Write(Bytes(head.length, content_of(head)));
        queue.append(record.Data());
    }
}

// Reads the queue as a stream. It uses the returned spans without holding the lock.
struct QueueReader : root_stream::ROOT_STREAM {
    Queue& queue;
    std::span<const std::uint8_t> rest;
    explicit QueueReader(Queue& q) : queue(q) {}

    void Write(std::span<const std::uint8_t>) override {}
    std::size_t Read(std::span<std::uint8_t> buffer) override {
        if (rest.empty()) rest = queue.read();
        const std::size_t count = std::min(buffer.size(), rest.size());
        std::copy_n(rest.begin(), count, buffer.begin());
        rest = rest.subspan(count);
        return count;
    }
};

} // namespace

TEST(SendChain, RecordsOfFourWritersStayWholeAndInOrder) {
    Queue queue;
    std::vector<std::jthread> threads;
    for (std::uint32_t writer = 0; writer < writers; ++writer) threads.emplace_back(write_records, std::ref(queue), writer);

    QueueReader reader(queue);
    std::array<std::uint32_t, writers> next{};
    for (std::uint32_t i = 0; i < writers * records_each; ++i) {
        const auto head = root_stream::get<RecordHead>(reader);
        ASSERT_LT(head.writer, writers);
        ASSERT_EQ(head.number, next[head.writer]++);
        Bytes content(head.length);
        root_stream::read_all(reader, content);
        ASSERT_EQ(content, Bytes(head.length, content_of(head)));
    }
    threads.clear();
    EXPECT_TRUE(queue.chain.Read().empty());
    EXPECT_EQ(queue.chain.chunk_count(), 1u);
}
