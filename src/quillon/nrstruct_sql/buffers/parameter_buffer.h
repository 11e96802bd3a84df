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

// As what a parameter is announced to the database.
struct ParameterType {
    SQLSMALLINT sql_type;
    SQLULEN column_size; // 0 for a text: as large as its buffer
    SQLSMALLINT decimal_digits;
};
inline ParameterType Parameter_Type_Of(global::TCOLUMNKIND kind) {
    const ColumnForm& form = Form_Of(kind);
    return {form.sql_type, form.column_size, form.decimal_digits};
}

// NULL at first. The driver reads and writes a bound buffer whenever its statement is executed, so it neither moves nor copies
// and must live until the statement is freed or bound to another.
class DINFO {
public:
    DINFO() = default;
    DINFO(const DINFO&) = delete;
    DINFO& operator=(const DINFO&) = delete;

    // The value, as one of this kind.
    BufferElement element(global::TCOLUMNKIND kind);

    // From the next value on, all kinds travel spelled. To be called before the buffer is bound.
    void spell_values(Spelling spelling = Spelling::plain) { spelling_ = spelling; }

    // Makes room for texts of so many UTF-16 units, `Text_Length()` at least.
    void Alloc_Text_Buffer(std::size_t length = 0);

    // Whether the driver does not know where the value lies, or what it is: it was never bound, or for a value of another kind,
    // or a longer text has needed more room since.
    bool needs_binding(global::TCOLUMNKIND kind);

    // Binds the value as it lies here. `number` counts the parameters of the statement from 1 on.
    SQLRETURN bind(const Statement& statement, global::TCOLUMNKIND kind, SQLUSMALLINT number, SQLSMALLINT direction,
                   const ParameterType& type);

private:
    friend void Value_To_Param_Buffer(global::TCOLUMNKIND, const global::TUNIVALELEM&, DINFO&, const TDBCONNECTION&);

    SQLLEN indicator_ = SQL_NULL_DATA;
    // All kinds but texts. Far more than any needs: a driver may write an output in a larger form of its own.
    alignas(SQLBIGINT) std::byte value_[2 * spelled_size] = {};
    std::vector<SQLWCHAR> text_; // also the bytes of UTF-8
    std::size_t longest_text_ = 0;
    DriverFacts driver_;           // of the connection, from the first value on
    bool narrow_integers_ = false; // the driver has refused the wide ones
    Spelling spelling_ = Spelling::none;
    const void* bound_value_ = nullptr;
    global::TCOLUMNKIND bound_kind_ = {};
};

// One for each parameter of a statement. The vector may move, but not grow.
using Parameters = std::vector<DINFO>;

// Puts a value into the buffer of a parameter of this kind. Fails as `put_value` does, but there is room for any text.
void Value_To_Param_Buffer(global::TCOLUMNKIND kind, const global::TUNIVALELEM& value, DINFO& buffer,
                           const TDBCONNECTION& connection);
inline void Value_To_Param_Buffer(global::TCOLUMNKIND kind, const global::TUNIVAL& value, DINFO& buffer,
                                  const TDBCONNECTION& connection) {
    Value_To_Param_Buffer(kind, global::without_array(value), buffer, connection);
}

} // namespace nrstruct_sql
