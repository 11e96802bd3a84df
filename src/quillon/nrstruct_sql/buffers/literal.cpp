#include "quillon/nrstruct_sql/buffers/literal.h"

#include <charconv>
#include <cmath>
#include <string_view>

#include "console/monitors/database_trace.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "values/nrcalendar/field_times.h"
#include "values/nrcalendar/pictures.h"

namespace nrstruct_sql {

namespace {

using global::TSTATUSBIT;
using global::TUNIVALKIND;

constexpr std::string_view time_mask = "rrrr-mm-dd hh:mi:ss.mss";

std::string trace_image(nrcalendar::TTIME time, bool utc) {
    return utc ? nrcalendar::lnk::Image(time, time_mask) : nrcalendar::Image(time, time_mask, nrcalendar::Local_Offset());
}

template <class Value>
std::string trace_image(const Value& value, bool utc) {
    if (!value.status.has(TSTATUSBIT::VALID)) return " NULL";
    const auto& payload = value.payload();
    switch (value.kind()) {
    case TUNIVALKIND::BO:
        return " " + enumeration::image_or_number(static_cast<global::TBOOLVAL>(std::get<std::uint8_t>(payload)));
    case TUNIVALKIND::INT: return number::image(std::get<std::int32_t>(payload));
    case TUNIVALKIND::RE:
    case TUNIVALKIND::TMR: return " " + number::image(std::get<double>(payload));
    case TUNIVALKIND::TMA: return " " + trace_image(std::get<double>(payload), utc);
    case TUNIVALKIND::TXT: return " '" + std::get<std::string>(payload) + "'";
    default: return " Unsupported type " + enumeration::image_or_number(value.kind());
    }
}

template <class Value>
void append(std::string& line, const Value& value, bool utc) {
    if (qln_trace::Data_On()) line += trace_image(value, utc) + ";";
}

std::optional<std::string> text_literal(std::string_view text) {
    constexpr std::size_t longest = 198;
    const std::string inner = krvu::sfutf8::Replace(text, "'", "''", true);
    if (krvu::sfutf8::Char_Count(inner) > longest) return std::nullopt;
    return "'" + inner + "'";
}

std::optional<std::string> real_literal(double real) {
    if (!std::isfinite(real)) return std::nullopt;
    char digits[32];
    return std::string(digits, std::to_chars(digits, digits + sizeof digits, real).ptr);
}

std::string time_literal(nrcalendar::TTIME time, bool utc, std::int32_t offset) {
    return "{ts '" +
           (utc ? nrcalendar::Image_With_Offset(time, checked::multiply(offset, 3600), time_mask)
                : nrcalendar::Image_With_Mask(time, time_mask, nrcalendar::Local_Offset())) +
           "'}";
}

} // namespace

void Value_To_Sql_Literal(std::string& line, const global::TUNIVAL& value, bool utc) { append(line, value, utc); }
void Value_To_Sql_Literal(std::string& line, const global::TUNIVALELEM& value, bool utc) { append(line, value, utc); }

std::optional<std::string> Value_To_Odbc_Literal(const global::TUNIVAL& value, bool utc, std::int32_t offset) {
    if (!value.status.has(TSTATUSBIT::VALID)) return std::nullopt;
    switch (value.kind()) {
    case TUNIVALKIND::BO:
        if (value.code() > enumeration::code(global::TBOOLVAL::BTRUE)) return std::nullopt;
        return number::decimal(value.code());
    case TUNIVALKIND::INT: return number::decimal(value.integer());
    case TUNIVALKIND::RE: return real_literal(value.real());
    case TUNIVALKIND::TXT: return text_literal(value.text());
    case TUNIVALKIND::TMA: return time_literal(value.real(), utc, offset);
    default: return std::nullopt;
    }
}

} // namespace nrstruct_sql
