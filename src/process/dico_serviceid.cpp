#include "process/dico_serviceid.h"

namespace dico_serviceid {

std::string Image(const TSERVICEID& id) {
    static constexpr std::string_view digits = "0123456789ABCDEF";
    std::string text;
    for (const std::uint8_t byte : id) {
        text += digits[byte >> 4];
        text += digits[byte & 0xF];
    }
    return text;
}

} // namespace dico_serviceid
