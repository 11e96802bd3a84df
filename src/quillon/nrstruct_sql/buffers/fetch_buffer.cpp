#include "quillon/nrstruct_sql/buffers/fetch_buffer.h"

#include <algorithm>
#include <initializer_list>
#include <iterator>
#include <limits>

#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/odbc2_calls.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;

namespace {

constexpr std::size_t first_text_length = 64;

std::size_t longest_text(std::int32_t wanted, std::int32_t rows) {
    constexpr std::int32_t most = 65'535, most_bytes = std::numeric_limits<std::int32_t>::max();
    const std::int32_t that_fits = (most_bytes / std::max(rows, 1) - 4) / 3; // see `Text_Room`
    return static_cast<std::size_t>(std::clamp(wanted < 1 ? Text_Length() : wanted, 1, std::min(most, that_fits)));
}

constexpr bool is_one_of(SQLSMALLINT type, std::initializer_list<int> types) {
    return std::ranges::find(types, type) != types.end();
}

BufferForm form_for(TCOLUMNKIND kind, const DriverFacts& driver, const Statement& statement, SQLUSMALLINT column) {
    const BufferForm own = Buffer_Form(kind, driver);
    if (kind == TCOLUMNKIND::TEXT || kind == TCOLUMNKIND::HOBJ_TYPE) return own;
    if (driver.has_loose_types) return utf8_form;

    constexpr SQLSMALLINT last_of_odbc = -99; // lower codes are types of the driver itself, which it converts best
    const std::optional<SQLSMALLINT> described = Result_Column_Type(column, statement, driver);
    if (!described || *described < last_of_odbc) return own;
    const SQLSMALLINT type = *described;

    if (is_one_of(type, {SQL_BINARY, SQL_VARBINARY, SQL_LONGVARBINARY})) return binary_form;
    if (kind == TCOLUMNKIND::TIMA) return type == SQL_TYPE_TIMESTAMP ? own : utf8_form;
    if (type == SQL_BIT) return Buffer_Form(TCOLUMNKIND::INT, driver);
    if (type == SQL_BIGINT && driver.wraps_unsigned) return real_form;
    if (is_one_of(type, {SQL_TINYINT, SQL_SMALLINT, SQL_INTEGER, SQL_BIGINT})) return own;
    return is_one_of(type, {SQL_NUMERIC, SQL_DECIMAL, SQL_FLOAT, SQL_REAL, SQL_DOUBLE}) ? real_form : utf8_form;
}

std::size_t count_of(std::int32_t rows) {
    if (rows < 1) throw errors::RANGE_ERROR("a block without rows");
    return static_cast<std::size_t>(rows);
}

} // namespace

std::optional<SQLSMALLINT> Result_Column_Type(SQLUSMALLINT column, const Statement& statement, const DriverFacts& driver) {
    if (driver.describes_by_catalogue) { // the driver answers these two questions without asking the server
        constexpr SQLLEN length_of_date = 10;
        SQLLEN type = SQL_UNKNOWN_TYPE, length = 0;
        if (!SQL_SUCCEEDED(SQLColAttributeW(statement.handle(), column, SQL_DESC_TYPE, nullptr, 0, nullptr, &type)))
            return std::nullopt;
        if (type != SQL_DATETIME) return static_cast<SQLSMALLINT>(type);
        SQLColAttributeW(statement.handle(), column, SQL_DESC_LENGTH, nullptr, 0, nullptr, &length);
        return length > length_of_date ? SQL_TYPE_TIMESTAMP : SQL_TYPE_DATE; // or a time of day: fetched like a date
    }
    SQLSMALLINT type = SQL_UNKNOWN_TYPE, digits = 0, nullable = 0, length = 0;
    SQLULEN size = 0;
    SQLWCHAR name[256];
    const SQLRETURN result =
        SQLDescribeColW(statement.handle(), column, name, std::size(name) / 2, &length, &type, &size, &digits, &nullable);
    return SQL_SUCCEEDED(result) ? std::optional(type) : std::nullopt;
}

CFETCHDATA::CFETCHDATA(TCOLUMNKIND kind, std::int32_t rows, std::int32_t text_length, const DriverFacts& driver,
                       bool starts_short)
    : kind_(kind), rows_(rows), longest_text_(longest_text(text_length, rows)),
      text_length_(starts_short ? std::min(longest_text_, first_text_length) : longest_text_), form_(Buffer_Form(kind, driver)),
      memory_(count_of(rows), row_size()) {}

std::size_t CFETCHDATA::room() const {
    if (kind_ == TCOLUMNKIND::TEXT) return Text_Room(form_, text_length_);
    return form_.c_type == SQL_C_CHAR || form_.c_type == SQL_C_BINARY ? spelled_size : 0;
}

std::size_t CFETCHDATA::row_size() const {
    return static_cast<std::size_t>(form_.element_size) * std::max<std::size_t>(room(), 1);
}

BufferElement CFETCHDATA::row(std::int32_t number) const {
    if (number < 1 || number > rows_) throw errors::RANGE_ERROR("row outside a fetch buffer");
    const auto place = static_cast<std::size_t>(number - 1);
    return {.kind = kind_,
            .form = form_,
            .value = memory_.values() + place * row_size(),
            .indicator = memory_.indicators() + place,
            .room = room(),
            .longest = text_length_,
            .has_zero_date = has_zero_date_};
}

