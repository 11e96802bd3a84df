#include "foundation/containers/blob.h"

#include <gtest/gtest.h>

#include <string_view>

#include <sys/resource.h>

#include "base/errors.h"
#include "tests/support/byte_stream.h"

using controlledblob::Append;
using controlledblob::CBLOB;
using Bytes = std::vector<std::uint8_t>;

namespace {

CBLOB blob(std::string_view text) { return CBLOB{Bytes(text.begin(), text.end())}; }

long peak_memory_kib() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    return usage.ru_maxrss;
}

} // namespace

TEST(ControlledBlob, StreamForm) {
    const struct {
        CBLOB written;
        Bytes bytes;
        CBLOB read;
    } cases[] = {
        {CBLOB{}, {0, 0, 0, 0}, CBLOB{}},
        {blob(""), {0, 0, 0, 0}, CBLOB{}},
        {blob("abc"), {3, 0, 0, 0, 'a', 'b', 'c'}, blob("abc")},
    };
    for (const auto& row : cases) {
        EXPECT_EQ(bytes_of(row.written), row.bytes);
        ByteStream stream(row.bytes);
        stream.longest_read = 2;
        CBLOB read = blob("old content");
        get(stream, read);
        EXPECT_EQ(read, row.read);
        EXPECT_TRUE(stream.at_end());
    }
}

TEST(ControlledBlob, ANegativeLengthReadsAsABlockWithoutBytes) {
    ByteStream stream{0xFF, 0xFF, 0xFF, 0xFF, 7};
    EXPECT_EQ(root_stream::get<CBLOB>(stream), blob(""));
    EXPECT_EQ(stream.position, 4u);
}

TEST(ControlledBlob, MoreThanOneStepOfTheGrowingBuffer) {
    Bytes content(2'500'001);
    for (std::size_t i = 0; i < content.size(); ++i) content[i] = static_cast<std::uint8_t>(i * 31 + (i >> 16));
    ByteStream stream(bytes_of(CBLOB{content}));
    stream.longest_read = 65'537;
    EXPECT_TRUE(root_stream::get<CBLOB>(stream) == CBLOB{content});
}

TEST(ControlledBlob, AFalseLengthCostsNoMemory) {
    ByteStream stream{0xFF, 0xFF, 0xFF, 0x7F, 0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    CBLOB target = blob("old");
    const long before = peak_memory_kib();
    EXPECT_THROW(get(stream, target), errors::END_ERROR);
    EXPECT_LT(peak_memory_kib() - before, 16 * 1024);
    EXPECT_EQ(target, blob("old"));
}

TEST(ControlledBlob, NullAndEmptyDiffer) {
    EXPECT_EQ(CBLOB::Create({}), CBLOB{});
    EXPECT_NE(CBLOB{}, blob(""));
    EXPECT_NE(blob("ab"), blob("abc"));
    CBLOB target;
    Append(target, {});
    EXPECT_EQ(target, blob(""));
}

TEST(ControlledBlob, Append) {
    const CBLOB source = blob("abc");
    CBLOB target = source;
    Append(target, target.bytes().subspan(1));
    Append(target, {});
    EXPECT_EQ(target, blob("abcbc"));
    EXPECT_EQ(source, blob("abc"));

    // One byte more than a length field can express. The bytes themselves are never read.
    const std::span<const std::uint8_t> too_many(target.bytes().data(), 0x7FFFFFFF - 4);
    EXPECT_THROW(Append(target, too_many), errors::RANGE_ERROR);
    EXPECT_EQ(target, blob("abcbc"));
}
