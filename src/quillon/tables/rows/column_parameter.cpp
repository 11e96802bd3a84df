#include "quillon/tables/rows/column_parameter.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <variant>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/direct.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;

namespace {

// See `DriverFacts::has_loose_types` and `DriverFacts::takes_texts_for_digits`.
bool is_misread(std::string_view text, const TCOLUMNDESCRIPT& blob_column, const DriverFacts& driver) {
    const auto consists_of = [&](const char* characters) { return text.find_first_not_of(characters) == text.npos; };
    if (driver.has_loose_types) return text.starts_with("X'") && consists_of("X0123456789ABCDEF'");
    if (!driver.takes_texts_for_digits || text.empty()) return false;
    const bool is_large_object = blob_column.has_odd_type;
    return is_large_object || text.size() % 2 != 0 || !consists_of("0123456789ABCDEFabcdef");
}

// See `DriverFacts::refuses_parts_of_times`.
bool needs_part_of_time(const TCOLUMNDESCRIPT& column, const DriverFacts& driver) {
    return driver.refuses_parts_of_times && (column.sql_type == SQL_TYPE_DATE || column.sql_type == SQL_TYPE_TIME);
}

} // namespace

bool Has_Column(const utility::TTABLECOLUMNS& table, std::int32_t column) {
    const auto place = static_cast<std::size_t>(column - 1);
    return table.structure && column >= 1 && place < std::min(table.structure->columns.size(), table.descriptions.size()) &&
           table.descriptions[place].found;
}

ParameterType Column_Parameter_Type(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection) {
    const auto place = static_cast<std::size_t>(column - 1);
    return Column_Parameter_Type(table.structure->columns[place].kind, table.descriptions[place], connection);
}

ParameterType Column_Parameter_Type(TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description, const TDBCONNECTION& connection) {
    const bool is_mssql = connection.kind == TDATABASEKIND::MSSQL; // digits and precision are only known for MSSQL
    ParameterType type = Parameter_Type_Of(kind);
    const bool is_number = description.sql_type >= SQL_NUMERIC && description.sql_type <= SQL_DOUBLE;
    const bool stays_time = description.sql_type <= 0 || (is_number && connection.driver.crashes_on_time_as_number);
    if (kind != TCOLUMNKIND::TIMA || !stays_time) type.sql_type = static_cast<SQLSMALLINT>(description.sql_type);
    const bool is_time = description.sql_type >= SQL_TYPE_DATE && description.sql_type <= SQL_TYPE_TIMESTAMP;
    const bool is_sent_as_text = kind == TCOLUMNKIND::TIMA ? needs_part_of_time(description, connection.driver)
                                                           : is_time && connection.driver.guesses_at_times;
    if (is_sent_as_text) type.sql_type = SQL_VARCHAR;
    // With the type of the column, the driver would store the text as a BLOB, which is not equal to any text.
    if (kind == TCOLUMNKIND::TEXT && is_binary_type(description.sql_type) && connection.driver.has_loose_types)
        type.sql_type = SQL_VARCHAR;
    if (kind == TCOLUMNKIND::TEXT) {
        type.column_size = static_cast<SQLULEN>(std::max(is_mssql ? description.precision : description.size, 0));
    } else if (is_mssql && kind == TCOLUMNKIND::TIMA) {
        type.column_size = static_cast<SQLULEN>(std::max(description.size, 0));
        type.decimal_digits = static_cast<SQLSMALLINT>(description.decimal_digits);
    } else if (is_mssql && (kind == TCOLUMNKIND::REAL || kind == TCOLUMNKIND::TIMR)) {
        const bool is_decimal = type.sql_type == SQL_NUMERIC || type.sql_type == SQL_DECIMAL;
        type.column_size = is_decimal ? static_cast<SQLULEN>(std::max(description.precision, 0)) : 0;
        type.decimal_digits = static_cast<SQLSMALLINT>(description.decimal_digits);
    }
    return type;
}

Spelling Column_Spelling(TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description, const DriverFacts& driver) {
    const std::int32_t type = description.sql_type;
    switch (kind) {
    case TCOLUMNKIND::TIMA:
        if (needs_part_of_time(description, driver))
            return type == SQL_TYPE_DATE ? Spelling::date_alone : Spelling::time_of_day;
        return driver.has_loose_types && type == SQL_TYPE_DATE ? Spelling::date : Spelling::none;
    case TCOLUMNKIND::TIMR:
        if (type == SQL_TYPE_TIME || type == SQL_TIME) return Spelling::time_of_day;
        [[fallthrough]];
    case TCOLUMNKIND::BOOL:
    case TCOLUMNKIND::INT:
    case TCOLUMNKIND::REAL: return driver.sends_numbers_as_such && is_any_text_type(type) ? Spelling::plain : Spelling::none;
    case TCOLUMNKIND::TEXT: return driver.sends_numbers_as_such && type == SQL_BIT ? Spelling::bit : Spelling::none;
    default: return Spelling::none;
    }
}

