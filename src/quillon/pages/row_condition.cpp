#include "quillon/pages/row_condition.h"

#include <algorithm>
#include <string>
#include <utility>

#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/column_parameter.h"

namespace nrstruct_sql {

using utility::TTABLECOLUMNS;

namespace {

const sqlrec32::TSTRUCTITEMDATA& column_of(const TTABLECOLUMNS& table, std::int32_t column) {
    return table.structure->columns[static_cast<std::size_t>(column - 1)];
}

bool has_values(const TTABLECOLUMNS& table, std::int32_t column) {
    return Has_Column(table, column) && column_of(table, column).kind != global::TCOLUMNKIND::HOBJ_TYPE;
}

bool has_value(const ColumnValue& each) { return each.value.status.has(global::TSTATUSBIT::VALID); }

} // namespace

std::vector<std::int32_t> Key_Columns(const TTABLECOLUMNS& table) {
    const std::vector<std::int32_t>& keys = table.table->key_columns;
    const bool has_all = std::ranges::all_of(keys, [&](std::int32_t column) { return has_values(table, column); });
    return has_all ? keys : std::vector<std::int32_t>();
}

std::vector<std::int32_t> Value_Columns(const TTABLECOLUMNS& table) {
    std::vector<std::int32_t> all;
    for (std::int32_t column = 1; std::cmp_less_equal(column, table.descriptions.size()); ++column) {
        if (has_values(table, column)) all.push_back(column);
    }
    return all;
}

std::optional<global::TUNIVALELEM> Stored_Value(const utility::TBROWSERSTATE& state, std::int32_t row, std::int32_t column,
                                                const TDBCONNECTION& connection) {
    const utility::RowNotes::Note* const note = state.notes.find(state.page.rows_before + row);
    if (note && note->values.contains(column)) return note->values.at(column);
    const BufferElement element = state.select->buffers[static_cast<std::size_t>(column - 1)].row(row);
    global::TUNIVALELEM value = value_of(element, 0.0, connection, NullText::not_valid);
    if (!is_whole(element, value, connection)) return std::nullopt;
    return value;
}

TWHERE Row_Condition(const TTABLECOLUMNS& table, std::span<const ColumnValue> values, const TDBCONNECTION& connection) {
    TWHERE where;
    where.is_one_row = true;
    // Keys reach the database in the types of their columns, but there is room for only so many.
    const auto count = static_cast<std::int32_t>(std::ranges::count_if(values, has_value));
    where.keys.key_mode = count <= most_keys;
    const std::string marker(where.keys.key_mode ? Parameter_Marker() : "#PAR#");
    global::TARR others;
    for (const ColumnValue& each : values) {
        const std::string name = QuoteIdentifier(connection, column_of(table, each.column).column_name);
        if (!where.text.empty()) where.text += " AND ";
        if (!has_value(each)) {
            where.text += name + " IS NULL";
            continue;
        }
        where.text += (each.as_printed ? "concat(" + name + ")" : name) + " = " + marker;
        if (where.keys.key_mode) {
            const auto place = static_cast<std::size_t>(where.keys.count++);
            where.keys.columns[place] = each.column;
            where.keys.values[place] = global::Element_To_Value(each.value);
            where.keys.is_used[place] = true;
        } else {
            others.Append(each.value);
        }
    }
    if (!where.keys.key_mode) where.values = {global::TUNIVALKIND::REC, global::RecordPayload{std::move(others), 0, count}};
    return where;
}

} // namespace nrstruct_sql
