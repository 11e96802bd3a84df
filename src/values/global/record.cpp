#include "values/global/record.h"

#include "base/checked.h"
#include "values/nrcalendar/clock.h"

namespace global {

namespace {

void check_place(bool inside) {
    if (!inside) throw ARRAY_INDEX_ERROR();
}

const RecordPayload& record_of(const TUNIVAL& value) {
    if (value.kind() != TUNIVALKIND::REC) throw ARRAY_TYPE_ERROR();
    return value.record();
}
RecordPayload& record_of(TUNIVAL& value) { return const_cast<RecordPayload&>(record_of(std::as_const(value))); }

std::int32_t rows_of(const RecordPayload& record) { return record.columns > 0 ? record.elements.Length() / record.columns : 0; }

std::int32_t element_index(const RecordPayload& record, std::int32_t row, std::int32_t column) {
    check_place(record.elements.Length() > 0);
    const auto index = checked::add(checked::multiply(checked::subtract(row, 1), record.columns), column);
    check_place(index <= record.elements.Length() && row >= 1 && column >= 1 && column <= record.columns);
    return index;
}

// The index of the last element of a row.
std::int32_t row_end(const RecordPayload& record, std::int32_t row) { return checked::multiply(row, record.columns); }

void set_shape(TUNIVAL& value, std::int32_t columns) {
    value.record().columns = columns;
    value.status.set(TSTATUSBIT::VALID);
    value.obj_value_type = TOBJVALUETYPE::REC;
}

std::vector<TUNIVAL> values_of(std::span<const TUNIVALELEM> elements, std::size_t step = 1) {
    std::vector<TUNIVAL> values;
    values.reserve((elements.size() + step - 1) / step);
    for (std::size_t index = 0; index < elements.size(); index += step) values.push_back(Element_To_Value(elements[index]));
    return values;
}

} // namespace

std::int32_t Rec_Rows(const TUNIVAL& record) { return rows_of(record_of(record)); }

std::int32_t Rec_Columns(const TUNIVAL& record) { return record_of(record).columns; }

void Rec_Set_Size(TUNIVAL& record, std::int32_t rows, std::int32_t columns) {
    RecordPayload& payload = record_of(record);
    check_place(rows >= 0 && columns >= 1);
    payload.elements.Set_Length(checked::multiply(rows, columns));
    set_shape(record, columns);
}

void Rec_Reset(TUNIVAL& record, std::int32_t columns) { Rec_Set_Size(record, 0, columns); }

void Rec_Set_Rows(TUNIVAL& record, std::int32_t rows) {
    RecordPayload& payload = record_of(record);
    check_place(payload.columns >= 1);
    payload.elements.Resize(row_end(payload, rows));
}

TUNIVAL Rec_Get_Element(const TUNIVAL& record, std::int32_t row, std::int32_t column) {
    const RecordPayload& payload = record_of(record);
    return Element_To_Value(payload.elements.Constant_Element(element_index(payload, row, column)));
}

void Rec_Set_Element(TUNIVAL& record, TUNIVAL element, std::int32_t row, std::int32_t column) {
    RecordPayload& payload = record_of(record);
    payload.elements.Set_Element(element_index(payload, row, column), without_array(std::move(element)));
}

TUNIVAL Rec_Get_Row(const TUNIVAL& record, std::int32_t row) {
    const RecordPayload& source = record_of(record);
    const std::int32_t rows = rows_of(source);
    check_place(row >= 1 && row <= rows);
    if (rows == 1) return record;
    TUNIVAL result(TUNIVALKIND::REC);
    result.time = nrcalendar::Clock();
    Rec_Set_Size(result, 1, source.columns);
    result.record().word = source.word;
    result.record().elements.Replace(1, source.columns, source.elements, row_end(source, row - 1) + 1);
    return result;
}

void Rec_Set_Row(TUNIVAL& target, const TUNIVAL& source, std::int32_t row) {
    RecordPayload& to = record_of(target);
    const RecordPayload& from = record_of(source);
    const std::int32_t columns = from.columns;
    check_place(to.columns == columns && columns >= 1 && row >= 1);
    if (row == 1 && to.elements.Length() == columns && from.elements.Length() == columns) {
        target = source;
        return;
    }
    check_place(from.elements.Length() >= columns && to.elements.Length() / columns >= row);
    to.elements.Replace(row_end(to, row - 1) + 1, row_end(to, row), from.elements, 1);
}

std::vector<TUNIVAL> row_values(const TUNIVAL& record, std::int32_t row) {
    if (record.kind() != TUNIVALKIND::REC || row < 1 || row > Rec_Rows(record)) return {};
    const auto columns = static_cast<std::size_t>(Rec_Columns(record));
    return values_of(record.record().elements.elements().subspan(static_cast<std::size_t>(row - 1) * columns, columns));
}

std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column) {
    return record.kind() == TUNIVALKIND::REC ? column_values(record, column, 1, Rec_Rows(record)) : std::vector<TUNIVAL>();
}

std::vector<TUNIVAL> column_values(const TUNIVAL& record, std::int32_t column, std::int32_t first_row, std::int32_t last_row) {
    if (record.kind() != TUNIVALKIND::REC || column < 1 || column > Rec_Columns(record)) return {};
    if (first_row < 1 || last_row < first_row || last_row > Rec_Rows(record)) return {};
    const RecordPayload& payload = record.record();
    const auto first = static_cast<std::size_t>(element_index(payload, first_row, column)) - 1;
    const auto last = static_cast<std::size_t>(element_index(payload, last_row, column)) - 1;
    return values_of(payload.elements.elements().subspan(first, last - first + 1), static_cast<std::size_t>(payload.columns));
}

std::vector<TUNIVAL> all_values(const TUNIVAL& record) {
    const RecordPayload& payload = record_of(record);
    check_place(payload.elements.Length() > 0);
    return values_of(payload.elements.elements());
}

} // namespace global
