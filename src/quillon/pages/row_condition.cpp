#include "quillon/pages/row_condition.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>
#include <string_view>
#include <utility>
#include <vector>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/rows/column_parameter.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;
using global::TUNIVALELEM;
using utility::TBROWSERSTATE;
using utility::TTABLECOLUMNS;

namespace {

// --- which columns

const sqlrec32::TSTRUCTITEMDATA& column_of(const TTABLECOLUMNS& table, std::int32_t column) {
    return table.structure->columns[static_cast<std::size_t>(column - 1)];
}

std::string quoted_name(const TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection) {
    return QuoteIdentifier(connection, column_of(table, column).column_name);
}

bool has_values(const TTABLECOLUMNS& table, std::int32_t column) {
    return Has_Column(table, column) && column_of(table, column).kind != TCOLUMNKIND::HOBJ_TYPE;
}

// Returns the table's key columns as positions in the structure, from 1. Empty if the database does not have all of them.
std::vector<std::int32_t> key_columns(const TTABLECOLUMNS& table) {
    const std::vector<std::int32_t>& keys = table.table->key_columns;
    const bool has_all = std::ranges::all_of(keys, [&](std::int32_t column) { return has_values(table, column); });
    return has_all ? keys : std::vector<std::int32_t>();
}

// Returns all columns that exist in the database and have a value.
std::vector<std::int32_t> value_columns(const TTABLECOLUMNS& table) {
    std::vector<std::int32_t> all;
    for (std::int32_t column = 1; std::cmp_less_equal(column, table.descriptions.size()); ++column) {
        if (has_values(table, column)) all.push_back(column);
    }
    return all;
}

// --- what one column is compared with

struct Comparison {
    std::int32_t column;
    std::string text = {};  // a complete SQL condition, or the part before " = ?"
    TUNIVALELEM value = {}; // if it is valid, it is bound as a parameter

    bool is_bound() const { return value.status.has(global::TSTATUSBIT::VALID); }
};

bool is_float_type(std::int32_t type) { return type == SQL_DOUBLE || type == SQL_FLOAT || type == SQL_REAL; }

// From this number on, different integers can have the same value as a real number.
constexpr double first_inexact_integer = 0x1p53;

bool is_plain_integer(std::string_view text) {
    std::int64_t number = 0;
    std::from_chars(text.data(), text.data() + text.size(), number);
    return text == std::to_string(number) && std::abs(static_cast<double>(number)) < first_inexact_integer;
}

// Whether the text can be written as an SQL literal. The databases have different rules for quotes and backslashes.
bool can_be_literal(std::string_view text) { return text.find_first_of("'\\") == std::string_view::npos; }

bool has_lost_digits(const TUNIVALELEM& value, std::int32_t type) {
    return value.kind() == global::TUNIVALKIND::RE && !is_float_type(type) &&
           std::abs(std::get<double>(value.payload())) >= first_inexact_integer;
}

class RowCondition {
public:
    RowCondition(const TBROWSERSTATE& state, const RowEdit& edit, const utility::RowNotes::Note* note,
                 const Operation& operation)
        : select_(*state.select), table_(edit.table), row_(edit.row), operation_(operation), connection_(operation.connection),
          keys_(key_columns(edit.table)), note_(note) {}

    std::optional<TWHERE> make() const {
        if (keys_.empty() && note_ && !note_->printed_row.empty()) return printed_row();
        const auto comparisons = compare_all();
        return comparisons ? std::optional(join(*comparisons)) : std::nullopt;
    }
    // For the rows that this condition finds and the other one does not.
    std::optional<TWHERE> make_without(const RowCondition& other) const {
        const auto comparisons = compare_all(), excluded = other.compare_all();
        return comparisons && excluded ? std::optional(join(*comparisons, *excluded)) : std::nullopt;
    }

private:
    std::optional<std::vector<Comparison>> compare_all() const {
        std::vector<Comparison> comparisons;
        for (const std::int32_t column : Identifying_Columns(table_)) {
            std::optional<Comparison> comparison = compare(column);
            if (!comparison) {
                refuse_column(column);
                return std::nullopt;
            }
            comparisons.push_back(*std::move(comparison));
        }
        return comparisons;
    }

    std::int32_t type_of(std::int32_t column) const {
        return table_.descriptions[static_cast<std::size_t>(column - 1)].sql_type;
    }

    void refuse_column(std::int32_t column) const {
        connection_.last_error = "[PageEdit] " + select_.text;
        refuse(connection_,
               "[PageEdit] the page does not show the whole value of column" + number::image(column) +
                   ", so its row cannot be found in table " + table_.qualified_name,
               operation_.caller);
    }

