// Converts 8-bit text to UTF-8 and back.
//
// The conversions do not fail because of single characters: a byte without a character becomes U+FFFD, and a character that is
// not in the code page becomes the replacement byte.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/letters/encodings.h"

namespace charenc_conv {

// Convert one byte of a code page. `charencoding::Table_Row` returns the row of a code page. `To_Byte` returns the replacement
// byte when the code page does not have the character.
char32_t To_Code_Point(int row, std::uint8_t byte);
std::uint8_t To_Byte(int row, char32_t code_point);

} // namespace charenc_conv

namespace krvu::sfutf8 {

// Converts text from any encoding to UTF-8. For UTF_8, it works like `From_UTF8_Or_Default`. Throws a program error for
// UTF_16BE and UTF_16LE.
std::string From_Encoded(std::string_view text, charencoding::ENCODING encoding);

// Works like `From_Encoded`, but does not check the text if the encoding is UTF_8. The caller must know that it is valid.
std::string New_From_Encoded(std::string_view text, charencoding::ENCODING encoding);

// Works like `From_Encoded` for the text in a buffer, up to its first NUL if it has one.
std::string From_Encoded_Until_NUL(std::string_view buffer, charencoding::ENCODING encoding);

// Works like `From_Encoded` for the operating system's 8-bit text.
std::string From_ANSI_Encoded(std::string_view text);

// Returns the text if it is valid UTF-8. Otherwise, reports it to the hook and converts it from Windows-1250, whatever the
// default encoding is.
std::string From_UTF8_Or_Default(std::string_view text);

// Converts UTF-8 to another encoding, with one byte for each character. For UTF_8, the text is returned unchanged. Throws
// INVALID_UTFENCODING for invalid UTF-8.
std::string To_Encoded(std::string_view text, charencoding::ENCODING encoding);

// Returns the text followed by the converted 8-bit text, which must be in the default encoding.
std::string Concat_Default_Encoded(std::string_view text, std::string_view encoded);

} // namespace krvu::sfutf8
