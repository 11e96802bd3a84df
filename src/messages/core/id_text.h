// The plain 8-bit text of 64 bytes that contains an external id: 64 hexadecimal digits, or none.
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace messages {

// "No id" has three forms that count as equal: the empty text, 32 digits "0" and 64 digits "0". The last form is the default,
// and the one that peers see.
class IdText : public krvu::sbutf8::Bounded<64> {
public:
    IdText() : IdText(no_id) {}
    explicit IdText(std::string_view text) : Bounded<64>(text) {}

    bool operator==(const IdText& other) const { return normal() == other.normal(); }

private:
    static constexpr std::string_view no_id = "0000000000000000000000000000000000000000000000000000000000000000";

    std::string_view normal() const {
        const std::string_view text = *this;
        return text.empty() || text == no_id.substr(0, 32) ? no_id : text;
    }
};

} // namespace messages