    // Returns no value if the column's value is not known exactly.
    std::optional<Comparison> compare(std::int32_t column) const {
        const std::string name = quoted_name(table_, column, connection_);
        const auto with_value = [&](TUNIVALELEM value, const std::string& compared) {
            const bool is_valid = value.status.has(global::TSTATUSBIT::VALID);
            return Comparison{column, is_valid ? compared : name + " IS NULL", std::move(value)};
        };
        if (note_ && note_->values.contains(column)) return with_value(note_->values.at(column), name);

        const BufferElement element = select_.buffers[static_cast<std::size_t>(column - 1)].row(row_);
        if (connection_.driver.prints_values && !element.is_null()) return compare_printed(column, name);
        if (std::string text = compare_spelling(column, name, element); !text.empty())
            return Comparison{column, std::move(text)};
        // Unlike the value on the page, this value distinguishes NULL from an empty text.
        TUNIVALELEM value = value_of(element, 0.0, connection_, NullText::not_valid);
        if (!is_whole(element, value, connection_) || has_lost_digits(value, type_of(column))) return std::nullopt;
        const bool is_text = element.kind == TCOLUMNKIND::TEXT && is_any_text_type(type_of(column));
        return with_value(std::move(value), is_text && keys_.empty() ? exact_text(name) : name);
    }

    // Without keys, all values of the row must be the same. But the collation of a column may ignore letter case, accents, or
    // blanks at the end of a text.
    std::string exact_text(const std::string& name) const {
        const DriverFacts& driver = connection_.driver;
        if (driver.dialect == sql_text::Dialect::sqlite) return name + " COLLATE BINARY";
        if (driver.dialect != sql_text::Dialect::mariadb || driver.character_set.empty()) return name;
        return "BINARY CONVERT(" + name + " USING " + driver.character_set + ")";
    }

    // Returns a comparison with the text that the driver has delivered; empty if a comparison with the value is sufficient. One
    // value can have several texts: '007' and '7', 'true' and '1', '03:04:05' and '03:04:05.000'. With the value, the condition
    // could miss the row, or find another one.
    std::string compare_spelling(std::int32_t column, const std::string& name, const BufferElement& element) const {
        const std::optional<std::string_view> text = element.is_null() ? std::nullopt : element.spelling();
        if (!text || !can_be_literal(*text)) return {};
        const bool is_text = element.kind == TCOLUMNKIND::TEXT;
        const std::string equals = " = '" + std::string(*text) + "'";
        // The server writes only six digits of a FLOAT, so the text is not equal to a number with more of them.
        if (is_text && table_.descriptions[static_cast<std::size_t>(column - 1)].is_float)
            return "CONCAT(" + name + ")" + equals;
        if (!connection_.driver.has_loose_types) return is_text ? "" : name + equals;
        if (element.kind == TCOLUMNKIND::TIMA) return name + equals;
        // The column may contain either the number or its text, whatever the structure says.
        if (!is_text && is_plain_integer(*text)) return name + " IN (" + std::string(*text) + ", '" + std::string(*text) + "')";
        if (is_text && !is_float_type(type_of(column))) return {}; // for a real number, SQLite's text has only 15 digits
        return "CAST(" + name + " AS TEXT)" + equals;
    }

    // --- where the driver has all values as the server prints them, however the page shows them

    std::optional<Comparison> compare_printed(std::int32_t column, const std::string& name) const {
        const SQLUSMALLINT result_column = place_in_result(column);
        const SQLHSTMT handle = select_.select.statement.handle();
        if (!SQL_SUCCEEDED(SQLSetPos(handle, static_cast<SQLSETPOSIROW>(row_), SQL_POSITION, SQL_LOCK_NO_CHANGE)))
            return std::nullopt;
        std::optional<std::string> text = Get_Text(connection_, select_.select.statement, result_column);
        if (!text) return std::nullopt;

        const std::string type = type_name(result_column);
        if (type == "bytea") return Comparison{column, name + " = decode('" + *text + "', 'hex')"};
        const bool is_text = column_of(table_, column).kind == TCOLUMNKIND::TEXT && is_any_text_type(type_of(column));
        if (is_text && type != "bool") return compare_text(column, name, *text);
        if (!can_be_literal(*text)) return std::nullopt;
        // The driver returns these finite dates and times for infinite ones. Only the last of them can also be a stored value.
        if (type == "date" && *text == "0000-00-00") return Comparison{column, "NOT isfinite(" + name + ")"};
        if (*text == "9999-01-01 00:00:00 BC") text = "-infinity";
        const bool may_be_infinite = type.starts_with("timestamp") && *text == "9999-12-31 23:59:59";
        std::string comparison = name + (may_be_infinite ? " IN ('infinity', '" + *text + "')" : " = '" + *text + "'");
        if (type == "timestamptz") comparison += " AND " + stands_alone(name, *text);
        return Comparison{column, std::move(comparison)};
    }

    // Types such as JSON can only be compared as texts. A key column is compared directly, so that the database can use its
    // index.
    Comparison compare_text(std::int32_t column, const std::string& name, const std::string& text) const {
        const std::string compared = keys_.empty() ? "concat(" + name + ")" : name;
        if (text.empty()) return {column, compared + " = '' AND " + name + " IS NOT NULL"};
        TUNIVALELEM value(global::TUNIVALKIND::TXT, text);
        value.status.set(global::TSTATUSBIT::VALID, true);
        return {column, compared, std::move(value)};
    }

