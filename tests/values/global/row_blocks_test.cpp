#include "values/global/row_blocks.h"

#include <gtest/gtest.h>

#include <limits>

#include "values/global/record.h"

using namespace global;
using qln::CBLOB_DBVAL;

namespace {

using Bytes = std::vector<std::uint8_t>;

TUNIVAL valid(TUNIVALKIND kind, Payload payload) {
    TUNIVAL value(kind, std::move(payload));
    value.status = TSTATUSBIT::VALID;
    return value;
}

TUNIVAL record_of(std::int32_t columns, const std::vector<TUNIVAL>& cells) {
    TUNIVAL record(TUNIVALKIND::REC);
    Rec_Reset(record, columns);
    for (const TUNIVAL& cell : cells) record.record().elements.Append(Value_To_Element(cell));
    return record;
}

CBLOB_DBVAL block_of(const Bytes& bytes) { return {controlledblob::CBLOB::Create(bytes)}; }

TEST(RowBlock, ExactBytes) {
    TUNIVAL record = record_of(2, {valid(TUNIVALKIND::INT, 5), valid(TUNIVALKIND::TXT, "ab")});
    record.time = 2.0;
    const Bytes expected{2, 0, 0, 0,                             //
                         2, 1, 5, 0, 0, 0,                       //
                         9, 1, 1, 0, 0, 0, 2, 0, 0, 0, 'a', 'b', //
                         0, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0,   0,   0, 0, 0, 0x40};
    EXPECT_EQ(CBLOB_DBVAL::Set_Value(record).Data, expected);

    EXPECT_EQ(CBLOB_DBVAL::Set_Value(TUNIVAL()).Data, Bytes(20));
    EXPECT_EQ(CBLOB_DBVAL::Set_Value(valid(TUNIVALKIND::TXT, "text")).Data, Bytes(20));
}

TEST(RowBlock, RoundTrip) {
    TUNIVAL weak(TUNIVALKIND::RE, 2.5);
    weak.status = TSTATUSBIT::WEAK;
    weak.id = {1, 2, 3};
    std::vector<TUNIVAL> cells{valid(TUNIVALKIND::BO, std::uint8_t{2}),
                               valid(TUNIVALKIND::INT, -5),
                               weak,
                               valid(TUNIVALKIND::TMA, 1e9),
                               valid(TUNIVALKIND::TMR, -0.5),
                               valid(TUNIVALKIND::TXT, ""),
                               TUNIVAL(TUNIVALKIND::TXT, "\xC5\xA1")};
    TUNIVAL record = record_of(3, cells); // the last cell belongs to no row
    record.record().word = 7;
    record.time = 5.0;

    const TUNIVAL read = CBLOB_DBVAL::Set_Value(record).Get_Value();
    cells.pop_back();
    for (TUNIVAL& cell : cells) {
        ValueHeader header;
        header.status.set(TSTATUSBIT::VALID, cell.status.has(TSTATUSBIT::VALID));
        header.obj_value_type = Object_Value_Type_Of(cell.kind());
        header.time = 5.0;
        cell = TUNIVAL(cell.kind(), cell.payload(), header);
    }
    TUNIVAL expected = record_of(3, cells);
    expected.record().word = 7;
    EXPECT_EQ(read, expected);
}

TEST(RowBlock, RecordsWithoutRows) {
    TUNIVAL record = record_of(3, {});
    EXPECT_EQ(CBLOB_DBVAL::Set_Value(record).Get_Value(), record);
    EXPECT_EQ(block_of(Bytes(20)).Get_Value(), TUNIVAL(TUNIVALKIND::REC));
    EXPECT_EQ(block_of(Bytes(25)).Get_Value(), TUNIVAL(TUNIVALKIND::REC)); // what follows is ignored
}

TEST(RowBlock, KindsThatTheFormDoesNotHave) {
    const auto message = [](auto work) {
        try {
            work();
        } catch (const errors::PROGRAM_ERROR& error) {
            return std::string(error.message());
        }
        return std::string("nothing raised");
    };
    const TUNIVAL record = record_of(2, {valid(TUNIVALKIND::INT, 5), TUNIVAL(TUNIVALKIND::ST)});
    EXPECT_EQ(message([&] { CBLOB_DBVAL::Set_Value(record); }), "Unexpected UniVal->DbVal gvalTyp = ST at i= 2");
    Bytes bytes(24);
    bytes[0] = 2;
    bytes[6] = 11; // announces a second cell, but there is no payload
    bytes[12] = 1;
    EXPECT_EQ(message([&] { block_of(bytes).Get_Value(); }), "Unexpected DbVal->UniVal gvalTyp = NAN at i= 1");
    bytes[4] = 13;
    EXPECT_THROW(block_of(bytes).Get_Value(), errors::RANGE_ERROR);
}

TEST(RowBlock, HostileBytes) {
    const TUNIVAL record = record_of(2, {valid(TUNIVALKIND::INT, 5), valid(TUNIVALKIND::TXT, "ab")});
    const Bytes whole = *CBLOB_DBVAL::Set_Value(record).Data;
    for (std::size_t length = 0; length < whole.size(); ++length) {
        const CBLOB_DBVAL cut = block_of(Bytes(whole.begin(), whole.begin() + static_cast<std::ptrdiff_t>(length)));
        EXPECT_THROW(cut.Get_Value(), errors::END_ERROR) << length;
    }

    const auto with = [&whole](std::size_t offset, std::int32_t number) {
        Bytes bytes = whole;
        std::ranges::copy(root_stream::to_bytes(number), bytes.begin() + static_cast<std::ptrdiff_t>(offset));
        return block_of(bytes);
    };
    constexpr std::size_t columns = 4 + 6 + 12 + 4;
    EXPECT_THROW(with(0, std::numeric_limits<std::int32_t>::max()).Get_Value(), errors::END_ERROR);
    EXPECT_THROW(with(0, -1).Get_Value(), errors::RANGE_ERROR);
    EXPECT_THROW(with(columns, 0).Get_Value(), errors::RANGE_ERROR);
    EXPECT_THROW(with(columns, 3).Get_Value(), errors::RANGE_ERROR);
    EXPECT_THROW(with(columns, -1).Get_Value(), ARRAY_INDEX_ERROR);
}

} // namespace
