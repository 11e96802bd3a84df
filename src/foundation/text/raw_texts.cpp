#include "foundation/text/raw_texts.h"

#include <string_view>

#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"

namespace krvu::suutf8::utils {

namespace {

std::string_view view(const void* address, std::int64_t count) {
    if (!address || count <= 0) return {};
    return {static_cast<const char*>(address), static_cast<std::size_t>(count)};
}

} // namespace

std::string From_Buffer(const void* address, std::int64_t count) {
    const std::string_view bytes = view(address, count);
    return sfutf8::Is_Valid(bytes, sfutf8::Error_Hook()) ? std::string(bytes) : std::string();
}

std::string From_Buffer_Encoded(const void* address, std::int64_t count, charencoding::ENCODING encoding) {
    if (encoding == charencoding::ENCODING::UTF_8) return From_Buffer(address, count);
    return sfutf8::From_Encoded(view(address, count), encoding);
}

std::string From_C_8Bit(const void* address, std::int64_t maximum, charencoding::ENCODING encoding) {
    static_cast<void>(charencoding::Table_Row(encoding)); // throws for an invalid encoding before anything is read
    return sfutf8::From_Encoded_Until_NUL(view(address, maximum), encoding);
}

} // namespace krvu::suutf8::utils
