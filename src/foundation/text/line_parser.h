// Splits a command line into tokens: words separated by blanks and control characters, where a part in double quotes may hold
// blanks.
//
//     write "a b" c      write, "a b", c
//     x"y z"w            x"y z", w
//     "open end          "open end
//
// A quote opens a quoted part anywhere in a token; the next one ends the token. Quotes stay part of their token, and there is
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

// The token at an index from 0; a negative one gives the first. INVALID_INDEX behind the last token;
// UNEXPECTED_ERROR for a negative index without any token.
std::string Token(const TTOKENLIST& tokens, std::ptrdiff_t index);

} // namespace line_parser