    // The driver omits the time zone. At the end of summer time, one hour is repeated, so a text from this hour can mean two
    // times. The server reads it as the later one. `other` is then the earlier one: 24 hours after the same time of the
    // previous day. In this case the condition is false, so that the wrong row is never changed.
    static std::string stands_alone(const std::string& name, const std::string& text) {
        const std::string other = name + " - interval '1 day' + interval '24 hours'";
        return "(" + other + " = " + name + " OR CAST(" + other + " AS timestamp) <> '" + text + "')";
    }

    SQLUSMALLINT place_in_result(std::int32_t column) const {
        const auto first = table_.descriptions.begin();
        return static_cast<SQLUSMALLINT>(std::count_if(first, first + column, [](const auto& each) { return each.found; }));
    }

    std::string type_name(SQLUSMALLINT result_column) const {
        SQLWCHAR name[64] = {};
        SQLColAttributeW(select_.select.statement.handle(), result_column, SQL_DESC_TYPE_NAME, name, sizeof name, nullptr,
                         nullptr);
        return utf8(name, std::size(name));
    }

    // --- the whole condition

    TWHERE printed_row() const {
        TUNIVALELEM row(global::TUNIVALKIND::TXT, note_->printed_row);
        row.status.set(global::TSTATUSBIT::VALID, true);
        TWHERE where;
        where.text = Printed_Row(table_, connection_) + " = #PAR#";
        where.is_one_row = true;
        where.values = record_of({std::move(row)});
        return where;
    }

    static global::TUNIVAL record_of(std::vector<TUNIVALELEM> values) {
        const auto count = static_cast<std::int32_t>(values.size());
        global::TARR elements;
        for (TUNIVALELEM& value : values) elements.Append(std::move(value));
        return {global::TUNIVALKIND::REC, global::RecordPayload{std::move(elements), 0, count}};
    }

    TWHERE join(const std::vector<Comparison>& comparisons, const std::vector<Comparison>& excluded = {}) const {
        TWHERE where;
        where.is_one_row = true;
        // Keys are bound with the types of their columns, but their number is limited.
        where.keys.key_mode = std::ranges::count_if(comparisons, &Comparison::is_bound) +
                                  std::ranges::count_if(excluded, &Comparison::is_bound) <=
                              most_keys;
        std::vector<TUNIVALELEM> others;
        append(where, comparisons, others);
        if (!excluded.empty()) {
            where.text += " AND CASE WHEN "; // NOT would leave out a row whose comparison with NULL is neither true nor false
            append(where, excluded, others);
            where.text += " THEN 0 ELSE 1 END = 1";
        }
        if (!where.keys.key_mode) where.values = record_of(std::move(others));
        return where;
    }

    void append(TWHERE& where, const std::vector<Comparison>& comparisons, std::vector<TUNIVALELEM>& others) const {
        for (const Comparison& each : comparisons) {
            if (&each != comparisons.data()) where.text += " AND ";
            where.text += each.text;
            if (!each.is_bound()) continue;
            where.text += " = " + Comparable_Value(where.keys.key_mode ? Column_Marker(table_, each.column) : "#PAR#",
                                                   table_.descriptions[static_cast<std::size_t>(each.column - 1)]);
            if (where.keys.key_mode) {
                const auto place = static_cast<std::size_t>(where.keys.count++);
                where.keys.columns[place] = each.column;
                where.keys.values[place] = global::Element_To_Value(each.value);
                where.keys.is_used[place] = true;
            } else {
                others.push_back(each.value);
            }
        }
    }

    const TSELECTSTMT& select_;
    const TTABLECOLUMNS& table_;
    const std::int32_t row_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const std::vector<std::int32_t> keys_;
    const utility::RowNotes::Note* const note_;
};

} // namespace

std::vector<std::int32_t> Identifying_Columns(const TTABLECOLUMNS& table) {
    std::vector<std::int32_t> keys = key_columns(table);
    return keys.empty() ? value_columns(table) : keys;
}

std::optional<TWHERE> Row_Condition(const TBROWSERSTATE& state, const RowEdit& edit, const Operation& operation) {
    return RowCondition(state, edit, state.notes.find(state.page.rows_before + edit.row), operation).make();
}

std::optional<TWHERE> Others_Condition(const TBROWSERSTATE& state, const RowEdit& edit, const utility::RowNotes::Note& note,
                                       const Operation& operation) {
    const RowCondition present(state, edit, state.notes.find(state.page.rows_before + edit.row), operation);
    return RowCondition(state, edit, &note, operation).make_without(present);
}

std::string Printed_Row(const TTABLECOLUMNS& table, const TDBCONNECTION& connection) {
    if (!connection.driver.prints_values || !key_columns(table).empty()) return {};
    std::string columns;
    for (const std::int32_t column : value_columns(table))
        columns += (columns.empty() ? "" : ",") + quoted_name(table, column, connection);
    return "CAST(ROW(" + columns + ") AS text)";
}

} // namespace nrstruct_sql
