// The two filters of a connection, scrambling and compression: each alone, and both together between two processes.
#include <algorithm>
#include <array>
#include <memory>
#include <random>

#include <gtest/gtest.h>
#include <sys/socket.h>

#include "base/errors.h"
#include "base/root_stream.h"
#include "foundation/streams/compressor.h"
#include "foundation/streams/scrambler.h"
#include "tests/foundation/streams/recorder.h"
#include "tests/foundation/streams/two_processes.h"

using t3outputstream_blzpack::CT3OUTPUTSTREAM_BLZPACK;
using t3outputstream_krvcr::CT3OUTPUTSTREAM_KRVCR;
using Bytes = std::vector<std::uint8_t>;

namespace {

Bytes random_bytes(std::size_t size) {
    Bytes bytes(size);
    std::ranges::generate(bytes, std::mt19937(3));
    return bytes;
}

Bytes stored_block(const Bytes& content) {
    Bytes block(4 + content.size());
    std::ranges::copy(root_stream::to_bytes(static_cast<std::int32_t>(content.size())), block.begin());
    std::ranges::copy(content, block.begin() + 4);
    return block;
}

} // namespace

TEST(CompressingFilter, SendsTheExactBlocks) {
    const struct {
        Bytes written, sent;
    } cases[] = {
        {{}, {}},
        {{0x78, 0x79, 0x7a}, {0x03, 0x00, 0x00, 0x00, 0x78, 0x79, 0x7a}},
        {Bytes(499, 0x61), stored_block(Bytes(499, 0x61))},
        {Bytes(500, 0x61), {0xfa, 0xff, 0xff, 0xff, 0xf4, 0x01, 0x00, 0x00, 0x61, 0xab, 0xff, 0x00, 0x00, 0x00}},
        {random_bytes(64'000), stored_block(random_bytes(64'000))},
    };
    for (const auto& row : cases) {
        Recorder next;
        const auto filter = std::make_unique<CT3OUTPUTSTREAM_BLZPACK>(next);
        filter->Write(row.written);
        EXPECT_TRUE(next.bytes.empty());
        filter->Flush();
        EXPECT_EQ(next.bytes, row.sent);
        EXPECT_EQ(next.flushes, 1);
    }
}

TEST(Filters, SendFullBuffersAtOnceAndTheRestWhenFlushed) {
    Recorder next;
    const auto packing = std::make_unique<CT3OUTPUTSTREAM_BLZPACK>(next);
    packing->Write(random_bytes(150'000));
    EXPECT_EQ(next.bytes.size(), 2u * 64'004);
    packing->Close();
    EXPECT_EQ(next.bytes.size(), 150'000u + 3 * 4);
    EXPECT_EQ(next.flushes, 1);
    EXPECT_EQ(next.closes, 1);

    next.bytes.clear();
    CT3OUTPUTSTREAM_KRVCR scrambling(next);
    scrambling.Write(random_bytes(20'000));
    EXPECT_EQ(next.bytes.size(), 2u * 8'192);
    scrambling.Flush();
    EXPECT_EQ(next.bytes.size(), 20'000u);
}

TEST(ScramblingFilter, TheKeyRunsOverTheWholeStreamFromTheCommonStart) {
    const std::uint8_t usual = krvcr::starting_key();
    for (const auto& [key, scrambled] : {std::pair{usual, Bytes{0x5A, 0xFE, 0x02, 0x06, 0x2A}}, //
                                         std::pair{std::uint8_t{0xFF}, Bytes{0xFF, 0x00, 0x00, 0x00, 0x00}}}) {
        krvcr::set_starting_key(key);
        Recorder next;
        CT3OUTPUTSTREAM_KRVCR filter(next);
        filter.Write(Bytes(2));
        filter.Flush();
        filter.Write(Bytes(3));
        filter.Flush();
        EXPECT_EQ(next.bytes, scrambled);
        krvcr::Descramble(krvcr::Descramble(key, std::span(next.bytes).first(1)), std::span(next.bytes).subspan(1));
        EXPECT_EQ(next.bytes, Bytes(5));
    }
    krvcr::set_starting_key(usual);
}

namespace {

struct SocketOutput : t3outputstream::CT3OUTPUTSTREAM {
    int socket;
    explicit SocketOutput(int s) : socket(s) {}

    void Write(std::span<const std::uint8_t> data) override {
        while (!data.empty()) {
            const ssize_t sent = send(socket, data.data(), data.size(), MSG_NOSIGNAL);
            if (sent <= 0) throw errors::END_ERROR("the reader has gone");
            data = data.subspan(static_cast<std::size_t>(sent));
        }
    }
    void Close() override { shutdown(socket, SHUT_WR); }
};

// Reads scrambled and compressed bytes from a socket.
struct SocketInput {
    int socket;
    std::uint8_t key = krvcr::starting_key();

    bool fill(std::span<std::uint8_t> bytes) {
        if (recv(socket, bytes.data(), bytes.size(), MSG_WAITALL) != static_cast<ssize_t>(bytes.size())) return false;
        key = krvcr::Descramble(key, bytes);
        return true;
    }

    std::int32_t number() {
        std::array<std::uint8_t, 4> bytes{};
        return fill(bytes) ? root_stream::from_bytes<std::int32_t>(bytes) : 0;
    }

    // The bytes of the next block. Empty at the end of the stream.
    Bytes block() {
        const std::int32_t header = number();
        if (header >= 0) {
            Bytes stored(static_cast<std::size_t>(header));
            return stored.empty() || fill(stored) ? stored : Bytes();
        }
        Bytes unpacked(static_cast<std::size_t>(number()));
        Bytes packed(static_cast<std::size_t>(-header));
        return fill(packed) && blz::Depack(packed, unpacked) ? unpacked : Bytes();
    }
};

} // namespace

TEST(Filters, CarryMixedBytesBetweenTwoProcesses) {
    const std::uint64_t total = amount("TEST_MEGABYTES", 4) * 1'000'000;
    const MixedBytes content;
    int sockets[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, sockets), 0);
    Child writer([&] {
        close(sockets[0]);
        SocketOutput transport(sockets[1]);
        CT3OUTPUTSTREAM_KRVCR scrambling(transport);
        const auto packing = std::make_unique<CT3OUTPUTSTREAM_BLZPACK>(scrambling);
        std::mt19937 random(4);
        for (std::uint64_t position = 0; position < total;) {
            Bytes piece(std::min<std::uint64_t>(total - position, random() % (random() % 2 ? 2'000 : 150'000)));
            content.copy(position, piece);
            packing->Write(piece);
            if (random() % 2) packing->Flush();
            position += piece.size();
        }
        packing->Close();
    });
    close(sockets[1]);

    SocketInput input{sockets[0]};
    std::uint64_t received = 0;
    for (Bytes block = input.block(); !block.empty(); block = input.block()) {
        ASSERT_TRUE(content.matches(received, block)) << "within the block at " << received;
        received += block.size();
    }
    EXPECT_EQ(received, total);
    EXPECT_TRUE(writer.ended_well());
    close(sockets[0]);
}
