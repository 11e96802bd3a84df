#include "process/texts/transaction_kinds.h"

#include <array>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"

namespace transstore {

const TTRANSKIND& Kind(std::uint8_t kind) {
    static constexpr std::array<TTRANSKIND, last_kind + 1> kinds{{
        {"", Side::NONE, 0},
        // the first message
        {" B", Side::NONE, 0},
        {" BNC", Side::NONE, 0},
        {" BCO", Side::NONE, 1},
        // further messages
        {" AO", Side::ORIGIN, 0},
        {" AR", Side::REPLICATED, 0},
        // the last message
        {" COO", Side::ORIGIN, 1},
        {" COB", Side::ORIGIN, 2},
        {" CRO", Side::REPLICATED, 1},
        {" CRB", Side::REPLICATED, 2},
    }};
    if (kind > last_kind) throw errors::RANGE_ERROR("no transaction has the kind " + ::number::decimal(kind));
    return kinds[kind];
}

std::string Image_Number(std::uint32_t number) { return ::number::decimal(number); }

std::string Image_State(std::uint8_t kind, std::uint32_t number) {
    const std::string_view trace = Kind(kind).trace;
    if (kind == 0) return {};
    return std::string(trace) + "(" + Image_Number(number) + ")";
}

} // namespace transstore
