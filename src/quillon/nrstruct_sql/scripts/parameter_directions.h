// Reads the directions of a stored procedure's parameters, which scripts write before the markers: "call p(in ?, out ?)".
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "base/enumeration.h"

namespace procparameters {

ENUMERATION(TDIRECTION, std::uint8_t, INPUT, INPUT_OUTPUT, OUTPUT)

// Removes the words "in", "out" and "inout" from the text, and sets the directions of its markers. If there are more markers
// than `directions`, the rest is ignored. A word counts only in lower case, after a blank, "(" or ",", and one blank before the
// marker. A marker without a word is INPUT_OUTPUT. Quotes have no special meaning.
void Parse(char32_t marker, std::string& text, std::span<TDIRECTION> directions);

} // namespace procparameters
