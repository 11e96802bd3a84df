#include "quillon/tables/rows/row_arrays.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <variant>

#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"
#include "quillon/tables/rows/column_parameter.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

// Counts everything in a PostgreSQL table and its partitions that makes arrays unsuitable, because its effects could remain
// after a rollback or differ from those of single inserts: a relation that is not a table, rules, policies, triggers, and
// sequences and other volatile functions in checks or in the defaults of the omitted columns. The parameters are the table, and
// the columns of the insert, separated by dots.
constexpr std::string_view count_of_traces = R"(WITH RECURSIVE
    given AS (SELECT CAST(CAST(CAST(? AS text) AS regclass) AS oid) AS id, parse_ident(CAST(? AS text)) AS names),
    parts AS (SELECT id FROM given UNION ALL SELECT inhrelid FROM pg_inherits, parts WHERE inhparent = id),
    left_out AS (SELECT attrelid, attnum, atttypid, attidentity FROM pg_attribute, given
                 WHERE attrelid = id AND attnum > 0 AND NOT attisdropped AND attname <> ALL (names)),
    trees AS (SELECT adbin AS tree FROM pg_attrdef, left_out WHERE adrelid = attrelid AND adnum = attnum
              UNION ALL SELECT conbin FROM pg_constraint WHERE conrelid = ANY (ARRAY(TABLE parts)))
    SELECT (SELECT count(*) FROM pg_class
            WHERE oid = ANY (ARRAY(TABLE parts)) AND (relkind NOT IN ('r', 'p') OR relhasrules OR relrowsecurity))
         + (SELECT count(*) FROM pg_trigger WHERE tgrelid = ANY (ARRAY(TABLE parts)) AND NOT tgisinternal AND tgtype & 4 <> 0)
         + (SELECT count(*) FROM left_out WHERE attidentity <> '' OR (SELECT typtype FROM pg_type WHERE oid = atttypid) = 'd')
         + (SELECT count(*) FROM pg_proc WHERE (provolatile = 'v' OR proname = 'statement_timestamp') AND oid = ANY (ARRAY(
                SELECT CAST((regexp_matches(CAST(tree AS text), 'funcid ([0-9]+)', 'g'))[1] AS oid) FROM trees))))";

} // namespace

RowArrays::RowArrays(const TWRITTENROWS& written, std::span<const std::int32_t> columns, TDBCONNECTION& connection)
    : table_(written.table), values_(written.rows.record().elements.elements()), rows_(global::Rec_Rows(written.rows)),
      width_(global::Rec_Columns(written.rows)), connection_(connection) {
    for (const std::int32_t column : columns) arrays_.push_back({column});
}

RowArrays::Result RowArrays::execute(const SqlText& sql, std::int32_t first_row, Position position) try {
    first_ = first_row;
    connection_.position = position;
    const std::optional<bool> is_unsuitable = leaves_traces();
    connection_.position = position + 1;
    if (!is_unsuitable && (statement_.was_interrupted() || void_if_lost(connection_))) return Result::failed;
    if (is_unsuitable.value_or(true)) { // there is no answer if the user may not read the catalogue
        statement_.free();
        return Result::unsuitable;
    }
    if (MyAllocStmt(connection_, statement_) != SQL_SUCCESS) return Result::failed;
    for (; first_ <= rows_; first_ += static_cast<std::int32_t>(statuses_.size())) {
        statuses_.assign(rows_that_fit(), SQL_PARAM_UNUSED);
        if (!execute_block(sql, position)) return Result::failed;
    }
    return Result::done;
} catch (const errors::Failure&) {
    return Result::failed;
}

// Whether the table is unsuitable for arrays. No value if the server does not answer. The server is asked each time, because
// nothing reports a new trigger.
std::optional<bool> RowArrays::leaves_traces() {
    std::string columns;
    for (const Array& array : arrays_) {
        const auto& column = table_.structure->columns[static_cast<std::size_t>(array.column - 1)];
        columns += (columns.empty() ? "" : ".") + QuoteIdentifier(connection_, column.column_name);
    }
    std::int64_t traces = 0;
    if (MyAllocStmt(connection_, statement_) != SQL_SUCCESS ||
        !Bind_Texts(connection_, statement_, {table_.qualified_name, columns}, names_) ||
        !SQL_SUCCEEDED(statement_.execute(SqlText(count_of_traces))) ||
        Fetch_Integer(connection_, statement_, traces) != SQL_SUCCESS)
        return std::nullopt;
    return traces > 0;
}

