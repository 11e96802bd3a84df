#include "quillon/pages/row_condition.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>
#include <string_view>
#include <utility>

#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/rows/column_parameter.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;
using utility::TTABLECOLUMNS;

namespace {

const sqlrec32::TSTRUCTITEMDATA& column_of(const TTABLECOLUMNS& table, std::int32_t column) {
    return table.structure->columns[static_cast<std::size_t>(column - 1)];
}

bool has_values(const TTABLECOLUMNS& table, std::int32_t column) {
    return Has_Column(table, column) && column_of(table, column).kind != TCOLUMNKIND::HOBJ_TYPE;
}

bool is_bound(const ColumnValue& each) { return each.comparison.empty() && each.value.status.has(global::TSTATUSBIT::VALID); }

// From here on, neighbouring integers become the same real.
constexpr double first_inexact_integer = 0x1p53;

bool is_float_type(std::int32_t type) { return type == SQL_DOUBLE || type == SQL_FLOAT || type == SQL_REAL; }

bool is_plain_integer(std::string_view text) {
    std::int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return text == std::to_string(number) && std::abs(static_cast<double>(number)) < first_inexact_integer;
}

// Of numbers and times, and nothing that a literal would have to escape.
bool has_plain_characters(std::string_view text) {
    return text.find_first_not_of("0123456789 +-.:TZEe") == std::string_view::npos;
}

// A database that keeps numbers or times as texts has many for one value: '007' and '7', '03:04:05' and '03:04:05.000'. And
// SQLite gives 15 digits of a real. The value would miss its own row there, and might find another; so the condition is made of
// the text that has come. Empty where the value serves.
std::string spelled_comparison(const TTABLECOLUMNS& table, std::int32_t column, const BufferElement& element,
                               const TDBCONNECTION& connection) {
    const std::optional<std::string_view> text = element.spelling();
    if (!text || !has_plain_characters(*text)) return {};
    const std::int32_t type = table.descriptions[static_cast<std::size_t>(column - 1)].sql_type;
    const std::string name = QuoteIdentifier(connection, column_of(table, column).column_name);
    const std::string equals = " = '" + std::string(*text) + "'";
    if (!connection.driver.has_loose_types)
        return element.kind != TCOLUMNKIND::TEXT && is_any_text_type(type) ? name + equals : "";
    if (element.kind == TCOLUMNKIND::TIMA) return name + equals;
    if (element.kind == TCOLUMNKIND::TEXT ? !is_float_type(type) : is_plain_integer(*text)) return {};
    return "CAST(" + name + " AS TEXT)" + equals;
}

bool has_lost_digits(const global::TUNIVALELEM& value, std::int32_t type) {
    return value.kind() == global::TUNIVALKIND::RE && !is_float_type(type) &&
           std::abs(std::get<double>(value.payload())) >= first_inexact_integer;
}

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

std::optional<ColumnValue> Stored_Value(const utility::TBROWSERSTATE& state, const TTABLECOLUMNS& table, std::int32_t row,
                                        std::int32_t column, const TDBCONNECTION& connection) {
    const utility::RowNotes::Note* const note = state.notes.find(state.page.rows_before + row);
    if (note && note->values.contains(column)) return ColumnValue{column, note->values.at(column)};
    const auto place = static_cast<std::size_t>(column - 1);
    const BufferElement element = state.select->buffers[place].row(row);
    ColumnValue stored{.column = column,
                       .value = value_of(element, 0.0, connection, NullText::not_valid),
                       .comparison = spelled_comparison(table, column, element, connection)};
    const bool is_exact =
        is_whole(element, stored.value, connection) && !has_lost_digits(stored.value, table.descriptions[place].sql_type);
    if (!is_exact && stored.comparison.empty()) return std::nullopt;
    return stored;
}

TWHERE Row_Condition(const TTABLECOLUMNS& table, std::span<const ColumnValue> values, const TDBCONNECTION& connection) {
    TWHERE where;
    where.is_one_row = true;
    // Keys reach the database in the types of their columns, but there is room for only so many.
    const auto count = static_cast<std::int32_t>(std::ranges::count_if(values, is_bound));
    where.keys.key_mode = count <= most_keys;
    const std::string marker(where.keys.key_mode ? Parameter_Marker() : "#PAR#");
    global::TARR others;
    for (const ColumnValue& each : values) {
        const std::string name = QuoteIdentifier(connection, column_of(table, each.column).column_name);
        if (!where.text.empty()) where.text += " AND ";
        if (!is_bound(each)) {
            where.text += each.comparison.empty() ? name + " IS NULL" : each.comparison;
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
