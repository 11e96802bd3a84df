// Integers as people write them in start arguments and property files: "3119", "-5", "1_000", "16#FF#", "2E3".
//
// A number is decimal digits, or digits of a base from 2 to 16 between "#" behind that base; a single "_" may stand between two
// digits, and an exponent to the base may follow. Both operations give nothing where there is no number or it has more than 32
// bits.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace integer_literal {

// The number that the text begins with, behind blanks and tabs. What follows it does not matter.
std::optional<std::int32_t> at_start(std::string_view text);

// The number that is the whole text but for blanks and tabs around it.
std::optional<std::int32_t> whole(std::string_view text);

} // namespace integer_literal
