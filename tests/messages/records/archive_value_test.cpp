#include "messages/records/archive_value.h"

#include <gtest/gtest.h>

#include <limits>

#include "tests/support/byte_stream.h"

using namespace global::archivtyp;
using global::TOBJVALUETYPE;
using global::TSTATUSBIT;
using global::TUNIVAL;
using global::TUNIVALKIND;

namespace {

TARCHVALUE sample(double value = 1.5) {
    TARCHVALUE archived;
    archived.value = value;
    archived.time = 100.0;
    archived.status.set(TSTATUSBIT::VALID);
    archived.status.set(TSTATUSBIT::WEAK);
    archived.limit = global::TLIMITSTATE::H_LIMIT;
    archived.flags.set(global::TFLAGBIT::FB);
    archived.archive_flags.set(TARCHFLAG::DELETED);
    archived.spare = -2;
    return archived;
}

} // namespace

TEST(Archivtyp, BlockForm) {
    const TARCHVALUE values[] = {sample(), {}};
    ByteStream stream;
    StreamWrite(stream, values);
    ASSERT_EQ(stream.bytes.size(), 48u);
    const std::vector<std::uint8_t> words(stream.bytes.begin() + 16, stream.bytes.begin() + 24);
    EXPECT_EQ(words, (std::vector<std::uint8_t>{0x11, 0x30, 0x10, 0x00, 0x02, 0x00, 0xFE, 0xFF}));
    EXPECT_EQ(std::vector<std::uint8_t>(stream.bytes.begin() + 24, stream.bytes.end()), std::vector<std::uint8_t>(24));

    stream.bytes[17] |= 0x08; // the reserved bit has no meaning, but must be written back
    messages::List<TARCHVALUE> read;
    read.announce(2);
    StreamRead(stream, read);
    ASSERT_EQ(read.size(), 2u);
    EXPECT_EQ(read[0], values[0]);
    EXPECT_EQ(read[1], values[1]);
    ByteStream again;
    StreamWrite(again, read);
    EXPECT_EQ(again.bytes, stream.bytes);

    ByteStream cut({stream.bytes.begin(), stream.bytes.end() - 1});
    EXPECT_THROW(StreamRead(cut, read), errors::END_ERROR);
    TARCHVALUE odd;
    odd.limit = static_cast<global::TLIMITSTATE>(16);
    EXPECT_THROW(StreamWrite(again, std::span(&odd, 1)), errors::RANGE_ERROR);
}

TEST(Archivtyp, FieldForm) {
    ByteStream stream;
    put(stream, sample());
    std::vector<std::uint8_t> end{0x11, 0x00, 3};
    end.resize(3 + 16);
    end[3 + 4] = 1;
    end.insert(end.end(), {0x02, 0x00, 0xFE, 0xFF});
    ASSERT_EQ(stream.bytes.size(), 39u);
    EXPECT_EQ(std::vector<std::uint8_t>(stream.bytes.begin() + 16, stream.bytes.end()), end);
    EXPECT_EQ(root_stream::get<TARCHVALUE>(stream), sample());
}

TEST(Archivtyp, Image) {
    EXPECT_EQ(Image(sample()).substr(0, 5), "Time:");
    EXPECT_EQ(
        Image(sample()).substr(28),
        ",Value: 1.50000000000000E+00,Status:TFFFTFFFFFF,Limits:H_LIMIT,Flags=FTFFFFFFFFFFFFFF,ArchFlags=FFFFTFFFFFFFFFFF");
    TARCHVALUE odd;
    odd.limit = static_cast<global::TLIMITSTATE>(6);
    EXPECT_THROW(Image(odd), errors::RANGE_ERROR);
}

