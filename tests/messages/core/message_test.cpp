// Small message classes that show all the ways in which real message classes are built.
#include "messages/core/message.h"

#include <gtest/gtest.h>

#include "messages/core/class_registry.h"
#include "messages/core/list.h"
#include "messages/records/shared_records.h"
#include "tests/support/byte_stream.h"

using messages::List;

namespace {

// Has two counts before the header, in a different order from the lists, and a list that is written member by member: first one
// member of all rows, then the next.
struct CLISTS : m::CMESSAGE {
    struct Row {
        std::string name;
        bool mark = false;
        bool operator==(const Row&) const = default;
    };
    List<std::uint16_t> numbers;
    List<Row> rows;

    void leading(auto&& f) { f(rows.count(), numbers.count()); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(numbers, rows.member(&Row::name), rows.member(&Row::mark));
    }
    bool operator==(const CLISTS&) const = default;
};

// A value before the header selects the fields. A derived class adds more fields, and the header comes last.
struct CVARIANT : m::CMESSAGE {
    std::uint8_t kind = 0;
    std::int32_t number = 0;
    messages::SizedText text;

    void leading(auto&& f) {
        f(kind);
        if (kind > 1) throw errors::RANGE_ERROR("kind");
        if (kind == 1) f(text.count());
    }
    void fields(auto&& f) {
        if (kind == 0)
            f(number);
        else
            f(text);
        CMESSAGE::fields(f);
    }
    bool operator==(const CVARIANT&) const = default;
};
struct CVARIANTCHILD : CVARIANT {
    mess32::TVALUEDATA value;
    void fields(auto&& f) {
        CVARIANT::fields(f);
        f(value);
    }
    std::string Image() const override { return CVARIANT::Image() + " child"; }
    bool operator==(const CVARIANTCHILD&) const = default;
};

// Has a whole message as a field.
struct CHOLDER : m::CMESSAGE {
    CLISTS inner;
    void leading(auto&& f) { inner.leading(f); }
    void fields(auto&& f) {
        CMESSAGE::fields(f);
        f(inner);
    }
    bool operator==(const CHOLDER&) const = default;
};

struct CINSIDE : m::CMESSAGE {
    bool operator==(const CINSIDE&) const = default;
};

struct CUNCOMPARED : m::CMESSAGE {
    std::int32_t number = 0;
};

struct Message : testing::Test {
    static void SetUpTestSuite() {
        if (messages::find_class("M.CMESSAGE")) return;
        for (const auto& row : {messages::entry<m::CMESSAGE>("M.CMESSAGE"), messages::entry<CLISTS>("T.CLISTS"),
                                messages::entry<CVARIANT>("T.CVARIANT"), messages::entry<CVARIANTCHILD>("T.CVARIANTCHILD"),
                                messages::entry<CHOLDER>("T.CHOLDER"), messages::entry_for_name_only<CINSIDE>("T.CINSIDE"),
                                messages::entry_for_name_only<CUNCOMPARED>("T.CUNCOMPARED")}) {
            messages::register_class(row);
        }
    }
};

template <class T>
std::vector<std::uint8_t> written(const T& message) {
    ByteStream stream;
    messages::output(stream, message);
    return stream.bytes;
}

// Writes a message with its class, reads it back and compares message and bytes.
void expect_same_after_travel(const m::CMESSAGE& message) {
    ByteStream stream, again;
    messages::write_with_class(stream, message);
    const auto read = messages::read_with_class<m::CMESSAGE>(stream);
    EXPECT_TRUE(stream.at_end());
    EXPECT_TRUE(messages::equal(*read, message));
    messages::write_with_class(again, *messages::copy(*read));
    EXPECT_EQ(again.bytes, stream.bytes);
}

std::vector<std::uint8_t> named(std::string_view name) {
    ByteStream stream;
    put(stream, std::string(name));
    return stream.bytes;
}

} // namespace

TEST_F(Message, Header) {
    std::vector<std::uint8_t> expected(27);
    expected[22] = 10;
    EXPECT_EQ(written(m::CMESSAGE()), expected);

    ByteStream stream{1, 0, 0, 0xA1, 0xFE, 0xFF, 0xFF, 0xFF, 3, 0, 0, 0, 4, 0, 0, 0, 5, 6, 0, 0, 0xA6, 7, 8, 0, 0, 0, 1};
    m::CMESSAGE message;
    messages::input(stream, message);
    EXPECT_EQ(message.header, (mess32::THEADER{.clientId = 0xA1000001,
                                               .headerInt2 = -2,
                                               .dsTransId = {.word_1 = 3, .word_2 = 4},
                                               .transKind = 5,
                                               .transNr = 0xA6000006,
                                               .headerByte7 = 7,
                                               .priority = 8,
                                               .headerFlag9 = true}));
    EXPECT_EQ(written(message), stream.bytes);
}

