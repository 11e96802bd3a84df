// Converts real numbers to texts with a given number of decimals, for people to read.
//
// If the conversion fails, the text is "?" and the result is False. This happens for more than 255 decimals, for a text that
// does not fit, and for NaN and infinities. If `localize` is True, the user's decimal separator replaces the point.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace strutils {

// The usual form: "3.14". With 0 decimals, a number that fits into 32 bits is rounded to an integer (halves away from zero).
// Larger numbers still have one decimal.
bool Float_Image(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_20& text);
// The usual form with at most 15 significant digits. All digits after them are zeros.
bool Float_Image_15(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);
// With an exponent, and with at least one decimal: "1.23E+4".
bool Float_Image_Exp(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);
// With an exponent that is a multiple of three: "12.35E+3".
bool Float_Image_Eng(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);

bool Float_Image_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_20& text, bool localize);
bool Float_Image_15_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);
bool Float_Image_Exp_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);
bool Float_Image_Eng_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);

// If all digits are zeros, one of them remains.
std::string_view Strip_Leading_Zeros(std::string_view digits);

} // namespace strutils
