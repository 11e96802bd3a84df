// The forms that values of each column kind have in ODBC. Fetching, binding and converting all use this one table.
#pragma once

#include <cstddef>
#include <cstdint>

#include "process/arguments/arguments.h"
#include "quillon/nrstruct_sql/odbc.h"
#include "values/global/enumerations.h"

namespace nrstruct_sql {

// How a value is stored in a buffer.
struct BufferForm {
    SQLSMALLINT c_type;
    SQLLEN element_size; // bytes; of a text, those of one unit
};

// Integers are fetched with 64 bits, so that one beyond the system's 32 bits is noticed and not cut. This is the 32-bit form
// for drivers that don't know the 64-bit one: Oracle's, and any driver that refuses to bind it.
inline constexpr BufferForm narrow_integer{SQL_C_SLONG, sizeof(SQLINTEGER)};

inline constexpr BufferForm real_form{SQL_C_DOUBLE, sizeof(SQLDOUBLE)};
inline constexpr BufferForm binary_form{SQL_C_BINARY, 1}; // only tells a NULL from what is no value of the kind
// UTF-8. This form is for texts if the driver `wants_utf8_values`, and for other values where they are sent as texts
// (spelled_values.h).
inline constexpr BufferForm utf8_form{SQL_C_CHAR, 1};
inline constexpr std::size_t spelled_size = 64; // bytes of a spelled value, with its NUL

struct ColumnForm {
    global::TUNIVALKIND value_kind; // of the values that come out; a value of another kind does not go in
    BufferForm buffer;

    // How a parameter is declared to the driver. The size of a text is the size of its buffer in units, and the caller often
    // chooses its type.
    SQLSMALLINT sql_type;
    SQLULEN column_size;
    SQLSMALLINT decimal_digits;
};

// The form of a column kind. Throws a range error for a code that is no column kind.
const ColumnForm& Form_Of(global::TCOLUMNKIND kind);

// The column kind for values of a kind. `HOBJ_TYPE` is for those that no column holds; it carries at most the code of a state.
global::TCOLUMNKIND Column_Kind_Of(global::TUNIVALKIND kind);

// The number of UTF-16 units that are read of a text if its column has no declared length.
inline std::int32_t Text_Length() {
    const std::int32_t limit = arguments::Text_Column_Limit;
    return limit >= 1 ? limit : 4000;
}

} // namespace nrstruct_sql
