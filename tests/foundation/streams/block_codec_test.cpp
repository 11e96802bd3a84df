#include "foundation/streams/block_codec.h"

#include <algorithm>
#include <memory>
#include <random>
#include <string_view>
#include <vector>

#include <gtest/gtest.h>

#include "base/errors.h"
#include "tests/foundation/streams/two_processes.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes bytes(std::string_view text) { return {text.begin(), text.end()}; }

Bytes pack(const Bytes& source, blz::WorkMemory& memory) {
    Bytes packed(blz::Max_Packed_Size(source.size()));
    packed.resize(blz::Pack(source, packed, memory));
    packed.shrink_to_fit(); // so that the sanitizer sees a read past the end
    return packed;
}

Bytes pack_alone(const Bytes& source) { return pack(source, *std::make_unique<blz::WorkMemory>()); }

} // namespace

TEST(Blz, PacksToTheExactBytes) {
    const struct {
        Bytes source, packed;
    } cases[] = {
        {{}, {}},
        {{0x78}, {0x78}},
        {bytes("abcabcabcabc"), {0x61, 0x00, 0x3c, 0x62, 0x63, 0x02}},
        {Bytes(500, 0x61), {0x61, 0xab, 0xff, 0x00, 0x00, 0x00}},
    };
    for (const auto& row : cases) EXPECT_EQ(pack_alone(row.source), row.packed);

    Bytes small(blz::Max_Packed_Size(500) - 1);
    EXPECT_THROW(blz::Pack(Bytes(500), small, *std::make_unique<blz::WorkMemory>()), errors::RANGE_ERROR);
}

// The work memory is not cleared between blocks, and its positions start again from 0 after 2^32. Neither may affect the
// result.
TEST(Blz, EarlierBlocksLeaveNoTraceAndEveryBlockComesBack) {
    const MixedBytes content;
    const auto memory = std::make_unique<blz::WorkMemory>();
    memory->begin_block(0xFFFF'FFFF - 100'000);
    std::mt19937 random(1);
    std::vector<std::size_t> sizes{1, 2, 3, 4, 5, 6, 7, 8, 9, 64'000, 64'000, 500, 500};
    for (int i = 0; i < 20; ++i) sizes.push_back(random() % 64'000);
    for (const std::size_t size : sizes) {
        Bytes source(size);
        content.copy(random(), source);
        const Bytes packed = pack(source, *memory);
        ASSERT_EQ(packed, pack_alone(source)) << size;
        Bytes unpacked(size);
        ASSERT_TRUE(blz::Depack(packed, unpacked)) << size;
        ASSERT_EQ(unpacked, source);
    }
}

TEST(Blz, RefusesWhatGivesNoWholeBlock) {
    const struct {
        const char* what;
        Bytes packed;
        std::size_t size;
        bool good;
    } cases[] = {
        {"nothing wanted", {}, 0, true},
        {"no data", {}, 1, false},
        {"ends before a tag word", {0x61}, 2, false},
        {"ends inside a tag word", {0x61, 0x00}, 2, false},
        {"ends before a literal", {0x61, 0x00, 0x00}, 2, false},
        {"a copy of 4 bytes", {0x61, 0x00, 0x80, 0x00}, 5, true},
        {"the same past the end", {0x61, 0x00, 0x80, 0x00}, 4, false},
        {"the same from before the start", {0x61, 0x00, 0x80, 0x01}, 5, false},
        {"the same without its last byte", {0x61, 0x00, 0x80}, 5, false},
        {"the same and a literal that is left over", {0x61, 0x00, 0x80, 0x00, 0x62}, 5, false},
        {"data for an empty block", {0x61}, 0, false},
        {"a number without end", Bytes(100, 0xFF), 64'000, false},
    };
    for (const auto& row : cases) {
        Bytes block(row.size);
        EXPECT_EQ(blz::Depack(row.packed, block), row.good) << row.what;
        if (row.good) {
            EXPECT_EQ(block, Bytes(row.size, 0x61)) << row.what;
        }
    }
}

// With the address sanitizer, this test also checks that no byte outside the two buffers is accessed.
TEST(Blz, HostileBytesEndInARefusalOrInTheWholeBlock) {
    const MixedBytes content;
    const auto memory = std::make_unique<blz::WorkMemory>();
    std::mt19937 random(2);
    std::uint64_t whole = 0;
    const std::uint64_t rounds = amount("TEST_HOSTILE_BLOCKS", 20'000);
    for (std::uint64_t i = 0; i < rounds; ++i) {
        const std::size_t size = 1 + random() % (i % 100 == 0 ? 64'000 : 1'000);
        Bytes packed(1 + random() % 300);
        if (i % 4 == 0) {
            std::ranges::generate(packed, random);
        } else {
            Bytes source(size);
            content.copy(random(), source);
            packed = pack(source, *memory);
            for (auto changes = random() % 4; changes > 0; --changes) {
                packed[random() % packed.size()] ^= static_cast<std::uint8_t>(1 << random() % 8);
            }
            if (random() % 4 == 0) packed = Bytes(packed.begin(), packed.begin() + random() % packed.size());
        }
        // The two buffers have different contents before. So a byte that was not written would differ.
        Bytes first(size, 0x00), second(size, 0xFF);
        const bool good = blz::Depack(packed, first);
        ASSERT_EQ(blz::Depack(packed, second), good);
        if (good) {
            ASSERT_EQ(first, second);
            ++whole;
        }
    }
    EXPECT_GT(whole, rounds / 100);
    EXPECT_LT(whole, rounds);
    RecordProperty("whole_blocks", std::to_string(whole));
}
