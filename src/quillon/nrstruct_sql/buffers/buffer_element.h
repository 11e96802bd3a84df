// One value in the form that ODBC reads and writes, and the one conversion each way between it and a system value.
//
// Fetch buffers and parameter buffers hand out their values as such elements.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "quillon/nrstruct_sql/buffers/column_kinds.h"
#include "quillon/nrstruct_sql/connection.h"
#include "values/global/value.h"
#include "values/nrcalendar/clock.h"

namespace nrstruct_sql {

// How a parameter is spelled, where its own form would mean another value in the column that it is for.
enum class Spelling : std::uint8_t {
    none,
    plain,
    date,        // a time at midnight is its date alone
    time_of_day, // a duration has colons
};

// A view of a value that lies in a buffer.
struct BufferElement {
    global::TCOLUMNKIND kind;
    BufferForm form;
    void* value;
    SQLLEN* indicator;       // its length in bytes; SQL_NULL_DATA
    std::size_t room = 0;    // of a text or a spelled value, in units of the form, with that of the NUL
    std::size_t longest = 0; // of a text: the UTF-16 units that are read of it
    Spelling spelled_as = Spelling::none;
    bool has_zero_date = true; // "0000-00-00" is a value of the column, which means none

    bool is_null() const { return *indicator == SQL_NULL_DATA; }

    std::int64_t integer() const;
    void set_integer(std::int64_t number) const; // a range error when the form is too narrow

    // A text as UTF-8; of one that is too long, the whole characters that fit. Raises a failure for bytes that are no text.
    std::string text() const;
    // The very bytes, where the value has come as an 8-bit text and was not cut.
    std::optional<std::string_view> spelling() const;
};

// How a connection wants values of a kind.
BufferForm Buffer_Form(global::TCOLUMNKIND kind, const DriverFacts& driver);

// The same for parameters.
BufferForm Parameter_Form(global::TCOLUMNKIND kind, const DriverFacts& driver);

// The units of a form that hold any text of so many UTF-16 units, and a NUL.
constexpr std::size_t Text_Room(const BufferForm& form, std::size_t length) {
    return form.c_type == SQL_C_CHAR ? 3 * length + 4 : length + 1;
}

// The place of a kind in the lists of position codes for binding: integers, absolute times, reals, texts.
constexpr int Binding_Place(global::TCOLUMNKIND kind) {
    using enum global::TCOLUMNKIND;
    return kind == TIMA ? 1 : kind == REAL || kind == TIMR ? 2 : kind == TEXT ? 3 : 0;
}

// A value without `VALID` becomes NULL. Raises a failure for what the element cannot hold, and leaves it as it was: a valid
// value of another kind (none is converted), a time outside the calendar, a text that is too long, no UTF-8 or one that
// the driver would cut, a real that is no number where the database would store 0.
void put_value(const BufferElement& element, const global::TUNIVALELEM& value, const TDBCONNECTION& connection);

enum class NullText : bool { not_valid, valid };

// A NULL is a value of the element's kind without `VALID`; `null_text` says whether that holds for texts, too. Raises a failure
// for what the system cannot hold: an integer beyond 32 bits, a Boolean that is none, a time outside the calendar, a text that
// spells no value of the kind. A real number loses its fraction as an integer.
global::TUNIVALELEM value_of(const BufferElement& element, nrcalendar::TTIME time, const TDBCONNECTION& connection,
                             NullText null_text);

// Whether `value`, which was made of the element, would be written as the same again. Not so a text that was cut, a real that
// is no number or has lost its fraction, and a time that is finer than the system's or that the local clock skips.
bool is_whole(const BufferElement& element, const global::TUNIVALELEM& value, const TDBCONNECTION& connection);

} // namespace nrstruct_sql
