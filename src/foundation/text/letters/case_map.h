// Converts texts to upper and lower case, and checks and reads UTF-8 texts.
//
// The conversion uses a fixed table with pairs of letters. One character always becomes one character. Texts are compared,
// registered and quoted with this table, and peers have the same one, so it must not change. Characters that are not in the
// table stay the same, for example U+00DF, U+0131 and the title-case digraphs.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8::utils {

// Convert each character of the text. The number of bytes may change, but not the number of characters. Throw
// INVALID_UTFENCODING for invalid UTF-8.
std::string To_Upper(std::string_view text);
std::string To_Lower(std::string_view text);

// Convert one character.
char32_t To_Upper(char32_t code_point);
char32_t To_Lower(char32_t code_point);

bool Equal_Ignore_Case(std::string_view left, std::string_view right);

// Returns the text after a UTF-8 byte-order mark. The bytes keep their positions. Without a mark, the text is returned
// unchanged.
Text Skip_BOM(const Text& text);

// Returns the argument unchanged. Throws INVALID_UTFENCODING when the text is not valid UTF-8.
std::optional<std::string> Check_Valid(std::optional<std::string> text);

// Returns the text in a buffer, up to its first NUL if it has one. Text that is not valid UTF-8 is converted from the default
// encoding.
std::string From_C_Array(std::string_view buffer);

} // namespace krvu::sfutf8::utils
