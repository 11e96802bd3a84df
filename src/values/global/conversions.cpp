#include "values/global/conversions.h"

#include "base/checked.h"
#include "foundation/text/numbers/image.h"

namespace global {

namespace {

std::optional<double> number_of(const TUNIVAL& value) {
    switch (value.kind()) {
        using enum TUNIVALKIND;
    case BO:
    case ST:
    case AL:
    case PR:
    case QX: return value.code();
    case INT: return value.integer();
    case RE:
    case TMA:
    case TMR: return value.real();
    default: return std::nullopt;
    }
}

// Returns the nearest integer, or nothing if the number is not between the smallest and the largest integer, or is NaN.
std::optional<std::int32_t> integer_of(double number) {
    if (!(number > -2147483648.0 && number < 2147483647.0)) return std::nullopt;
    return checked::rounded<std::int32_t>(number);
}

// Converts a number to the payload of a kind. Returns nothing if the kind has no such payload.
std::optional<Payload> payload_of(TUNIVALKIND kind, double number) {
    const auto code = [number](std::int32_t last) -> std::optional<Payload> {
        const auto integer = integer_of(number);
        if (!integer || *integer < 0 || *integer > last) return std::nullopt;
        return static_cast<std::uint8_t>(*integer);
    };
    switch (kind) {
        using enum TUNIVALKIND;
    case BO: return code(enumeration::code(TBOOLVAL::BOSC));
    case ST: return code(enumeration::code(TSTATIONSTATE::STWAIT));
    case AL: return code(enumeration::code(TALARMSTATE::NOKVIT));
    case PR: return code(enumeration::code(TPROCESSSTATE::WDERR));
    case QX: return code(enumeration::code(TQUADVAL::Q_OSC));
    case INT: return integer_of(number);
    case RE:
    case TMA:
    case TMR: return number;
    default: return std::nullopt;
    }
}

[[noreturn]] void refuse_code() { throw errors::RANGE_ERROR("a Boolean has another code"); }

} // namespace

std::optional<double> To_Archive_Number(const TUNIVAL& value) {
    if (!value.status.has(TSTATUSBIT::VALID)) return std::nullopt;
    return number_of(value);
}

bool Convert(TUNIVAL& value, TOBJVALUETYPE type) {
    if (value.obj_value_type == type) return false;
    const TUNIVALKIND kind = Kind_Of(type);
    if (kind != value.kind()) {
        const auto number = value.status.has(TSTATUSBIT::VALID) ? number_of(value) : 0.0;
        auto payload = number ? payload_of(kind, *number) : std::nullopt;
        if (!payload) return true;
        value = TUNIVAL(kind, std::move(*payload), value);
    }
    value.obj_value_type = type;
    return false;
}

void Convert_Or_Raise(TUNIVAL& value, TOBJVALUETYPE type) {
    if (Convert(value, type)) throw CONVERT_ERROR();
}

TSIMPLEVAL To_Simple_Value(const TUNIVAL& value) {
    const auto payload = [&value]() -> PlainPayload {
        switch (value.kind()) {
            using enum TUNIVALKIND;
        case BO: return value.code() == enumeration::code(TBOOLVAL::BTRUE) ? std::uint8_t{1} : std::uint8_t{0};
        case ST:
        case AL:
        case PR:
        case QX: return std::int32_t{value.code()};
        case INT: return value.integer();
        case RE:
        case TMA:
        case TMR: return value.real();
        case TXT: return value.text();
        default: return {};
        }
    };
    TSIMPLEVAL simple(Basic_Type_Of(value.kind()), payload());
    simple.status = value.status;
    simple.limit = value.limit;
    simple.time = value.time;
    simple.flags = value.flags;
    simple.id = value.id;
    if (value.kind() == TUNIVALKIND::BO && value.code() >= enumeration::code(TBOOLVAL::BOSC)) {
        if (value.code() > enumeration::code(TBOOLVAL::BOSC)) refuse_code();
        simple.status = {};
    }
    return simple;
}

TUNIVAL From_Simple_Value(const TSIMPLEVAL& simple) {
    using enum TOBJVALUETYPE;
    static constexpr TOBJVALUETYPE types[] = {NAN_, DE, CE, AE, TMA, TMR, TXT, CE};
    if (simple.kind() == TBASICTYPE::HBJ && std::get<std::int32_t>(simple.payload()) < 0) {
        throw errors::RANGE_ERROR("negative number of an object");
    }
    ValueHeader header;
    header.status = simple.status;
    header.limit = simple.limit;
    header.obj_value_type = types[enumeration::code(simple.kind())];
    header.flags = simple.flags;
    header.time = simple.time;
    header.id = simple.id;
    auto payload = std::visit([](const auto& part) -> Payload { return part; }, simple.payload());
    return TUNIVAL(Kind_Of(simple.kind()), std::move(payload), header);
}

std::uint8_t Invert_Bool3(std::uint8_t code) {
    if (code == enumeration::code(TBOOLVAL::BOSC)) return code;
    return static_cast<std::uint8_t>(1 - Check_Bool(code));
}

std::uint8_t Check_Bool(std::uint8_t code) {
    if (code > enumeration::code(TBOOLVAL::BTRUE)) refuse_code();
    return code;
}

} // namespace global

namespace conversions::global {

std::string Context_Tag(std::uint32_t first, std::int32_t second) {
    return "DbCtx[" + number::image(first) + ";" + number::image(second) + "]";
}

::global::TVALUESTATUS To_Status(std::uint16_t word) {
    return ::global::TVALUESTATUS(word & ::global::TVALUESTATUS::flags_mask);
}

} // namespace conversions::global
