#include "values/global/record.h"

#include <gtest/gtest.h>

#include <limits>

#include "values/nrcalendar/clock.h"

using namespace global;

namespace {

constexpr std::int32_t largest = std::numeric_limits<std::int32_t>::max();

// A record with the integers 1, 2, 3... row by row.
TUNIVAL numbered_record(std::int32_t rows, std::int32_t columns) {
    TUNIVAL record(TUNIVALKIND::REC);
    Rec_Set_Size(record, rows, columns);
    for (std::int32_t index = 1; index <= rows * columns; ++index) {
        Set_Array_Element(record.record().elements, index, TUNIVAL(TUNIVALKIND::INT, index));
    }
    return record;
}

std::vector<std::int32_t> integers(const std::vector<TUNIVAL>& values) {
    std::vector<std::int32_t> result;
    for (const TUNIVAL& value : values) result.push_back(value.integer());
    return result;
}

using Integers = std::vector<std::int32_t>;

TEST(Record, Size) {
    TUNIVAL record(TUNIVALKIND::REC);
    record.record().word = 7;
    EXPECT_EQ(Rec_Rows(record), 0);
    EXPECT_THROW(Rec_Set_Rows(record, 1), ARRAY_INDEX_ERROR);
    Rec_Set_Size(record, 2, 3);
    EXPECT_EQ(Rec_Rows(record), 2);
    EXPECT_EQ(Rec_Columns(record), 3);
    EXPECT_EQ(record.record().word, 7u);
    EXPECT_TRUE(record.status.has(TSTATUSBIT::VALID));
    EXPECT_EQ(record.obj_value_type, TOBJVALUETYPE::REC);
    record.record().elements.Append({});
    EXPECT_EQ(Rec_Rows(record), 2); // the last row is not complete

    const TUNIVAL before = record;
    EXPECT_THROW(Rec_Set_Size(record, 2, 0), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Rec_Set_Size(record, -1, 2), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Rec_Set_Size(record, 65536, 65536), errors::RANGE_ERROR);
    EXPECT_THROW(Rec_Set_Rows(record, largest), errors::RANGE_ERROR);
    EXPECT_EQ(record, before);

    Rec_Reset(record, 4);
    EXPECT_EQ(Rec_Rows(record), 0);
    EXPECT_EQ(Rec_Columns(record), 4);
    TUNIVAL array(TUNIVALKIND::ARR);
    EXPECT_THROW(Rec_Set_Size(array, 1, 1), ARRAY_TYPE_ERROR);
    EXPECT_THROW(Rec_Rows(array), ARRAY_TYPE_ERROR);
}

TEST(Record, RowsAreKeptWhenTheirNumberChanges) {
    TUNIVAL record = numbered_record(3, 2);
    const TUNIVAL copy = record;
    Rec_Set_Rows(record, 2);
    Rec_Set_Rows(record, 4);
    EXPECT_EQ(Rec_Get_Element(record, 2, 2).integer(), 4);
    EXPECT_EQ(Rec_Get_Element(record, 3, 1).kind(), TUNIVALKIND::NAN_);
    EXPECT_EQ(Rec_Get_Element(copy, 3, 1).integer(), 5);
}

TEST(Record, Elements) {
    TUNIVAL record = numbered_record(2, 3);
    TUNIVAL text(TUNIVALKIND::TXT, "text");
    text.status = TSTATUSBIT::VALID;
    text.time = 5.0;
    text.id = {1, 2, 3};
    Rec_Set_Element(record, text, 2, 1);
    EXPECT_EQ(Rec_Get_Element(record, 2, 1), text);
    EXPECT_EQ(Rec_Get_Element(record, 1, 3).integer(), 3);

    // A record can contain only the header of an array.
    TUNIVAL array(TUNIVALKIND::ARR);
    array.status = TSTATUSBIT::WEAK;
    array.proc_alarm_time = 7.0;
    Rec_Set_Element(record, array, 1, 1);
    EXPECT_EQ(Rec_Get_Element(record, 1, 1), TUNIVAL(TUNIVALKIND::NAN_, {}, array));
    EXPECT_THROW(Value_To_Element(array), errors::PROGRAM_ERROR);
    EXPECT_THROW(Element_To_Value(TUNIVALELEM(TUNIVALKIND::REC)), errors::PROGRAM_ERROR);
    EXPECT_THROW(Element_To_Value(TUNIVALELEM(static_cast<TUNIVALKIND>(13))), errors::RANGE_ERROR);

    for (const auto& [row, column] : {std::pair{1, 4}, {0, 1}, {0, 4}, {1, 0}, {2, 0}, {3, 1}, {-1, 1}}) {
        EXPECT_THROW(Rec_Get_Element(record, row, column), ARRAY_INDEX_ERROR) << row << " " << column;
        EXPECT_THROW(Rec_Set_Element(record, text, row, column), ARRAY_INDEX_ERROR) << row << " " << column;
    }
    EXPECT_THROW(Rec_Get_Element(record, largest, 1), errors::RANGE_ERROR);
    EXPECT_THROW(Rec_Get_Element(TUNIVAL(TUNIVALKIND::REC), 1, 1), ARRAY_INDEX_ERROR);
}

TEST(Record, GetRow) {
    TUNIVAL record = numbered_record(3, 2);
    record.record().word = 7;
    record.status.set(TSTATUSBIT::WEAK);
    const double before = nrcalendar::Clock();
    const TUNIVAL row = Rec_Get_Row(record, 2);
    EXPECT_EQ(integers(all_values(row)), (Integers{3, 4}));
    EXPECT_EQ(row.record().word, 7u);
    EXPECT_EQ(Rec_Columns(row), 2);
    EXPECT_FALSE(row.status.has(TSTATUSBIT::WEAK));
    EXPECT_GE(row.time, before);
    EXPECT_EQ(Rec_Get_Row(row, 1), row);
    for (const std::int32_t outside : {0, 4, -1}) EXPECT_THROW(Rec_Get_Row(record, outside), ARRAY_INDEX_ERROR);
}

TEST(Record, SetRow) {
    TUNIVAL record = numbered_record(3, 2);
    TUNIVAL row = numbered_record(1, 2);
    row.time = 5.0;
    Rec_Set_Row(record, row, 3);
    EXPECT_EQ(integers(all_values(record)), (Integers{1, 2, 3, 4, 1, 2}));
    EXPECT_EQ(record.time, 0.0);
    TUNIVAL single = numbered_record(1, 2);
    Rec_Set_Row(single, row, 1); // the row becomes the whole value
    EXPECT_EQ(single, row);
    EXPECT_THROW(Rec_Set_Row(record, row, 4), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Rec_Set_Row(record, row, 0), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Rec_Set_Row(record, numbered_record(1, 3), 1), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Rec_Set_Row(record, TUNIVAL(), 1), ARRAY_TYPE_ERROR);
}

TEST(Record, ManyElementsAtOnce) {
    const TUNIVAL record = numbered_record(3, 2);
    EXPECT_EQ(integers(row_values(record, 2)), (Integers{3, 4}));
    EXPECT_EQ(integers(column_values(record, 2)), (Integers{2, 4, 6}));
    EXPECT_EQ(integers(column_values(record, 1, 2, 3)), (Integers{3, 5}));
    EXPECT_TRUE(row_values(record, 4).empty());
    EXPECT_TRUE(column_values(record, 3).empty());
    EXPECT_TRUE(column_values(record, 1, 0, 1).empty());
    EXPECT_TRUE(column_values(record, 1, 2, 4).empty());
    EXPECT_TRUE(column_values(TUNIVAL(), 1).empty());
    EXPECT_THROW(all_values(TUNIVAL()), ARRAY_TYPE_ERROR);
    EXPECT_THROW(all_values(TUNIVAL(TUNIVALKIND::REC)), ARRAY_INDEX_ERROR);
}

TEST(ArrayValue, Elements) {
    TUNIVAL array(TUNIVALKIND::ARR);
    EXPECT_THROW(Arr_Set_Length(array, 0), ARRAY_INDEX_ERROR);
    Arr_Set_Length(array, 3);
    const TUNIVAL copy = array;
    Arr_Set_Element(array, TUNIVAL(TUNIVALKIND::INT, 5), 3);
    EXPECT_EQ(Arr_Get_Element(array, 3).integer(), 5);
    EXPECT_EQ(Arr_Get_Element(copy, 3).kind(), TUNIVALKIND::NAN_);
    EXPECT_EQ(Arr_Length(copy), 3);
    Arr_Set_Element(array, copy, 3);
    EXPECT_EQ(Arr_Get_Element(array, 3).kind(), TUNIVALKIND::NAN_);
    EXPECT_THROW(Arr_Get_Element(array, 4), ARRAY_INDEX_ERROR);
    EXPECT_THROW(Arr_Set_Element(array, {}, 0), ARRAY_INDEX_ERROR);

    TUNIVAL none;
    EXPECT_THROW(Arr_Set_Length(none, 0), ARRAY_INDEX_ERROR); // the length is checked before the kind
    EXPECT_THROW(Arr_Set_Length(none, 1), ARRAY_TYPE_ERROR);
    EXPECT_THROW(Arr_Length(none), ARRAY_TYPE_ERROR);
}

} // namespace
