#include "values/global/value.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>

#include "tests/support/byte_stream.h"

using namespace global;
using root_stream::get;

namespace {

constexpr double not_a_number = std::numeric_limits<double>::quiet_NaN();

// A record with unusual elements: a text, an element of the kind "array", and an element of an unknown kind.
TUNIVAL strange_record() {
    RecordPayload record;
    TUNIVALELEM text(TUNIVALKIND::TXT, std::string("\xC3\xA9"));
    text.status = TVALUESTATUS(0xFFFF);
    record.elements.Append(text);
    record.elements.Append(TUNIVALELEM(TUNIVALKIND::ARR));
    record.elements.Append(TUNIVALELEM(static_cast<TUNIVALKIND>(200)));
    record.word = 7;
    record.columns = 3;
    return TUNIVAL(TUNIVALKIND::REC, record);
}

TEST(Value, Defaults) {
    EXPECT_EQ(TUNIVAL().kind(), TUNIVALKIND::NAN_);
    EXPECT_FALSE(TUNIVAL().status.has(TSTATUSBIT::VALID));
    EXPECT_EQ(TUNIVAL(TUNIVALKIND::BO).code(), 0);
    for (const TUNIVALKIND kind : {TUNIVALKIND::ST, TUNIVALKIND::AL, TUNIVALKIND::PR, TUNIVALKIND::QX}) {
        EXPECT_EQ(TUNIVAL(kind).code(), 1);
    }
    EXPECT_THROW(TUNIVAL(static_cast<TUNIVALKIND>(13)), errors::RANGE_ERROR);
    EXPECT_THROW(TUNIVAL(TUNIVALKIND::INT, 1.0), errors::RANGE_ERROR);
    EXPECT_THROW(TUNIVAL(TUNIVALKIND::INT).text(), errors::RANGE_ERROR);
}

TEST(Value, EqualityIsToTheBit) {
    TUNIVAL left(TUNIVALKIND::INT), right(TUNIVALKIND::INT);
    left.status = TVALUESTATUS(0xF801);
    right.status = TSTATUSBIT::VALID;
    EXPECT_EQ(left, right);
    right.time = 0.0001;
    EXPECT_NE(left, right);
    left.time = right.time = not_a_number;
    EXPECT_NE(left, right);
    EXPECT_NE(TUNIVAL(TUNIVALKIND::RE, not_a_number), TUNIVAL(TUNIVALKIND::RE, not_a_number));

    const TUNIVAL record = strange_record();
    TUNIVAL other = strange_record();
    EXPECT_EQ(record, other);
    other.record().columns = 1;
    EXPECT_NE(record, other);
}

TEST(Value, AChangeOfASharedBlockIsSeenByItsHolderAlone) {
    TARR first;
    first.Set_Length(3);
    TARR second = first;
    second.Set_Element(2, TUNIVALELEM(TUNIVALKIND::TXT));
    EXPECT_EQ(first.Constant_Element(2).kind(), TUNIVALKIND::NAN_);
    EXPECT_EQ(second.Constant_Element(2).kind(), TUNIVALKIND::TXT);
    second.Insert(4, second);
    EXPECT_EQ(second.Length(), 6);
    EXPECT_EQ(second.Constant_Element(5).kind(), TUNIVALKIND::TXT);
    second.Replace(2, 6, second, 1); // overlapping, upwards
    EXPECT_EQ(second.Constant_Element(3).kind(), TUNIVALKIND::TXT);
    EXPECT_EQ(second.Constant_Element(6).kind(), TUNIVALKIND::TXT);
    second.Resize(2);
    EXPECT_EQ(second.Length(), 2);
    EXPECT_THROW(second.Constant_Element(3), errors::RANGE_ERROR);
    EXPECT_THROW(second.Replace(1, 2, first, std::numeric_limits<std::int32_t>::max()), errors::RANGE_ERROR);
    EXPECT_EQ(first.Length(), 3);
}

// Two threads begin with the same memory block, and nobody else refers to it. The first change of one thread works on a copy.
// The other thread can then change the original block, if its change comes late enough.
TEST(Value, ThreadsThatShareABlockSeeOnlyTheirOwnChanges) {
    const std::string text(40, 'x');
    const auto work = [&text](TUNIVAL value, std::int32_t mark) {
        EXPECT_EQ(value.array().Constant_Element(2).payload(), PlainPayload(text));
        value.array().Set_Element(2, TUNIVALELEM(TUNIVALKIND::INT, mark));
        const TUNIVAL copy = value;
        value.array().Set_Element(1, TUNIVALELEM(TUNIVALKIND::INT, mark));
        EXPECT_EQ(copy.array().Constant_Element(1).kind(), TUNIVALKIND::NAN_);
        EXPECT_EQ(value.array().Constant_Element(2).payload(), PlainPayload(mark));
    };
    for (int round = 0; round < 100; ++round) {
        TUNIVAL value(TUNIVALKIND::ARR);
        value.array().Set_Length(2);
        value.array().Set_Element(2, TUNIVALELEM(TUNIVALKIND::TXT, text));
        std::jthread other(work, value, 1000);
        work(std::move(value), 2000);
    }
}

TEST(ValueStream, ExactBytes) {
    TUNIVAL integer(TUNIVALKIND::INT, 12);
    integer.status = TVALUESTATUS(0x0701);
    integer.limit = TLIMITSTATE{3};
    integer.proc_alarm_type = TPROCALARMTYPE{4};
    integer.obj_value_type = TOBJVALUETYPE{5};
    integer.flags.word = 0x8006;
    integer.time = 1.0;
    integer.proc_alarm_time = -2.5;
    integer.id = {.object = 9, .index = 10, .column = 11};
    const std::vector<std::uint8_t> expected{2,  1, 7, 3, 4,  5, 6,    0x80,              // kind to flags
                                             0,  0, 0, 0, 0,  0, 0xF0, 0x3F,              // time
                                             0,  0, 0, 0, 0,  0, 0x04, 0xC0,              // time of the alarm
                                             9,  0, 0, 0, 10, 0, 0,    0,    11, 0, 0, 0, // id
                                             12, 0, 0, 0};
    EXPECT_EQ(bytes_of(integer), expected);
    EXPECT_EQ(bytes_of(TUNIVAL()), std::vector<std::uint8_t>(36));

    std::vector<std::uint8_t> bytes = bytes_of(strange_record());
    ASSERT_EQ(bytes.size(), 36u + 4 + (36 + 8 + 2) + 36 + 36 + 8);
    EXPECT_EQ(bytes[41], 0xFF); // the status of the first element: 16 bits, of which 11 are written
    EXPECT_EQ(bytes[42], 0x07);
    EXPECT_EQ(std::vector(bytes.end() - 8, bytes.end()), (std::vector<std::uint8_t>{7, 0, 0, 0, 3, 0, 0, 0}))
        << "word, columns";
    bytes[42] = 0xFF;
    ByteStream stream(bytes);
    const auto read = get<TUNIVAL>(stream);
    EXPECT_TRUE(stream.at_end());
    EXPECT_EQ(read, strange_record());
    EXPECT_EQ(read.record().elements.Constant_Element(1).status.word, 0xFFFF);
}

TEST(ValueStream, HostileBytes) {
    const std::vector<std::uint8_t> whole = bytes_of(strange_record());
    TUNIVAL kept(TUNIVALKIND::INT, 5);
    for (std::size_t length = 0; length < whole.size(); ++length) {
        ByteStream cut(std::vector(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)));
        EXPECT_THROW(get(cut, kept), errors::END_ERROR) << length;
    }
    EXPECT_EQ(kept.integer(), 5);

    ByteStream many(whole); // announces 2^31 - 1 elements
    many.bytes[36] = many.bytes[37] = many.bytes[38] = 0xFF;
    many.bytes[39] = 0x7F;
    EXPECT_THROW(get<TUNIVAL>(many), errors::Failure);

    ByteStream negative(whole);
    negative.bytes[39] = 0x80;
    EXPECT_THROW(get<TUNIVAL>(negative), errors::RANGE_ERROR);
    ByteStream negative_columns(whole);
    negative_columns.bytes.back() = 0x80;
    EXPECT_THROW(get<TUNIVAL>(negative_columns), errors::RANGE_ERROR);
    ByteStream unknown{13, 0, 0};
    EXPECT_THROW(get<TUNIVAL>(unknown), errors::RANGE_ERROR);
    EXPECT_EQ(unknown.position, 1u);
}

} // namespace
