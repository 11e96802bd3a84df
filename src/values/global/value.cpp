#include "values/global/value.h"

namespace global {

namespace {

[[noreturn]] void refuse_kind() { throw errors::RANGE_ERROR("a value cannot have this kind"); }

// The default payload of the kinds that elements can contain. All other codes have no payload.
PlainPayload default_payload(TUNIVALKIND kind) {
    switch (kind) {
        using enum TUNIVALKIND;
    case BO: return std::uint8_t{0};
    case ST:
    case AL:
    case PR:
    case QX: return std::uint8_t{1};
    case INT: return std::int32_t{0};
    case RE:
    case TMA:
    case TMR: return 0.0;
    case TXT: return std::string();
    default: return std::monostate();
    }
}

Payload default_value_payload(TUNIVALKIND kind) {
    if (!enumeration::is_listed(kind)) refuse_kind();
    if (kind == TUNIVALKIND::ARR) return TARR();
    if (kind == TUNIVALKIND::REC) return RecordPayload();
    return std::visit([](auto&& part) -> Payload { return std::forward<decltype(part)>(part); }, default_payload(kind));
}

} // namespace

TUNIVALELEM::TUNIVALELEM(TUNIVALKIND kind) : kind_(kind), payload_(default_payload(kind)) {}

TUNIVALELEM::TUNIVALELEM(TUNIVALKIND kind, PlainPayload payload, const ValueHeader& header)
    : ValueHeader(header), kind_(kind), payload_(std::move(payload)) {
    if (payload_.index() != default_payload(kind).index()) refuse_kind();
}

TUNIVAL::TUNIVAL(TUNIVALKIND kind) : kind_(kind), payload_(default_value_payload(kind)) {}

TUNIVAL::TUNIVAL(TUNIVALKIND kind, Payload payload, const ValueHeader& header)
    : ValueHeader(header), kind_(kind), payload_(std::move(payload)) {
    if (payload_.index() != default_value_payload(kind).index()) refuse_kind();
}

void TUNIVAL::refuse_kind() { throw errors::RANGE_ERROR("a value has another kind than its reader asks for"); }

TSIMPLEVAL::TSIMPLEVAL(TBASICTYPE kind) : kind_(kind), payload_(default_payload(Kind_Of(kind))) {}

TSIMPLEVAL::TSIMPLEVAL(TBASICTYPE kind, PlainPayload payload) : kind_(kind), payload_(std::move(payload)) {
    if (payload_.index() != default_payload(Kind_Of(kind)).index()) refuse_kind();
}

} // namespace global
