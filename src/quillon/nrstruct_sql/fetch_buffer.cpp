#include "quillon/nrstruct_sql/fetch_buffer.h"

#include <algorithm>

#include "foundation/text/image.h"
#include "quillon/nrstruct_sql/sql_3x.h"

namespace nrstruct_sql {

using global::TCOLUMNKIND;

namespace {

constexpr std::int32_t longest_text = 65'535;

// Bytes of a row's slot. A text has one unit more, for the NUL that the driver writes behind it.
std::size_t slot_size(TCOLUMNKIND kind, std::int32_t text_length) {
    const auto element_size = static_cast<std::size_t>(Form_Of(kind).buffer.element_size);
    if (kind != TCOLUMNKIND::TEXT) return element_size;
    return element_size * static_cast<std::size_t>((text_length < 1 ? Text_Length() : std::min(text_length, longest_text)) + 1);
}

std::size_t count_of(std::int32_t rows) {
    if (rows < 1) throw errors::RANGE_ERROR("a block without rows");
    return static_cast<std::size_t>(rows);
}

} // namespace

CFETCHDATA::CFETCHDATA(TCOLUMNKIND kind, std::int32_t rows, std::int32_t text_length)
    : kind_(kind), rows_(rows), form_(Form_Of(kind).buffer), row_size_(slot_size(kind, text_length)),
      memory_(count_of(rows), row_size_) {
    // The slots of texts are large and mostly unused: memory that nobody writes costs nothing.
    if (kind != TCOLUMNKIND::TEXT) std::fill_n(memory_.values(), count_of(rows) * row_size_, std::byte{0});
}

BufferElement CFETCHDATA::row(std::int32_t number) const {
    if (number < 1 || number > rows_) throw errors::RANGE_ERROR("row outside a fetch buffer");
    const auto place = static_cast<std::size_t>(number - 1);
    // A driver packs narrow integers closer than the wide ones for which there is room.
    const std::size_t size = kind_ == TCOLUMNKIND::TEXT ? row_size_ : static_cast<std::size_t>(form_.element_size);
    return {.kind = kind_,
            .form = form_,
            .value = memory_.values() + place * size,
            .indicator = memory_.indicators() + place,
            .room = kind_ == TCOLUMNKIND::TEXT ? row_size_ / sizeof(SQLWCHAR) : 0};
}

SQLRETURN CFETCHDATA::bind(const TDBCONNECTION& connection, const Statement& statement, SQLUSMALLINT column) {
    const auto call = [&] {
        const auto size = kind_ == TCOLUMNKIND::TEXT ? static_cast<SQLLEN>(row_size_) : form_.element_size;
        return SQLBindCol(statement.handle(), column, form_.c_type, memory_.values(), size, memory_.indicators());
    };
    form_ = Buffer_Form(kind_, connection);
    const SQLRETURN result = call();
    if (result == SQL_SUCCESS || form_.c_type != SQL_C_SBIGINT) return result;
    form_ = narrow_integer;
    return call();
}

std::pair<CFETCHDATA, Outcome> Bind_Fetch_Column(const Operation& operation, const Statement& statement,
                                                 const FetchColumn& column) {
    const int place = Binding_Place(column.kind);
    operation.connection.position = column.position + 2 * place;
    CFETCHDATA buffer(column.kind, column.rows, column.text_length);
    operation.connection.position = column.position + 2 * place + 1;

    const Position before = column.position + 8 + 3 * place;
    const Outcome outcome = operation.step(
        {.position = before, .repair = column.repair, .report = column.report}, statement,
        [&] { return buffer.bind(operation.connection, statement, column.result_column); },
        [&] {
            return "[" + std::string(column.operation_name) + "] SqlBindCol " + std::string(enumeration::image(column.kind)) +
                   " #" + number::image(column.number) + ": " + std::string(column.message_tail);
        });
    if (outcome == Outcome::failed) operation.connection.position = before + 2;
    return {std::move(buffer), outcome};
}

SQLRETURN Fetch_Next_Rowset(const TDBCONNECTION& connection, const Statement& statement, SQLULEN& rows,
                            std::span<SQLUSMALLINT> row_statuses) {
    rows = 0;
    const SQLRETURN result = sql_3x::utils::SQLExtendedFetch(connection.kind == TDATABASEKIND::ORACLE, statement.handle(),
                                                             SQL_FETCH_NEXT, 0, rows, row_statuses.data());
    if (!SQL_SUCCEEDED(result)) return result;
    const auto fetched = row_statuses.first(std::min<std::size_t>(rows, row_statuses.size()));
    if (std::ranges::find(fetched, SQL_ROW_ERROR) != fetched.end()) return SQL_ERROR;
    return rows == 0 ? SQL_NO_DATA : result;
}

} // namespace nrstruct_sql
