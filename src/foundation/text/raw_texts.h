// Texts from raw memory, as system calls, database columns and shared memory give them.
//
// No address or a count below 1 is the empty text, and nothing is read.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/letters/encodings.h"

namespace krvu::suutf8::utils {

// The bytes, when they are well-formed UTF-8. Otherwise the reporter of invalid text is told of the first fault, and the text
// is empty.
std::string From_Buffer(const void* address, std::int64_t count);

// The same for UTF_8; text in another encoding is converted.
std::string From_Buffer_Encoded(const void* address, std::int64_t count, charencoding::ENCODING encoding);

// 8-bit text up to its NUL, or `maximum` bytes when it has none before. An encoding without a code page is a program error.
std::string From_C_8Bit(const void* address, std::int64_t maximum, charencoding::ENCODING encoding);

} // namespace krvu::suutf8::utils
