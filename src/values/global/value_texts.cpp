#include "values/global/value_texts.h"

#include <algorithm>
#include <array>

#include "foundation/text/numbers/image.h"
#include "values/nrcalendar/calendar.h"
#include "values/nrcalendar/field_times.h"
#include "values/nrcalendar/pictures.h"

namespace global::textutils {

namespace {

constexpr std::string_view failed = "<exception>";
constexpr std::string_view time_picture = "dd.mm.rrrr hh:mi:ss.mss";

// The name of the code that the payload contains.
template <class Code>
std::string name_of(const TUNIVAL& value) {
    return std::string(enumeration::image(static_cast<Code>(value.code())));
}

std::string payload_image(const TUNIVAL& value) {
    switch (value.kind()) {
        using enum TUNIVALKIND;
    case NAN_: return "NaN";
    case BO: return name_of<TBOOLVAL>(value);
    case INT: return number::image(value.integer());
    case RE:
    case TMR: return number::image(value.real());
    case ST: return name_of<TSTATIONSTATE>(value);
    case AL: return name_of<TALARMSTATE>(value);
    case PR: return name_of<TPROCESSSTATE>(value);
    case TMA: return Time_Image(value.real());
    case TXT: return value.text();
    case ARR: return "Array";
    case QX: return name_of<TQUADVAL>(value);
    case REC: return "Record";
    }
    return std::string(failed);
}

} // namespace

std::string Value_Image(const TUNIVAL& value) {
    if (!value.status.has(TSTATUSBIT::VALID)) return "(invalid)";
    try {
        return payload_image(value);
    } catch (const std::exception&) {
        return std::string(failed);
    }
}

std::string Kind_Name(TUNIVALKIND kind) {
    static constexpr std::array<std::string_view, 13> names{"NaN",   "Boolean", "Integer",      "Real",         "Station",
                                                            "Alarm", "Process", "TimeAbsolute", "TimeRelative", "Text",
                                                            "Array", "Quad",    "Record"};
    const std::size_t code = enumeration::code(kind);
    return std::string(code < names.size() ? names[code] : failed);
}

std::string Kind_Name_Padded(TUNIVALKIND kind, std::int32_t width) {
    constexpr std::int32_t longest_name = 12;
    std::string text = width >= longest_name ? Kind_Name(kind) : "";
    text.resize(static_cast<std::size_t>(std::max(width, 0)), ' ');
    return text;
}

std::string Time_Image(nrcalendar::TTIME time) {
    if (nrcalendar::Equal(time, 0.0)) return "(null)";
    return nrcalendar::Image(time, time_picture, nrcalendar::Local_Offset());
}

std::string Time_Image_LNK(nrcalendar::TTIME time) {
    if (nrcalendar::Equal(time, 0.0)) return "(null)";
    return nrcalendar::lnk::Image(time, time_picture);
}

std::string Bool_Image(bool value) { return value ? "yes" : "no"; }

std::string Flags_Image(TFLAGS flags) {
    std::string text;
    for (int bit = 0; bit < 16; ++bit) {
        if (bit > 0) text += ',';
        text += (flags.word >> bit & 1) != 0 ? 'T' : 'F';
    }
    return text;
}

} // namespace global::textutils
