#include "process/identity/client_names.h"

#include <string>

#include "foundation/text/letters/utf8.h"
#include "values/global/value_id.h"

namespace uniqclientname {

using krvu::sbutf8::BOUNDED_64;

BOUNDED_64 Make(const BOUNDED_64& name) {
    if (name.empty()) return BOUNDED_64("NullObjectName");
    const std::string_view text = name;
    std::string result;
    for (std::size_t at = 0; at < text.size();) {
        const krvu::sfutf8::Decoded character = krvu::sfutf8::decode_at(text, at);
        const std::string_view bytes = text.substr(at, character.next - at);
        if (at == 0) {
            result = global::Is_Valid_Name(bytes) ? bytes : "C";
        } else {
            result += global::Is_Name_Char(character.code_point) ? bytes : "_";
        }
        at = character.next;
    }
    return BOUNDED_64(result);
}

} // namespace uniqclientname
