// Reads texts from raw memory, such as the results of system calls, database columns and shared memory.
//
// If the address is null or the count is below 1, the result is an empty text and nothing is read.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/text/letters/encodings.h"

namespace krvu::suutf8::utils {

// Returns the bytes if they are valid UTF-8. Otherwise, the first error is reported to the hook for invalid text, and the
// result is an empty text.
std::string From_Buffer(const void* address, std::int64_t count);

// Works like `From_Buffer` for the encoding UTF_8. Text in another encoding is converted to UTF-8.
std::string From_Buffer_Encoded(const void* address, std::int64_t count, charencoding::ENCODING encoding);

// Returns 8-bit text up to its first NUL, or `maximum` bytes if there is none. Throws a program error for an encoding without a
// code page.
std::string From_C_8Bit(const void* address, std::int64_t maximum, charencoding::ENCODING encoding);

} // namespace krvu::suutf8::utils
