#include "quillon/nrstruct_sql/buffers/buffer_element.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>
#include <utility>

#include "base/checked.h"
#include "foundation/text/letters/utf16.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/spelled_values.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/odbc_times.h"

namespace nrstruct_sql {

namespace {

using global::PlainPayload;
using global::TCOLUMNKIND;
using global::TUNIVALELEM;

template <class T>
T load(const void* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}

template <class T>
void store(const T& value, void* to) {
    std::memcpy(to, &value, sizeof value);
}

// --- absolute times, as the connection's settings say

SQL_TIMESTAMP_STRUCT timestamp_of(nrcalendar::TTIME time, const TDBCONNECTION& connection) {
    if (!connection.utc) return nrcalendar::odbc::To_Timestamp_Local(time, nrcalendar::Local_Offset());
    return nrcalendar::odbc::To_Timestamp(time + checked::multiply(connection.utc_offset, 3600));
}

nrcalendar::TTIME time_of(const SQL_TIMESTAMP_STRUCT& timestamp, const TDBCONNECTION& connection) try {
    if (!connection.utc) return nrcalendar::odbc::From_Timestamp_Local(timestamp, nrcalendar::Local_Offset());
    return nrcalendar::odbc::From_Timestamp(timestamp) - checked::multiply(connection.utc_offset, 3600);
} catch (const errors::Failure& failure) {
    char shown[64];
    std::snprintf(shown, sizeof shown, "time %04d-%02d-%02d %02d:%02d:%02d: ", timestamp.year, timestamp.month, timestamp.day,
                  timestamp.hour, timestamp.minute, timestamp.second);
    throw errors::RANGE_ERROR(shown + std::string(failure.message()));
}

// --- texts

void put_bytes(const BufferElement& element, std::string_view bytes) {
    auto* const to = static_cast<char*>(element.value);
    to[bytes.copy(to, element.room - 1)] = '\0';
    *element.indicator = static_cast<SQLLEN>(bytes.size());
}

void put_text(const BufferElement& element, std::string_view text, const DriverFacts& driver) {
    if (driver.cuts_texts_at_nul && text.find('\0') != std::string_view::npos)
        throw errors::RANGE_ERROR("text with the character U+0000, which the database does not take");
    const std::u16string units = krvu::sfutf16::From_UTF8(text);
    if (units.size() > element.longest + 1) {
        throw errors::LENGTH_ERROR("text of" + number::image(units.size()) + " characters in a column of" +
                                   number::image(element.longest + 1));
    }
    if (element.form.c_type == SQL_C_CHAR) return put_bytes(element, text);
    auto* const to = static_cast<SQLWCHAR*>(element.value);
    std::ranges::copy(units, to);
    if (units.size() < element.room) to[units.size()] = 0;
    *element.indicator = static_cast<SQLLEN>(units.size() * sizeof(SQLWCHAR));
}

std::u16string_view wide_text(const BufferElement& element) {
    const auto* const units = static_cast<const char16_t*>(element.value);
    // If the driver has cut the text, the indicator contains the full length, or it says that the length is unknown.
    const bool is_known = *element.indicator >= 0;
    const std::size_t length = is_known ? static_cast<std::size_t>(*element.indicator) / sizeof(SQLWCHAR) : element.room;
    std::u16string_view text(units, std::min(length, element.room));
    if (length < element.room) return text;
    if (!is_known) {
        text = text.substr(0, text.find(u'\0'));
    } else if (text.ends_with(u'\0')) {
        text.remove_suffix(1);
    }
    if (!text.empty() && krvu::sfutf16::is_high_surrogate(text.back())) text.remove_suffix(1);
    return text;
}

bool is_cut(const BufferElement& element) {
    return *element.indicator < 0 || std::cmp_greater_equal(*element.indicator, element.room);
}

std::string_view bytes_of(const BufferElement& element) {
    return {static_cast<const char*>(element.value),
            is_cut(element) ? element.room - 1 : static_cast<std::size_t>(*element.indicator)};
}

// The buffer is larger than the longest text. So if the driver has cut a character in two, that character is behind the part
// that is read.
std::string_view utf8_text(const BufferElement& element) {
    std::string_view text = bytes_of(element);
    std::size_t units = 0;
    for (std::size_t at = 0; text.size() > element.longest && at < text.size(); ++at) {
        const auto byte = static_cast<unsigned char>(text[at]);
        if ((byte & 0xC0) != 0x80) units += byte >= 0xF0 ? 2 : 1;
        if (units > element.longest) text = text.substr(0, at);
    }
    if (!krvu::sfutf8::Is_Valid(text)) throw errors::RANGE_ERROR("bytes that are no text");
    return text;
}

// --- other values, in their own form or spelled

bool is_integer(const BufferForm& form) { return form.c_type == SQL_C_SBIGINT || form.c_type == SQL_C_SLONG; }

bool is_spelled(const BufferElement& element) { return element.form.c_type == SQL_C_CHAR && element.kind != TCOLUMNKIND::TEXT; }

// Returns the text without the blanks around it.
std::string_view spelling_of(const BufferElement& element) {
    const std::string_view text = bytes_of(element);
    if (is_cut(element) && !text.ends_with("        "))
        throw errors::RANGE_ERROR("a text that is too long for a number or a time");
    const std::size_t first = text.find_first_not_of(' ');
    return first == std::string_view::npos ? std::string_view() : text.substr(first, text.find_last_not_of(' ') + 1 - first);
}

// Whether the text is one of the spellings with which imports and MySQL say "no value".
bool spells_nothing(const BufferElement& element) {
    const std::string_view text = spelling_of(element);
    return text.empty() || (element.has_zero_date && text.starts_with("0000-00-00"));
}

void refuse_binary(const BufferElement& element) {
    if (element.form.c_type == SQL_C_BINARY) throw errors::RANGE_ERROR("a binary column holds no number or time");
}

std::string spelled_for(Spelling spelling, double real) {
    return spelling == Spelling::time_of_day ? spelled_as_time(real) : spelled(real);
}
std::string spelled_for(Spelling spelling, const SQL_TIMESTAMP_STRUCT& timestamp) {
    if (spelling == Spelling::date) return spelled_as_date(timestamp);
    const std::string text = spelled(timestamp);
    const std::size_t blank = text.find(' ');
    if (spelling == Spelling::date_alone) return text.substr(0, blank);
    return spelling == Spelling::time_of_day ? text.substr(blank + 1) : text;
}

template <class T>
void put_plain(const BufferElement& element, const T& value) {
    if (is_spelled(element)) return put_bytes(element, spelled_for(element.spelled_as, value));
    if (is_integer(element.form)) throw errors::RANGE_ERROR("a column of one bit holds no real number");
    store(value, element.value);
    *element.indicator = sizeof value;
}

void put_real(const BufferElement& element, double real, const DriverFacts& driver) {
    if (driver.loses_infinity && !std::isfinite(real))
        throw errors::RANGE_ERROR("the database has no such number: " + spelled(real));
    put_plain(element, real);
}

void put_integer(const BufferElement& element, std::int32_t number) {
    if (!is_integer(element.form)) return put_plain(element, static_cast<double>(number));
    element.set_integer(number);
    *element.indicator = element.form.element_size;
}

// Of the kinds that no column holds, only these are sent as their codes.
std::int32_t state_code(const TUNIVALELEM& value) {
    switch (value.kind()) {
    case global::TUNIVALKIND::ST:
    case global::TUNIVALKIND::AL:
    case global::TUNIVALKIND::PR:
    case global::TUNIVALKIND::QX: return std::get<std::uint8_t>(value.payload());
    default: return 0;
    }
}

std::int64_t whole_part(double real, TCOLUMNKIND kind) {
    if (!(std::abs(real) < 9e18)) throw errors::RANGE_ERROR("integer beyond 32 bits: " + spelled(real));
    if (kind == TCOLUMNKIND::BOOL && real != std::trunc(real)) throw errors::RANGE_ERROR("no Boolean: " + spelled(real));
    return static_cast<std::int64_t>(real);
}

std::int64_t integer_in(const BufferElement& element) {
    if (element.form.c_type == SQL_C_DOUBLE) return whole_part(load<double>(element.value), element.kind);
    if (element.form.c_type == SQL_C_SLONG) return load<SQLINTEGER>(element.value);
    if (!is_spelled(element)) return load<SQLBIGINT>(element.value);
    const std::string_view text = spelling_of(element);
    std::int64_t number = 0;
    const auto read = std::from_chars(text.data(), text.data() + text.size(), number);
    if (read.ec == std::errc() && read.ptr == text.data() + text.size()) return number;
    if (element.kind == TCOLUMNKIND::BOOL && (text == "true" || text == "false")) return text == "true";
    return whole_part(nrstruct_sql::real_in(text), element.kind);
}

double real_in(const BufferElement& element) {
    if (is_integer(element.form)) return static_cast<double>(integer_in(element));
    if (!is_spelled(element)) return load<double>(element.value);
    return element.kind == TCOLUMNKIND::TIMR ? duration_in(spelling_of(element)) : nrstruct_sql::real_in(spelling_of(element));
}

nrcalendar::TTIME time_in(const BufferElement& element, const TDBCONNECTION& connection) {
    if (!is_spelled(element)) return time_of(load<SQL_TIMESTAMP_STRUCT>(element.value), connection);
    const std::string_view text = spelling_of(element);
    const SpelledTime time = nrstruct_sql::time_in(text, [&] { return timestamp_of(nrcalendar::Clock(), connection); });
    return time.zone ? nrcalendar::odbc::From_Timestamp(time.timestamp) - *time.zone : time_of(time.timestamp, connection);
}

// --- what a buffer holds, as the payload of a value

std::uint8_t boolean_of(std::int64_t number) {
    if (number < 0 || number > enumeration::code(global::TBOOLVAL::BOSC))
        throw errors::RANGE_ERROR("no Boolean:" + number::image(number));
    return static_cast<std::uint8_t>(number);
}

std::int32_t integer_of(std::int64_t number) {
    if (!std::in_range<std::int32_t>(number)) throw errors::RANGE_ERROR("integer beyond 32 bits:" + number::image(number));
    return static_cast<std::int32_t>(number);
}

PlainPayload payload_of(const BufferElement& element, const TDBCONNECTION& connection) {
    refuse_binary(element);
    switch (element.kind) {
    case TCOLUMNKIND::BOOL: return boolean_of(integer_in(element));
    case TCOLUMNKIND::INT: return integer_of(integer_in(element));
    case TCOLUMNKIND::REAL:
    case TCOLUMNKIND::TIMR: return real_in(element);
    case TCOLUMNKIND::TIMA: return time_in(element, connection);
    case TCOLUMNKIND::TEXT: return element.text();
    case TCOLUMNKIND::HOBJ_TYPE: break;
    }
    return std::int32_t{0};
}

PlainPayload payload_of_null(TCOLUMNKIND kind) {
    switch (kind) {
    case TCOLUMNKIND::BOOL: return std::uint8_t{0};
    case TCOLUMNKIND::REAL:
    case TCOLUMNKIND::TIMA:
    case TCOLUMNKIND::TIMR: return 0.0;
    case TCOLUMNKIND::TEXT: return std::string();
    default: return std::int32_t{0};
    }
}

bool is_finite(const PlainPayload& payload) {
    const double* const real = std::get_if<double>(&payload);
    return !real || std::isfinite(*real);
}

} // namespace

std::int64_t BufferElement::integer() const { return integer_in(*this); }

void BufferElement::set_integer(std::int64_t number) const {
    if (form.c_type == SQL_C_SLONG) {
        store(checked::to<SQLINTEGER>(number), value);
    } else {
        store(SQLBIGINT{number}, value);
    }
}

std::string BufferElement::text() const {
    return form.c_type == SQL_C_CHAR ? std::string(utf8_text(*this)) : krvu::sfutf16::To_UTF8(wide_text(*this));
}

std::optional<std::string_view> BufferElement::spelling() const {
    if (form.c_type != SQL_C_CHAR || is_cut(*this)) return std::nullopt;
    return bytes_of(*this);
}

BufferForm Buffer_Form(TCOLUMNKIND kind, const DriverFacts& driver) {
    if (kind == TCOLUMNKIND::TEXT && driver.wants_utf8_values) return utf8_form;
    const BufferForm form = Form_Of(kind).buffer;
    return form.c_type == SQL_C_SBIGINT && driver.lacks_wide_integers ? narrow_integer : form;
}

BufferForm Parameter_Form(TCOLUMNKIND kind, const DriverFacts& driver) {
    const BufferForm form = Buffer_Form(kind, driver);
    const bool is_spelled = (driver.spells_reals_long && form.c_type == SQL_C_DOUBLE) ||
                            (driver.has_loose_types && form.c_type == SQL_C_TYPE_TIMESTAMP);
    return is_spelled ? utf8_form : form;
}

void put_value(const BufferElement& element, const TUNIVALELEM& value, const TDBCONNECTION& connection) {
    if (!value.status.has(global::TSTATUSBIT::VALID)) {
        *element.indicator = SQL_NULL_DATA;
        return;
    }
    if (element.kind != TCOLUMNKIND::HOBJ_TYPE && value.kind() != Form_Of(element.kind).value_kind) {
        throw errors::RANGE_ERROR("value of kind " + enumeration::image_or_number(value.kind()) + " in a column of kind " +
                                  enumeration::image_or_number(element.kind));
    }
    refuse_binary(element);
    const PlainPayload& payload = value.payload();
    switch (element.kind) {
    case TCOLUMNKIND::BOOL: return put_integer(element, std::get<std::uint8_t>(payload));
    case TCOLUMNKIND::INT: return put_integer(element, std::get<std::int32_t>(payload));
    case TCOLUMNKIND::HOBJ_TYPE: return put_integer(element, state_code(value));
    case TCOLUMNKIND::REAL:
    case TCOLUMNKIND::TIMR: return put_real(element, std::get<double>(payload), connection.driver);
    case TCOLUMNKIND::TIMA: return put_plain(element, timestamp_of(std::get<double>(payload), connection));
    case TCOLUMNKIND::TEXT: {
        const std::string& text = std::get<std::string>(payload);
        const bool is_bit = element.spelled_as == Spelling::bit && is_fetched_bit(text);
        return put_text(element, is_bit ? std::string_view(text[0] == 0 ? "0" : "1") : text, connection.driver);
    }
    }
}

TUNIVALELEM value_of(const BufferElement& element, nrcalendar::TTIME time, const TDBCONNECTION& connection,
                     NullText null_text) {
    const global::TUNIVALKIND kind = Form_Of(element.kind).value_kind;
    global::ValueHeader header;
    header.obj_value_type = global::Object_Value_Type_Of(kind);
    header.time = time;

    bool is_valid = !element.is_null() && element.kind != TCOLUMNKIND::HOBJ_TYPE;
    if (is_valid && is_spelled(element)) is_valid = !spells_nothing(element);
    PlainPayload payload = is_valid ? payload_of(element, connection) : payload_of_null(element.kind);
    if (!is_finite(payload)) {
        payload = 0.0;
        is_valid = false;
    }
    if (element.kind == TCOLUMNKIND::TEXT && null_text == NullText::valid) is_valid = true;
    header.status.set(global::TSTATUSBIT::VALID, is_valid);
    return TUNIVALELEM(kind, std::move(payload), header);
}

bool Is_Same(const BufferElement& one, const BufferElement& other) {
    if (one.is_null() || other.is_null()) return one.is_null() && other.is_null();
    if (one.form.c_type != other.form.c_type || *one.indicator != *other.indicator) return false;
    const std::size_t units = one.room == 0 ? 1 : std::min(one.room, other.room) - 1;
    const SQLLEN most = static_cast<SQLLEN>(units) * one.form.element_size; // if the value is larger, it was cut
    return *one.indicator >= 0 && *one.indicator <= most &&
           std::memcmp(one.value, other.value, static_cast<std::size_t>(*one.indicator)) == 0;
}

bool is_whole(const BufferElement& element, const TUNIVALELEM& value, const TDBCONNECTION& connection) {
    if (element.is_null()) return true;
    if (!value.status.has(global::TSTATUSBIT::VALID)) return false;
    switch (element.kind) {
    case TCOLUMNKIND::TEXT:
        if (element.form.c_type == SQL_C_CHAR) return std::cmp_equal(*element.indicator, utf8_text(element).size());
        return std::cmp_equal(*element.indicator, wide_text(element).size() * sizeof(SQLWCHAR));
    case TCOLUMNKIND::TIMA: {
        const SQL_TIMESTAMP_STRUCT written = timestamp_of(std::get<double>(value.payload()), connection);
        const SQL_TIMESTAMP_STRUCT read = is_spelled(element)
                                              ? nrstruct_sql::time_in(spelling_of(element), [&] { return written; }).timestamp
                                              : load<SQL_TIMESTAMP_STRUCT>(element.value);
        return std::memcmp(&written, &read, sizeof written) == 0;
    }
    case TCOLUMNKIND::INT:
        if (!is_spelled(element) && element.form.c_type != SQL_C_DOUBLE) return true;
        return real_in(element) == std::get<std::int32_t>(value.payload());
    default: return true;
    }
}

} // namespace nrstruct_sql
