// Parameter buffers: each holds the value of one statement parameter.
//
//     Value_To_Param_Buffer(kind, value, buffer, connection);
//     if (buffer.needs_binding(kind)) buffer.bind(statement, number, SQL_PARAM_INPUT, Parameter_Type_Of(kind));
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "quillon/nrstruct_sql/buffers/buffer_element.h"
#include "quillon/nrstruct_sql/statement.h"

namespace nrstruct_sql {

// How a parameter is declared to the database.
struct ParameterType {
    SQLSMALLINT sql_type;
    SQLULEN column_size; // 0 for a text: as large as its buffer
    SQLSMALLINT decimal_digits;
};
inline ParameterType Parameter_Type_Of(global::TCOLUMNKIND kind) {
    const ColumnForm& form = Form_Of(kind);
    return {form.sql_type, form.column_size, form.decimal_digits};
}

// The buffer of one parameter. It is NULL at first. The driver reads and writes a bound buffer whenever its statement is
// executed. So the buffer cannot be moved or copied, and must exist until the statement is freed or bound to another buffer.
class DINFO {
public:
    DINFO() = default;
    DINFO(const DINFO&) = delete;
    DINFO& operator=(const DINFO&) = delete;

    // The value in the buffer, read as one of this kind.
    BufferElement element(global::TCOLUMNKIND kind);

    // From the next value on, values of all kinds are sent as texts. Call this before the buffer is bound.
    void spell_values(Spelling spelling = Spelling::plain) { spelling_ = spelling; }

    // Makes room for texts of `length` UTF-16 units, and at least for `Text_Length()`.
    void Alloc_Text_Buffer(std::size_t length = 0);

    // Whether the buffer must be bound before the next execution. This is so if it was never bound, if it was bound for a value
    // of another kind, or if a longer text has needed more room since.
    bool needs_binding(global::TCOLUMNKIND kind);

    // Binds the buffer to a parameter of the statement. `number` counts the parameters from 1.
    SQLRETURN bind(const Statement& statement, global::TCOLUMNKIND kind, SQLUSMALLINT number, SQLSMALLINT direction,
                   const ParameterType& type);

private:
    friend void Value_To_Param_Buffer(global::TCOLUMNKIND, const global::TUNIVALELEM&, DINFO&, const TDBCONNECTION&);

    SQLLEN indicator_ = SQL_NULL_DATA;
    // All kinds but texts. Far more than any needs: a driver may write an output in a larger form of its own.
    alignas(SQLBIGINT) std::byte value_[2 * spelled_size] = {};
    std::vector<SQLWCHAR> text_; // also the bytes of UTF-8
    std::size_t longest_text_ = 0;
    DriverFacts driver_{};         // of the connection, from the first value on
    bool narrow_integers_ = false; // the driver has refused the wide ones
    Spelling spelling_ = Spelling::none;
    const void* bound_value_ = nullptr;
    global::TCOLUMNKIND bound_kind_ = {};
};

// The buffers of all parameters of a statement. The vector may be moved, but must not grow.
using Parameters = std::vector<DINFO>;

// Puts a value into the buffer of a parameter of this kind. Throws the same exceptions as `put_value`, but there is room for
// any text.
void Value_To_Param_Buffer(global::TCOLUMNKIND kind, const global::TUNIVALELEM& value, DINFO& buffer,
                           const TDBCONNECTION& connection);
inline void Value_To_Param_Buffer(global::TCOLUMNKIND kind, const global::TUNIVAL& value, DINFO& buffer,
                                  const TDBCONNECTION& connection) {
    Value_To_Param_Buffer(kind, global::without_array(value), buffer, connection);
}

} // namespace nrstruct_sql
