// One value in the form that ODBC reads and writes, and its conversion to and from the system's own values.
//
// Fetch buffers and parameter buffers return their values as such elements.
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

// How a parameter is written as a text. This is needed where its own form would mean another value in its column.
enum class Spelling : std::uint8_t {
    none,
    plain,
    date,        // a time at midnight is its date alone
    date_alone,  // a time is its date alone
    time_of_day, // a time is its time of day alone, and a duration has colons
    bit,         // a text for a bit: the characters U+0000 and U+0001, as which it is read, are the digits 0 and 1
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

    // The text as UTF-8. If it was cut, only the complete characters are returned. Throws an exception for bytes that are no
    // valid text.
    std::string text() const;
    // The original bytes, if the value has come as an 8-bit text and was not cut.
    std::optional<std::string_view> spelling() const;
};

// The form in which values of a kind are fetched from this driver.
BufferForm Buffer_Form(global::TCOLUMNKIND kind, const DriverFacts& driver);

// The form in which values of a kind are sent to this driver as parameters.
BufferForm Parameter_Form(global::TCOLUMNKIND kind, const DriverFacts& driver);

// The number of units that a buffer of this form needs for any text of `length` UTF-16 units and a NUL.
constexpr std::size_t Text_Room(const BufferForm& form, std::size_t length) {
    return form.c_type == SQL_C_CHAR ? 3 * length + 4 : length + 1;
}

// The place of a kind in the lists of position codes for binding: integers, absolute times, reals, texts.
constexpr int Binding_Place(global::TCOLUMNKIND kind) {
    using enum global::TCOLUMNKIND;
    return kind == TIMA ? 1 : kind == REAL || kind == TIMR ? 2 : kind == TEXT ? 3 : 0;
}

// The code before the call that binds a parameter of this kind; the next code is the one after the call. `first` is the first
// of an operation's eight codes for it.
constexpr Position Parameter_Position(Position first, global::TCOLUMNKIND kind) { return first + 2 * Binding_Place(kind); }

// Writes a value into the element. A value without `VALID` becomes NULL. Throws an exception for a value that the element
// cannot hold, and leaves the element unchanged then. This can be a valid value of another kind (there is no conversion), a
// time outside of the calendar, or a real number that is infinite or NaN where the database would store 0. It can also be a
// text that is too long, is no valid UTF-8, or would be cut by the driver.
void put_value(const BufferElement& element, const global::TUNIVALELEM& value, const TDBCONNECTION& connection);

enum class NullText : bool { not_valid, valid };

// Reads the value of the element. A NULL becomes a value of the element's kind without `VALID`; `null_text` says whether this
// is also so for texts. A real number that is read as an integer loses its fraction. Throws an exception for a value that the
// system cannot hold: an integer beyond 32 bits, a Boolean that is neither true nor false, a time outside of the calendar, or a
// text that cannot be read as a value of the kind.
global::TUNIVALELEM value_of(const BufferElement& element, nrcalendar::TTIME time, const TDBCONNECTION& connection,
                             NullText null_text);

// Whether the driver has delivered the same value into both elements. False if it was cut.
bool Is_Same(const BufferElement& one, const BufferElement& other);

// Whether `value`, which was read from the element, would be written as the same value again. This is false for a text that was
// cut, and for a real number that is infinite or NaN or has lost its fraction. It is also false for a time that is more precise
// than the system's times, or that local time skips.
bool is_whole(const BufferElement& element, const global::TUNIVALELEM& value, const TDBCONNECTION& connection);

} // namespace nrstruct_sql