std::int32_t RowArrays::first_in_doubt() const {
    const auto doubtful = std::ranges::find_if(statuses_, [](SQLUSMALLINT status) { return status != SQL_PARAM_SUCCESS; });
    return std::min(first_ + static_cast<std::int32_t>(doubtful - statuses_.begin()), rows_);
}

const global::TUNIVALELEM& RowArrays::value(std::int32_t row, std::int32_t column) const {
    const auto place = static_cast<std::size_t>((row - 1) * width_ + column - 1);
    if (place >= values_.size()) throw errors::RANGE_ERROR("a value outside the record");
    return values_[place];
}

// The largest possible length of a text in UTF-16 units: no character has more units than bytes. 0 for other values.
std::size_t RowArrays::text_length(std::int32_t row, std::int32_t column) const {
    const auto* const text = std::get_if<std::string>(&value(row, column).payload());
    return text ? text->size() : 0;
}

// Returns the number of rows for the next block. In an array, each text needs as much memory as the longest one, so a block
// with long texts has fewer rows.
std::size_t RowArrays::rows_that_fit() const {
    constexpr std::size_t most_rows = 1024, most_characters = 1 << 20;
    std::size_t count = 0, longest = 0;
    for (std::int32_t row = first_; row <= rows_ && count < most_rows; ++row, ++count) {
        for (const Array& array : arrays_) longest = std::max(longest, text_length(row, array.column));
        if (count > 0 && (count + 1) * longest > most_characters) break;
    }
    return count;
}

bool RowArrays::bind(Array& array, SQLUSMALLINT number) {
    const auto column = static_cast<std::size_t>(array.column - 1);
    const global::TCOLUMNKIND kind = table_.structure->columns[column].kind;
    const std::int32_t end = first_ + static_cast<std::int32_t>(statuses_.size());
    ParameterType type = Column_Parameter_Type(table_, array.column, connection_);
    BufferElement element{.kind = kind,
                          .form = Parameter_Form(kind, connection_.driver),
                          .value = {},
                          .indicator = {},
                          .spelled_as = Column_Spelling(kind, table_.descriptions[column], connection_.driver)};
    if (kind == global::TCOLUMNKIND::TEXT) {
        for (std::int32_t row = first_; row < end; ++row)
            element.longest = std::max(element.longest, text_length(row, array.column));
        element.room = Text_Room(element.form, element.longest);
        if (type.column_size == 0) type.column_size = std::max(element.longest, static_cast<std::size_t>(Text_Length()));
    } else if (element.form.c_type == SQL_C_CHAR) {
        element.room = spelled_size;
    }

    const std::size_t size = static_cast<std::size_t>(element.form.element_size) * std::max<std::size_t>(element.room, 1);
    array.values.resize(statuses_.size() * size);
    array.indicators.resize(statuses_.size());
    for (std::size_t place = 0; place < statuses_.size(); ++place) {
        element.value = &array.values[place * size];
        element.indicator = &array.indicators[place];
        const global::TUNIVALELEM& written = value(first_ + static_cast<std::int32_t>(place), array.column);
        Check_Written_Value(table_, array.column, written, connection_.driver);
        put_value(element, written, connection_);
    }
    return SQLBindParameter(statement_.handle(), number, SQL_PARAM_INPUT, element.form.c_type, type.sql_type, type.column_size,
                            type.decimal_digits, array.values.data(), static_cast<SQLLEN>(size),
                            array.indicators.data()) == SQL_SUCCESS;
}

bool RowArrays::execute_block(const SqlText& sql, Position position) {
    SQLUSMALLINT number = 0;
    for (Array& array : arrays_) {
        if (!bind(array, ++number)) return false;
    }
    if (sql_3x::utils::SQLParamOptions(statement_.handle(), statuses_.size(), &processed_) != SQL_SUCCESS ||
        SQLSetStmtAttr(statement_.handle(), SQL_ATTR_PARAM_STATUS_PTR, statuses_.data(), 0) != SQL_SUCCESS)
        return false;
    connection_.position = position;
    const SQLRETURN result = statement_.execute(sql);
    connection_.position = position + 1;
    const auto is_done = [](SQLUSMALLINT status) { return status == SQL_PARAM_SUCCESS; };
    return result == SQL_SUCCESS && processed_ == statuses_.size() && std::ranges::all_of(statuses_, is_done) &&
           SQLFreeStmt(statement_.handle(), SQL_CLOSE) == SQL_SUCCESS;
}

} // namespace nrstruct_sql