std::string Column_Marker(const utility::TTABLECOLUMNS& table, std::int32_t column) {
    const auto place = static_cast<std::size_t>(column - 1);
    const std::string marker(Parameter_Marker());
    const TCOLUMNKIND kind = table.structure->columns[place].kind;
    // The server converts a text to money with the rules of its locale, so 12.34 could become 1234.
    const bool is_money = table.descriptions[place].is_money && (kind == TCOLUMNKIND::REAL || kind == TCOLUMNKIND::TIMR);
    return is_money ? "CAST(CAST(" + marker + " AS numeric) AS money)" : marker;
}

std::string Comparable_Value(std::string value, const TCOLUMNDESCRIPT& description) {
    if (description.is_float) return "CAST(" + value + " AS FLOAT)";
    return description.is_bits ? "CAST(CONV(HEX(" + value + "), 16, 10) AS UNSIGNED)" : value;
}

std::string Column_Condition(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection) {
    const sqlrec32::TSTRUCTITEMDATA& described = table.structure->columns[static_cast<std::size_t>(column - 1)];
    const std::string name = QuoteIdentifier(connection, described.column_name);
    const std::string marker = Column_Marker(table, column);
    if (described.kind != TCOLUMNKIND::TIMA || !connection.driver.has_loose_types)
        return name + " = " + Comparable_Value(marker, table.descriptions[static_cast<std::size_t>(column - 1)]);
    // The database stores times as texts. One time has several possible texts: with a blank or a "T" before the time of day,
    // with or without a fraction of 0, and at midnight with or without the time of day. The condition contains all of them.
    return name + " IN (SELECT replace(substr(t, 1, iif(t LIKE '% 00:00:00', 10, 23)) || column1, ' ', gap) FROM (SELECT " +
           marker + " AS t), (VALUES (''), ('.000'), (' 00:00:00'), (' 00:00:00.000')), (SELECT ' ' AS gap UNION SELECT 'T'))";
}

void Check_Written_Value(const utility::TTABLECOLUMNS& table, std::int32_t column, const global::TUNIVALELEM& value,
                         const DriverFacts& driver) {
    const auto place = static_cast<std::size_t>(column - 1);
    const bool is_null = !value.status.has(global::TSTATUSBIT::VALID);
    if (is_null || !is_binary_type(table.descriptions[place].sql_type)) return;
    const auto* const text = std::get_if<std::string>(&value.payload());
    const bool is_refused = text ? is_misread(*text, table.descriptions[place], driver) : driver.takes_texts_for_digits;
    if (is_refused)
        throw errors::RANGE_ERROR("this value cannot be written into the BLOB column \"" +
                                  std::string(std::string_view(table.structure->columns[place].column_name)) + "\"");
}

bool Needs_Preparation(const utility::TTABLECOLUMNS& table) {
    for (std::size_t place = 0; place < table.descriptions.size(); ++place) {
        if (!Has_Column(table, static_cast<std::int32_t>(place + 1))) continue;
        if (table.descriptions[place].has_odd_type) return true;
        const auto type = table.descriptions[place].sql_type;
        const bool is_time = type == SQL_TYPE_TIMESTAMP || type == SQL_TYPE_DATE;
        if (table.structure->columns[place].kind == TCOLUMNKIND::TIMA && !is_time) return true;
    }
    return false;
}

void Trace_Column_Binding(const TDBCONNECTION& connection, TCOLUMNKIND kind, const ParameterType& type) {
    qln_trace::Trace_Data(connection.log, [&] {
        const std::string sql_type = ", SqlTyp=" + number::image(type.sql_type);
        const std::string size = ",SqlSize=" + number::image(type.column_size);
        const std::string digits = ",DecDigits=" + number::image(type.decimal_digits);
        switch (kind) {
        case TCOLUMNKIND::TIMA: return "SQLBindParameter for TimA" + sql_type + size + digits;
        case TCOLUMNKIND::REAL:
        case TCOLUMNKIND::TIMR: return "SQLBindParameter for TimR/Real" + sql_type + size + digits;
        case TCOLUMNKIND::TEXT: return "SQLBindParameter for Txt" + sql_type + size;
        default: return "SQLBindParameter for Hbj/Bo/Int" + sql_type;
        }
    });
}

} // namespace nrstruct_sql
