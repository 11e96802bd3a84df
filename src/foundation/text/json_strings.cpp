#include "foundation/text/json_strings.h"

#include "foundation/text/letters/utf8.h"

namespace strescape {

std::string Escape_UTF8(std::string_view text) {
    std::string result = "\"";
    for (std::size_t offset = 0; offset < text.size();) {
        const auto [character, next] = krvu::sfutf8::decode_at(text, offset);
        offset = next;
        if (character < 0x20) continue;
        if (character == '"' || character == '\\') result += '\\';
        krvu::sfutf8::Encode_Char(character, result);
    }
    return result += '"';
}

} // namespace strescape
