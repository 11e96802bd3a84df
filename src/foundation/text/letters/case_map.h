// Upper and lower case, and the small text utilities that stand beside it.
//
// Case is a fixed table of letter pairs, one character for one: texts are compared, registered and quoted by it, and peers hold
// the same table. What is not in it stays itself, among it U+00DF, U+0131 and the title-case digraphs.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8::utils {

// The text with each character mapped; the number of bytes may change, that of characters never does. Invalid UTF-8 fails as
// decoding does.
std::string To_Upper(std::string_view text);
std::string To_Lower(std::string_view text);

// The same for one character.
char32_t To_Upper(char32_t code_point);
char32_t To_Lower(char32_t code_point);

bool Equal_Ignore_Case(std::string_view left, std::string_view right);

// The text behind a UTF-8 byte-order mark, at its positions; the text itself when it has none.
Text Skip_BOM(const Text& text);

// The same text, or none; INVALID_UTFENCODING when it is not well-formed.
std::optional<std::string> Check_Valid(std::optional<std::string> text);

// The text in a buffer, up to its first NUL if it has one: UTF-8 when it is well-formed, else in the default encoding.
std::string From_C_Array(std::string_view buffer);

} // namespace krvu::sfutf8::utils