bool CFETCHDATA::make_room(const Statement& statement) {
    if (kind_ != TCOLUMNKIND::TEXT || column_ == 0) return false;
    std::size_t needed = 0; // a text has at most one UTF-16 unit for each byte of UTF-8
    for (const SQLLEN size : std::span(memory_.indicators(), count_of(rows_))) {
        if (size == SQL_NULL_DATA) continue;
        needed = std::max(needed, size < 0 ? longest_text_ : static_cast<std::size_t>(size / form_.element_size));
    }
    needed = std::min(needed, longest_text_);
    if (needed <= text_length_) return false;
    const std::size_t size = static_cast<std::size_t>(form_.element_size) * Text_Room(form_, needed);
    FetchMemory larger(count_of(rows_), size);
    if (!SQL_SUCCEEDED(SQLBindCol(statement.handle(), column_, form_.c_type, larger.values(), static_cast<SQLLEN>(size),
                                  larger.indicators())))
        throw errors::RANGE_ERROR("the driver takes no buffer for long texts");
    memory_ = std::move(larger);
    text_length_ = needed;
    return true;
}

SQLRETURN CFETCHDATA::bind_as(const BufferForm& form, const Statement& statement, SQLUSMALLINT column) {
    const std::size_t size_before = row_size();
    form_ = form;
    column_ = column;
    if (row_size() != size_before) memory_ = FetchMemory(count_of(rows_), row_size());
    // For a bit, a driver may write only one byte, so the other bytes must be 0. The memory for texts is not set to 0, because
    // it is large and mostly unused.
    if (room() == 0) std::fill_n(memory_.values(), count_of(rows_) * row_size(), std::byte{0});
    const SQLRETURN result = SQLBindCol(statement.handle(), column, form_.c_type, memory_.values(),
                                        static_cast<SQLLEN>(row_size()), memory_.indicators());
    return result == SQL_SUCCESS || form_.c_type != SQL_C_SBIGINT ? result : bind_as(narrow_integer, statement, column);
}

SQLRETURN CFETCHDATA::bind(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column) {
    wanted_type_ = 0;
    return bind_again(connection, statement, column);
}

SQLRETURN CFETCHDATA::bind_again(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column) {
    const BufferForm form = form_for(kind_, connection.driver, statement, column);
    if (kind_ != TCOLUMNKIND::TEXT && form.c_type == SQL_C_CHAR && connection.driver.zeroes_infinite_dates) {
        SQLLEN type = SQL_UNKNOWN_TYPE;
        SQLColAttributeW(statement.handle(), column, SQL_DESC_TYPE, nullptr, 0, nullptr, &type);
        has_zero_date_ = type != SQL_DATETIME;
    }
    if (std::exchange(wanted_type_, form.c_type) == form.c_type) return SQL_SUCCESS;
    return bind_as(form, statement, column);
}

std::int32_t Rowset_Size(std::int32_t most, std::size_t texts, const DriverFacts& driver) {
    constexpr std::size_t most_bytes = 8 << 20;
    const BufferForm form = Buffer_Form(TCOLUMNKIND::TEXT, driver);
    const std::size_t text_size =
        static_cast<std::size_t>(form.element_size) * Text_Room(form, static_cast<std::size_t>(Text_Length()));
    const std::size_t rows = most_bytes / (std::max<std::size_t>(texts, 1) * text_size);
    return static_cast<std::int32_t>(std::clamp<std::size_t>(rows, 1, static_cast<std::size_t>(most)));
}

std::pair<CFETCHDATA, Outcome> Bind_Fetch_Column(const Operation& operation, const Statement& statement,
                                                 const FetchColumn& column) {
    // The position codes: first, two for each of the four kinds, around the creation of the buffer. After these, three for each
    // kind, for the binding.
    const int place = Binding_Place(column.kind);
    const Position before_buffer = column.position + 2 * place;
    const Position after_buffer = before_buffer + 1;
    const Position before_binding = column.position + 8 + 3 * place;
    const Position binding_failed = before_binding + 2;

    operation.connection.position = before_buffer;
    CFETCHDATA buffer(column.kind, column.rows, column.text_length, operation.connection.driver, column.starts_short);
    operation.connection.position = after_buffer;

    const Outcome outcome = operation.step(
        {.position = before_binding, .repair = column.repair, .report = column.report}, statement,
        [&] { return buffer.bind(operation.connection, statement, column.result_column); },
        [&] {
            return "[" + std::string(column.operation_name) + "] SqlBindCol " + std::string(enumeration::image(column.kind)) +
                   " #" + number::image(column.number) + ": " + std::string(column.message_tail);
        });
    if (outcome == Outcome::failed) operation.connection.position = binding_failed;
    return {std::move(buffer), outcome};
}

SQLRETURN Fetch_Next_Rowset(const TDBCONNECTION& connection, const Statement& statement, SQLULEN& rows,
                            std::span<SQLUSMALLINT> row_statuses) {
    rows = 0;
    const SQLRETURN result = sql_3x::utils::SQLExtendedFetch(connection.driver.fetches_by_odbc_2, statement.handle(),
                                                             SQL_FETCH_NEXT, 0, rows, row_statuses.data());
    if (!SQL_SUCCEEDED(result)) return result;
    const auto fetched = row_statuses.first(std::min<std::size_t>(rows, row_statuses.size()));
    if (std::ranges::find(fetched, SQL_ROW_ERROR) != fetched.end()) return SQL_ERROR;
    return rows == 0 ? SQL_NO_DATA : result;
}

} // namespace nrstruct_sql
