// The directions of a stored procedure's parameters, which scripts write before the markers: "call p(in ?, out ?)".
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "base/enumeration.h"

namespace procparameters {

ENUMERATION(TDIRECTION, std::uint8_t, INPUT, INPUT_OUTPUT, OUTPUT)

// Removes the words "in", "out" and "inout" from the text and sets the directions of its markers; markers behind the last
// direction set none. A word counts in lower case, behind a blank, "(" or ",", and one blank before the marker. A marker
// without one is INPUT_OUTPUT. Nothing is known of quotes.
void Parse(char32_t marker, std::string& text, std::span<TDIRECTION> directions);

} // namespace procparameters
