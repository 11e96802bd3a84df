#include "foundation/streams/ring_buffer.h"

#include <atomic>
#include <functional>
#include <memory>
#include <new>
#include <random>
#include <thread>

#include <gtest/gtest.h>
#include <sys/mman.h>

#include "tests/foundation/streams/two_processes.h"

using namespace ring_buffer;

namespace {

// A ring buffer in memory that is shared with a child process. Its counters begin shortly before 2^32, so they overflow during
// the test.
struct RingBuffer : testing::Test {
    static constexpr std::uint32_t start = 0xFFFF'FFFF - 100'000;

    void* const mapping = mmap(nullptr, Block_Size, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    Ring& ring = *static_cast<Ring*>(mapping);
    const MixedBytes content;
    std::uint64_t received = 0;
    bool intact = true; // whether all bytes were received as they were written

    RingBuffer() { ring.Read_Count = ring.Read_Count_Copy = ring.Write_Count = ring.Write_Count_Copy = start; }
    ~RingBuffer() override { munmap(mapping, Block_Size); }

    // Writes the bytes from `position` to `end`, in pieces of random size.
    void write(std::uint64_t position, std::uint64_t end) {
        std::mt19937 random(static_cast<unsigned>(position));
        while (position < end) {
            const auto span = Write_Span(ring);
            const std::size_t count = std::min<std::uint64_t>({span.size(), end - position, 1 + random() % 100'000});
            if (count == 0) std::this_thread::yield();
            content.copy(position, span.first(count));
            Commit_Write(ring, count);
            position += count;
        }
    }

    // Reads and checks the bytes in the ring until it is empty and the writer has stopped, or until `enough` bytes have been
    // received.
    void read_while(const std::function<bool()>& writer_runs, std::uint64_t enough = UINT64_MAX) {
        while (received < enough) {
            const bool last = !writer_runs();
            auto span = Read_Span(ring);
            if (span.empty() && last) return;
            if (span.empty()) std::this_thread::yield();
            for (; !span.empty(); span = Read_Span(ring)) {
                intact = intact && content.matches(received, span);
                Commit_Read(ring, span.size());
                received += span.size();
            }
        }
    }
};

} // namespace

TEST_F(RingBuffer, SpansEndAtTheEndOfTheData) {
    Reset(ring);
    const std::uint8_t* const data = ring.Ring_Data.data();
    EXPECT_EQ(Write_Span(ring).data(), data);
    EXPECT_EQ(Write_Span(ring).size(), Data_Size);
    EXPECT_TRUE(Read_Span(ring).empty());

    ring.Write_Count = ring.Write_Count_Copy = 262'100;
    ring.Read_Count = ring.Read_Count_Copy = 262'000;
    EXPECT_EQ(Read_Span(ring).size(), 100u);
    EXPECT_EQ(Write_Span(ring).data(), data + 262'100);
    EXPECT_EQ(Write_Span(ring).size(), 44u);
    Commit_Write(ring, 44);
    EXPECT_EQ(Write_Span(ring).data(), data);
    EXPECT_EQ(Write_Span(ring).size(), 262'000u);
    Commit_Write(ring, 262'000);
    EXPECT_TRUE(Write_Span(ring).empty());
    Commit_Read(ring, 100);
    EXPECT_EQ(Read_Span(ring).size(), 44u);
    EXPECT_EQ(Write_Span(ring).size(), 100u);

    // A faulty peer may write any values into the counters.
    ring.Read_Count = ring.Read_Count_Copy = 7;
    ring.Write_Count_Copy = 3;
    EXPECT_EQ(Read_Span(ring).size(), Data_Size - 7);
}

TEST_F(RingBuffer, CarriesBytesBetweenTwoProcesses) {
    const std::uint64_t total = amount("TEST_MEGABYTES", 50) * 1'000'000;
    Child writer([&] { write(0, total); });
    read_while([&] { return writer.runs(); });
    EXPECT_EQ(received, total);
    EXPECT_TRUE(intact);
    EXPECT_TRUE(writer.ended_well());
}

// Transfers bytes within one process, so that the thread sanitizer sees both sides.
TEST_F(RingBuffer, CarriesBytesBetweenTwoThreads) {
    constexpr std::uint64_t total = 20'000'000;
    std::atomic<bool> runs = true;
    std::jthread writer([&] {
        write(0, total);
        runs = false;
    });
    read_while([&] { return runs.load(); });
    EXPECT_EQ(received, total);
    EXPECT_TRUE(intact);
}

TEST_F(RingBuffer, AKilledWriterLeavesOnlyWholeSpans) {
    std::mt19937 random(5);
    for (int i = 0; i < 10; ++i) {
        // Each writer continues at the position where the one before it has stopped.
        Child writer([&] { write(received, UINT64_MAX); });
        const std::uint64_t enough = received + 1 + random() % 1'000'000;
        read_while([&] { return writer.runs(); }, enough);
        writer.kill_now();
        read_while([] { return false; });
        EXPECT_GE(received, enough);
        EXPECT_TRUE(intact);
        EXPECT_EQ(ring.Write_Count, static_cast<std::uint32_t>(start + received));
    }
}
