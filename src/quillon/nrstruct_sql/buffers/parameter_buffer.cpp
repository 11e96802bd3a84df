#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"

#include <algorithm>

namespace nrstruct_sql {

using global::TCOLUMNKIND;

void DINFO::Alloc_Text_Buffer(std::size_t length) {
    longest_text_ = std::max({longest_text_, length, static_cast<std::size_t>(Text_Length())});
    const BufferForm form = Buffer_Form(TCOLUMNKIND::TEXT, driver_);
    const std::size_t units =
        (Text_Room(form, longest_text_) * static_cast<std::size_t>(form.element_size) + 1) / sizeof(SQLWCHAR);
    if (text_.size() < units) text_.resize(units);
}

BufferElement DINFO::element(TCOLUMNKIND kind) {
    BufferElement element{.kind = kind,
                          .form = Parameter_Form(kind, driver_),
                          .value = value_,
                          .indicator = &indicator_,
                          .spelled_as = spelling_};
    if (kind == TCOLUMNKIND::TEXT) {
        Alloc_Text_Buffer();
        element.value = text_.data();
        element.room = Text_Room(element.form, longest_text_);
        element.longest = longest_text_;
    } else if (spelling_ != Spelling::none || element.form.c_type == SQL_C_CHAR) {
        element.form = utf8_form;
        element.room = spelled_size;
    } else if (narrow_integers_ && element.form.c_type == SQL_C_SBIGINT) {
        element.form = narrow_integer;
    }
    return element;
}

bool DINFO::needs_binding(TCOLUMNKIND kind) {
    if (!bound_value_) return true;
    return indicator_ != SQL_NULL_DATA && (kind != bound_kind_ || element(kind).value != bound_value_);
}

SQLRETURN DINFO::bind(const Statement& statement, TCOLUMNKIND kind, SQLUSMALLINT number, SQLSMALLINT direction,
                      const ParameterType& type) {
    const auto call = [&] {
        const BufferElement held = element(kind);
        const bool is_text = kind == TCOLUMNKIND::TEXT;
        const SQLULEN column_size = is_text && type.column_size == 0 ? held.longest : type.column_size;
        const SQLLEN size = held.form.element_size * static_cast<SQLLEN>(std::max<std::size_t>(held.room, 1));
        bound_value_ = held.value;
        bound_kind_ = kind;
        return SQLBindParameter(statement.handle(), number, direction, held.form.c_type, type.sql_type, column_size,
                                type.decimal_digits, held.value, size, &indicator_);
    };
    const SQLRETURN result = call();
    if (result == SQL_SUCCESS || element(kind).form.c_type != SQL_C_SBIGINT) return result;
    const std::int64_t number_held = element(kind).integer();
    narrow_integers_ = true;
    element(kind).set_integer(number_held);
    return call();
}

void Value_To_Param_Buffer(TCOLUMNKIND kind, const global::TUNIVALELEM& value, DINFO& buffer, const TDBCONNECTION& connection) {
    buffer.driver_ = connection.driver;
    // The buffer only grows when a text is stored in it. For a NULL it must not move, because it is not bound again. No
    // character has more UTF-16 units than UTF-8 bytes.
    const auto* const text = std::get_if<std::string>(&value.payload());
    if (kind == TCOLUMNKIND::TEXT && text && value.status.has(global::TSTATUSBIT::VALID))
        buffer.Alloc_Text_Buffer(text->size());
    put_value(buffer.element(kind), value, connection);
}

} // namespace nrstruct_sql
