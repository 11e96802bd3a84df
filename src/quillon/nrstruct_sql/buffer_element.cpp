#include "quillon/nrstruct_sql/buffer_element.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <string>

#include "foundation/checked.h"
#include "foundation/text/image.h"
#include "foundation/text/sfutf16.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/odbc.h"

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

void put_text(const BufferElement& element, std::string_view text) {
    const std::u16string units = krvu::sfutf16::From_UTF8(text);
    if (units.size() > element.room) {
        throw errors::LENGTH_ERROR("text of" + number::image(units.size()) + " characters in a column of" +
                                   number::image(element.room));
    }
    auto* const to = static_cast<SQLWCHAR*>(element.value);
    std::ranges::copy(units, to);
    if (units.size() < element.room) to[units.size()] = 0;
    *element.indicator = static_cast<SQLLEN>(units.size() * sizeof(SQLWCHAR));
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
    switch (element.kind) {
    case TCOLUMNKIND::BOOL: return boolean_of(element.integer());
    case TCOLUMNKIND::INT: return integer_of(element.integer());
    case TCOLUMNKIND::REAL:
    case TCOLUMNKIND::TIMR: return load<double>(element.value);
    case TCOLUMNKIND::TIMA: return time_of(load<SQL_TIMESTAMP_STRUCT>(element.value), connection);
    case TCOLUMNKIND::TEXT: return krvu::sfutf16::To_UTF8(element.text());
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

std::int64_t BufferElement::integer() const {
    return form.c_type == SQL_C_SLONG ? load<SQLINTEGER>(value) : load<SQLBIGINT>(value);
}

void BufferElement::set_integer(std::int64_t number) const {
    if (form.c_type == SQL_C_SLONG) {
        store(checked::to<SQLINTEGER>(number), value);
    } else {
        store(SQLBIGINT{number}, value);
    }
}

std::u16string_view BufferElement::text() const {
    const auto* const units = static_cast<const char16_t*>(value);
    // Of a text that was cut, the driver tells the whole length, or that it does not know it.
    const bool is_known = *indicator >= 0;
    const std::size_t length = is_known ? static_cast<std::size_t>(*indicator) / sizeof(SQLWCHAR) : room;
    std::u16string_view text(units, std::min(length, room));
    if (length < room) return text;
    if (!is_known) {
        text = text.substr(0, text.find(u'\0'));
    } else if (text.ends_with(u'\0')) {
        text.remove_suffix(1);
    }
    if (!text.empty() && krvu::sfutf16::is_high_surrogate(text.back())) text.remove_suffix(1);
    return text;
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
    const PlainPayload& payload = value.payload();
    switch (element.kind) {
    case TCOLUMNKIND::BOOL: element.set_integer(std::get<std::uint8_t>(payload)); break;
    case TCOLUMNKIND::INT: element.set_integer(std::get<std::int32_t>(payload)); break;
    case TCOLUMNKIND::HOBJ_TYPE: element.set_integer(0); break;
    case TCOLUMNKIND::REAL:
    case TCOLUMNKIND::TIMR: store(std::get<double>(payload), element.value); break;
    case TCOLUMNKIND::TIMA: store(timestamp_of(std::get<double>(payload), connection), element.value); break;
    case TCOLUMNKIND::TEXT: put_text(element, std::get<std::string>(payload)); return;
    }
    *element.indicator = element.form.element_size;
}

TUNIVALELEM value_of(const BufferElement& element, nrcalendar::TTIME time, const TDBCONNECTION& connection,
                     NullText null_text) {
    const global::TUNIVALKIND kind = Form_Of(element.kind).value_kind;
    global::ValueHeader header;
    header.obj_value_type = global::Object_Value_Type_Of(kind);
    header.time = time;

    bool is_valid = !element.is_null() && element.kind != TCOLUMNKIND::HOBJ_TYPE;
    PlainPayload payload = is_valid ? payload_of(element, connection) : payload_of_null(element.kind);
    if (!is_finite(payload)) {
        payload = 0.0;
        is_valid = false;
    }
    if (element.kind == TCOLUMNKIND::TEXT && null_text == NullText::valid) is_valid = true;
    header.status.set(global::TSTATUSBIT::VALID, is_valid);
    return TUNIVALELEM(kind, std::move(payload), header);
}

} // namespace nrstruct_sql
