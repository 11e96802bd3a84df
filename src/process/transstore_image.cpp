#include "process/transstore_image.h"

#include <array>
#include <string_view>

#include "foundation/errors.h"
#include "foundation/text/image.h"

namespace transstore {

std::string Image_Number(std::uint32_t number) { return ::number::decimal(number); }

std::string Image_State(std::uint8_t kind, std::uint32_t number) {
    static constexpr std::array<std::string_view, last_kind + 1> names{"",    " B",  " BNC", " BCO", " AO",
                                                                       " AR", " COO", " COB", " CRO", " CRB"};
    if (kind > last_kind) throw errors::RANGE_ERROR("no transaction has the kind " + ::number::decimal(kind));
    if (kind == 0) return {};
    return std::string(names[kind]) + "(" + Image_Number(number) + ")";
}

} // namespace transstore