TEST_F(Message, Shapes) {
    CLISTS lists;
    lists.numbers = {1, 2, 3};
    lists.rows = {{"a", true}, {"bc", false}};
    expect_same_after_travel(lists);
    const auto bytes = written(lists);
    EXPECT_EQ(bytes[0], 2);
    EXPECT_EQ(bytes[4], 3);
    ASSERT_EQ(bytes.size(), 8u + 27 + 6 + (8 + 1) + (8 + 2) + 2);
    EXPECT_EQ(bytes[bytes.size() - 2], 1);

    CVARIANTCHILD child;
    child.kind = 1;
    child.text = "some text";
    child.value.value = global::TUNIVAL(global::TUNIVALKIND::INT, 7);
    expect_same_after_travel(child);
    EXPECT_EQ(written(CVARIANT()).size(), 1u + 4 + 27);

    CHOLDER holder;
    holder.inner = lists;
    expect_same_after_travel(holder);
}

TEST_F(Message, ANegativeCountIsAnEmptyListThatKeepsItsNumber) {
    ByteStream stream(written(CLISTS()));
    for (std::size_t i = 4; i < 8; ++i) stream.bytes[i] = 0xFE;
    CLISTS message;
    messages::input(stream, message);
    EXPECT_TRUE(message.numbers.empty());
    EXPECT_EQ(written(message), stream.bytes);
    EXPECT_NE(message, CLISTS());
    message.numbers.push_back(1);
    EXPECT_EQ(written(message)[4], 1);
}

TEST_F(Message, WhatReadersRefuse) {
    const auto read = [](ByteStream stream) { messages::read_with_class<m::CMESSAGE>(stream); };
    const auto read_variant = [](ByteStream stream) { messages::read_with_class<CVARIANT>(stream); };

    EXPECT_THROW(read(ByteStream(named("M.CMessage"))), messages::UNKNOWN_CLASS);
    EXPECT_THROW(read(ByteStream(named("T.CINSIDE"))), messages::UNKNOWN_CLASS);
    EXPECT_THROW(read_variant(ByteStream(named("T.CLISTS"))), messages::UNKNOWN_CLASS);
    EXPECT_THROW(read(ByteStream{1, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0x7F}), messages::UNKNOWN_CLASS);
    EXPECT_THROW(read(ByteStream(named("M.CMESSAGE"))), errors::END_ERROR);

    std::vector<std::uint8_t> bad_kind = named("T.CVARIANTCHILD");
    bad_kind.push_back(2);
    EXPECT_THROW(read_variant(ByteStream(bad_kind)), errors::RANGE_ERROR);

    // The message announces 2^31 - 1 rows, but contains none.
    std::vector<std::uint8_t> many = named("T.CLISTS");
    many.insert(many.end(), {0xFF, 0xFF, 0xFF, 0x7F, 0xFF, 0xFF, 0xFF, 0x7F});
    many.resize(many.size() + 27);
    EXPECT_THROW(read(ByteStream(many)), errors::END_ERROR);
}

TEST_F(Message, TraceText) {
    m::CMESSAGE message;
    EXPECT_EQ(message.Image(), "M.CMESSAGE 0");
    message.header.transKind = 1;
    message.header.transNr = 7;
    message.header.dsTransId = {3, 4};
    message.header.priority = 15;
    message.header.clientId = 12;
    EXPECT_EQ(message.Image(), "M.CMESSAGE[TR= B(7)] [DS=[3:4]] [PRTY= 15]  12");
    message = {};
    message.header.transKind = 12;
    message.header.transNr = 7;
    EXPECT_EQ(message.Image(), "M.CMESSAGE[TR= 12(7)]  0");
    EXPECT_EQ(CVARIANTCHILD().Image(), "T.CVARIANTCHILD 0 child");
}

TEST_F(Message, ObjectRecords) {
    EXPECT_EQ(bytes_of(mess32::TOBJBASEINFO()).size(), 319u + 36);
    EXPECT_EQ(bytes_of(mess32::TCONNECTINFO()).size(), 324u);
    EXPECT_EQ(bytes_of(sqlrec32::TDBTABLEDATA()).size(), 2126u);
    EXPECT_EQ(bytes_of(sqlrec32::TDBCONNECTDATA()).size(), 197u);
    EXPECT_EQ(bytes_of(sqlrec32::TFLAGSDATA()).size(), 273u);
    EXPECT_EQ(bytes_of(sqlrec32::TSTRUCTVALUEDATA()).size(), 116u);

    mess32::TOBJBASEINFO left, right;
    right.third_text = messages::IdText("");
    EXPECT_EQ(left, right);
    right.third_text = messages::IdText(std::string(63, '0'));
    EXPECT_NE(left, right);
}

TEST_F(Message, WithoutItsOwnComparisonIsNotComparedByItsHeaderAlone) {
    EXPECT_TRUE(messages::equal(CINSIDE(), CINSIDE()));
    EXPECT_FALSE(messages::equal(CUNCOMPARED(), CINSIDE()));
    EXPECT_THROW(messages::equal(CUNCOMPARED(), CUNCOMPARED()), errors::PROGRAM_ERROR);
}