TEST(Archivtyp, Flags) {
    TARCHVALUE archived = sample();
    EXPECT_FALSE(Is_Valid(archived));
    archived.archive_flags = {};
    archived.archive_flags.set(TARCHFLAG::UNBLOCK);
    EXPECT_TRUE(Is_Valid(archived));
    archived.status = {};
    EXPECT_FALSE(Is_Valid(archived));

    EXPECT_EQ(Plain_Flags({0xFFFF}), 0x7DFF);
    EXPECT_EQ(conversions::global::archivtyp::From_Integer(65535).word, 65535);
    EXPECT_THROW(conversions::global::archivtyp::From_Integer(65536), errors::RANGE_ERROR);
    EXPECT_THROW(conversions::global::archivtyp::From_Integer(-1), errors::RANGE_ERROR);
}

TEST(Archivtyp, FromValue) {
    TUNIVAL value(TUNIVALKIND::INT, 7);
    value.time = 3.0;
    value.limit = global::TLIMITSTATE::L_LIMIT;
    value.status = TSTATUSBIT::WEAK;
    TARCHVALUE expected;
    expected.time = 3.0;
    expected.limit = global::TLIMITSTATE::L_LIMIT;
    EXPECT_EQ(From_UniVal(value), expected);
    value.status.set(TSTATUSBIT::VALID);
    expected.value = 7.0;
    expected.status = value.status;
    EXPECT_EQ(From_UniVal(value), expected);
}

TEST(Archivtyp, ToValue) {
    using enum TOBJVALUETYPE;
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    struct Case {
        TOBJVALUETYPE type;
        double value;
        TUNIVALKIND kind;
        global::Payload payload;
        bool valid = true;
    };
    const auto code = [](int number) { return static_cast<std::uint8_t>(number); };
    const Case cases[] = {
        {BO, 1.49, TUNIVALKIND::BO, code(1)},
        {BO, 2.5, TUNIVALKIND::BO, code(0), false},
        {LI, nan, TUNIVALKIND::BO, code(0), false},
        {ST, 5.0, TUNIVALKIND::ST, code(5)},
        {PR, 4.0, TUNIVALKIND::PR, code(0), false},
        {QI, 4.4, TUNIVALKIND::QX, code(4)},
        {QI, -0.4, TUNIVALKIND::QX, code(0)},
        {QI, -0.6, TUNIVALKIND::QX, code(0), false},
        {CE, -2.5, TUNIVALKIND::INT, -3},
        {INT, -2147483648.4, TUNIVALKIND::INT, std::numeric_limits<std::int32_t>::min()},
        {AE, 2.5, TUNIVALKIND::RE, 2.5},
        {TOA, 2.5, TUNIVALKIND::TMA, 2.5},
        {TIR, 2.5, TUNIVALKIND::TMR, 2.5},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(enumeration::image(c.type));
        SCOPED_TRACE(c.value);
        const TUNIVAL value = To_UniVal(sample(c.value), c.type);
        EXPECT_EQ(value.kind(), c.kind);
        EXPECT_EQ(value.payload(), c.payload);
        EXPECT_EQ(value.status.has(TSTATUSBIT::VALID), c.valid);
        EXPECT_TRUE(value.status.has(TSTATUSBIT::WEAK));
        EXPECT_EQ(value.limit, global::TLIMITSTATE::H_LIMIT);
        EXPECT_EQ(value.obj_value_type, c.type);
        EXPECT_EQ(value.time, 100.0);
        EXPECT_TRUE(value.flags.has(global::TFLAGBIT::FB));
    }

    const TUNIVAL too_large = To_UniVal(sample(2147483647.0), INT);
    EXPECT_EQ(too_large.integer(), 0);
    EXPECT_EQ(too_large.status, global::TVALUESTATUS());
    EXPECT_THROW(To_UniVal(sample(-2147483648.5), INT), errors::RANGE_ERROR);
    EXPECT_THROW(To_UniVal(sample(), static_cast<TOBJVALUETYPE>(30)), errors::RANGE_ERROR);
    EXPECT_EQ(To_UniVal(sample(), TXTI), TUNIVAL());
    EXPECT_EQ(To_UniVal(sample(), UNUSED_1), TUNIVAL());
}
