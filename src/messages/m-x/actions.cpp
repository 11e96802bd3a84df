#include "messages/m-x/actions.h"

#include "foundation/text/numbers/image.h"

namespace m::x {

namespace {

std::string first_value_image(const List<CDOACTION::Value>& values) {
    if (values.empty()) return "-";
    const global::TUNIVAL& value = values.front().value;
    if (value.kind() != global::TUNIVALKIND::INT) return enumeration::image_or_number(value.kind());
    return value.status.has(global::TSTATUSBIT::VALID) ? number::image(value.integer()) : "Invalid";
}

} // namespace

std::string CDOACTION::Image() const {
    std::string text = ObjectMessage::Image();
    for (const std::string& part : {number::image(values.wire_count()), number::image(extra), number::image(ObjID),
                                    number::image(param), enumeration::image_or_number(action), first_value_image(values),
                                    enumeration::image_or_number(kind), std::string(boolean::image(flag))}) {
        text.append(";").append(part);
    }
    return text;
}

} // namespace m::x
