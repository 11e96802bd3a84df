// Reads integers as people write them in start arguments and property files: "3119", "-5", "1_000", "16#FF#", "2E3".
//
// A number consists of decimal digits. It can also have another base from 2 to 16: then the base comes first, and the digits
// are between two "#". A single "_" may be between two digits. An exponent may follow, which refers to the base. Both functions
// return nothing when there is no number, or when it does not fit into 32 bits.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace integer_literal {

// Reads the number at the start of the text. Blanks and tabs before the number are skipped. The text after it is ignored.
std::optional<std::int32_t> at_start(std::string_view text);

// Reads a text that consists only of a number, except for blanks and tabs around it.
std::optional<std::int32_t> whole(std::string_view text);

} // namespace integer_literal
