// Real numbers with a given number of decimals, for people to read.
//
// An image that fails is "?" and gives False: for more than 255 decimals, for one that does not fit, and for what is no finite
// number. With `localize` the point is the user's separator.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/bounded_text.h"

namespace strutils {

// "3.14". Without decimals a number that fits 32 bits is a whole one, with halves rounded away from zero; others keep one.
bool Float_Image(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_20& text);
// The same with zeros in place of all digits behind the fifteenth.
bool Float_Image_15(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);
// "1.23E+4", with one decimal at least.
bool Float_Image_Exp(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);
// "12.35E+3": the same with an exponent that is a multiple of three.
bool Float_Image_Eng(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text);

bool Float_Image_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_20& text, bool localize);
bool Float_Image_15_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);
bool Float_Image_Exp_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);
bool Float_Image_Eng_Local(double value, std::int32_t decimals, krvu::sbutf8::BOUNDED_80& text, bool localize);

// Of zeros alone the last one stays.
std::string_view Strip_Leading_Zeros(std::string_view digits);

} // namespace strutils
