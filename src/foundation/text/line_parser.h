// Splits a command line into tokens. Blanks and control characters separate the tokens. A part in double quotes may contain
// blanks.
//
//     write "a b" c      write, "a b", c
//     x"y z"w            x"y z", w
//     "open end          "open end
//
// A quoted part may begin anywhere in a token. The closing quote also ends the token. The quotes remain in the token. There is
// no escape character.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"

namespace line_parser {

using INVALID_INDEX = errors::Named<"LINE_PARSER.INVALID_INDEX">;
using UNEXPECTED_ERROR = errors::Named<"LINE_PARSER.UNEXPECTED_ERROR">;

using TTOKENLIST = std::vector<std::string>;

TTOKENLIST Parse(std::string_view line);

// Returns the token at an index, which counts from 0. A negative index returns the first token. Throws INVALID_INDEX for an
// index after the last token, and UNEXPECTED_ERROR for a negative index if there are no tokens.
std::string Token(const TTOKENLIST& tokens, std::ptrdiff_t index);

} // namespace line_parser
