// 8-bit text to UTF-8 and back.
//
// A byte without a character becomes U+FFFD, a character that the code page lacks becomes the replacement byte: nothing fails
// on what 8-bit text holds.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/letters/encodings.h"

namespace charenc_conv {

// One byte in a code page; the row comes from `charencoding::Table_Row`. Back, the lowest byte of the character, or the
// replacement byte when the row lacks it.
char32_t To_Code_Point(int row, std::uint8_t byte);
std::uint8_t To_Byte(int row, char32_t code_point);

} // namespace charenc_conv

namespace krvu::sfutf8 {

// UTF-8 from text in an encoding. UTF_8 is read by `From_UTF8_Or_Default`; UTF_16BE and UTF_16LE are a program error.
std::string From_Encoded(std::string_view text, charencoding::ENCODING encoding);

// The same for a text that the caller knows to be well-formed when it is UTF_8: that is taken unread.
std::string New_From_Encoded(std::string_view text, charencoding::ENCODING encoding);

// The same for a buffer that holds a text up to its first NUL, if it has one.
std::string From_Encoded_Until_NUL(std::string_view buffer, charencoding::ENCODING encoding);

// The same for the operating system's 8-bit text.
std::string From_ANSI_Encoded(std::string_view text);

// The text itself when it is well-formed UTF-8; otherwise, after a report to the hook, the text read as Windows-1250, whatever
// the default encoding is.
std::string From_UTF8_Or_Default(std::string_view text);

// UTF-8 in an encoding: one byte for each character, or the text itself in UTF_8. Invalid UTF-8 fails as decoding does.
std::string To_Encoded(std::string_view text, charencoding::ENCODING encoding);

// A text followed by 8-bit text in the default encoding.
std::string Concat_Default_Encoded(std::string_view text, std::string_view encoded);

} // namespace krvu::sfutf8
