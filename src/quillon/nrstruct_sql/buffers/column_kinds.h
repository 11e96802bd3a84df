// How values of each column kind cross the border to ODBC: the one table for fetching, binding and converting.
#pragma once

#include <cstddef>
#include <cstdint>

#include "process/arguments/arguments.h"
#include "quillon/nrstruct_sql/odbc.h"
#include "values/global/enumerations.h"

namespace nrstruct_sql {

// How a value lies in a buffer.
struct BufferForm {
    SQLSMALLINT c_type;
    SQLLEN element_size; // bytes; of a text, those of one unit
};

// Integers are fetched with 64 bits, so that one beyond the system's 32 is found and not cut. This is the form for those who
// don't know the wide one: Oracle's driver, and any that refuses to bind it.
inline constexpr BufferForm narrow_integer{SQL_C_SLONG, sizeof(SQLINTEGER)};

inline constexpr BufferForm real_form{SQL_C_DOUBLE, sizeof(SQLDOUBLE)};
inline constexpr BufferForm binary_form{SQL_C_BINARY, 1}; // only tells a NULL from what is no value of the kind
// UTF-8: of texts for a driver that `wants_utf8_values`, and of other values where they are spelled (spelled_values.h).
inline constexpr BufferForm utf8_form{SQL_C_CHAR, 1};
inline constexpr std::size_t spelled_size = 64; // bytes of a spelled value, with its NUL

struct ColumnForm {
    global::TUNIVALKIND value_kind; // of the values that come out; a value of another kind does not go in
    BufferForm buffer;

    // What a parameter is announced as. The size of a text is its buffer's in units, and its type often the caller's choice.
    SQLSMALLINT sql_type;
    SQLULEN column_size;
    SQLSMALLINT decimal_digits;
};

// A range error for a code outside the list.
const ColumnForm& Form_Of(global::TCOLUMNKIND kind);

// The column kind for values of a kind; `HOBJ_TYPE`, which carries nothing, for those that no column holds.
global::TCOLUMNKIND Column_Kind_Of(global::TUNIVALKIND kind);

// How many UTF-16 units are read of a text whose column names no length.
inline std::int32_t Text_Length() {
    const std::int32_t limit = arguments::Text_Column_Limit;
    return limit >= 1 ? limit : 4000;
}

} // namespace nrstruct_sql
