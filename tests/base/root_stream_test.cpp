#include "base/root_stream.h"

#include <gtest/gtest.h>

#include <variant>

#include "base/errors.h"
#include "tests/support/byte_stream.h"

// Examples of the kinds of records that occur in the system's formats.
namespace {

struct Head {
    std::uint32_t id = 0;
    bool active = false;
    void fields(auto&& f) {
        f(id);
        f(active);
    }
    bool operator==(const Head&) const = default;
};

// A status word is written with 11 bits and read with 16.
struct StatusWord {
    std::uint16_t& word;
    void put(root_stream::ROOT_STREAM& stream) const { root_stream::put(stream, static_cast<std::uint16_t>(word & 0x7FF)); }
    void get(root_stream::ROOT_STREAM& stream) { root_stream::get(stream, word); }
};

// The fields of the parent come first. Then follow a kind and a payload, whose type depends on the kind.
struct Choice : Head {
    std::uint8_t kind = 0;
    std::uint16_t status = 0;
    std::variant<std::monostate, std::int32_t, double> payload;

    void fields(auto&& f) {
        Head::fields(f);
        f(kind);
        if constexpr (f.reading) make_payload();
        f(StatusWord{status});
        std::visit([&](auto& value) { field(f, value); }, payload);
    }
    bool operator==(const Choice&) const = default;

private:
    static void field(auto&, std::monostate&) {}
    static void field(auto& f, auto& value) { f(value); }
    void make_payload() {
        if (kind == 1)
            payload = std::int32_t{};
        else if (kind == 2)
            payload = 0.0;
        else
            payload = std::monostate{};
    }
};

// One type with two forms: as a block with padding, or field by field.
struct Sample {
    double value = 0;
    std::uint8_t flags = 0;
    void fields(auto&& f) {
        f(value);
        f(flags);
    }
    bool operator==(const Sample&) const = default;
};
struct SampleBlock {
    Sample& sample;
    void put(root_stream::ROOT_STREAM& stream) const {
        root_stream::put(stream, sample);
        root_stream::put(stream, std::array<std::uint8_t, 3>{});
    }
    void get(root_stream::ROOT_STREAM& stream) {
        root_stream::get(stream, sample);
        root_stream::get<std::array<std::uint8_t, 3>>(stream);
    }
};
struct Pair {
    Sample plain, block;
    void fields(auto&& f) {
        f(plain);
        f(SampleBlock{block});
    }
    bool operator==(const Pair&) const = default;
};

} // namespace

TEST(RootStream, ARecordWithParentPayloadAndStatusWord) {
    Choice written;
    written.id = 0x04030201;
    written.active = true;
    written.kind = 1;
    written.status = 0xFFFF;
    written.payload = std::int32_t{-2};
    const std::vector<std::uint8_t> expected{1, 2, 3, 4, 1, 1, 0xFF, 0x07, 0xFE, 0xFF, 0xFF, 0xFF};
    EXPECT_EQ(bytes_of(written), expected);

    ByteStream stream(expected);
    stream.bytes[4] = 0x80; // a Boolean as another system may write it
    stream.bytes[7] = 0xFF;
    stream.longest_read = 1;
    EXPECT_EQ(root_stream::get<Choice>(stream), written);
    EXPECT_TRUE(stream.at_end());
}

TEST(RootStream, OneTypeWithTwoForms) {
    Pair written{{1.0, 2}, {1.0, 3}};
    ByteStream stream(bytes_of(written));
    EXPECT_EQ(stream.bytes.size(), 9u + 12u);
    EXPECT_EQ(root_stream::get<Pair>(stream), written);
}

TEST(RootStream, ADataEndInsideAValueIsAnEndError) {
    for (std::size_t length = 0; length < 8; ++length) {
        ByteStream stream{std::vector<std::uint8_t>(length)};
        EXPECT_THROW(root_stream::get<double>(stream), errors::END_ERROR) << length;
    }
}
