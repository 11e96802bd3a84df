// Converts numbers and Booleans to the texts that all messages, reports and traces use.
#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <string>
#include <string_view>

#include "base/checked.h"

namespace number {

// Returns the digits, with '-' before a negative number: "42", "-42".
template <checked::Integer T>
std::string decimal(T value) {
    char digits[std::numeric_limits<T>::digits10 + 2];
    return {digits, std::to_chars(digits, digits + sizeof digits, value).ptr};
}

// Returns the digits, with a blank before a number that is not negative: " 42", "-42".
template <checked::Integer T>
std::string image(T value) {
    char digits[std::numeric_limits<T>::digits10 + 3];
    char* const start = digits + (value >= 0 ? 1 : 0);
    digits[0] = ' ';
    return {digits, std::to_chars(start, digits + sizeof digits, value).ptr};
}

// Returns a real number with 15 significant digits, with a blank before a number that is not negative: " 1.25500000000000E+02".
inline std::string image(double value) {
    value += 0.0; // turns -0.0 into 0.0, which has no sign
    char digits[32];
    char* const start = digits + (std::signbit(value) ? 0 : 1);
    digits[0] = ' ';
    char* const end = std::to_chars(start, digits + sizeof digits, value, std::chars_format::scientific, 14).ptr;
    std::replace(start, end, 'e', 'E');
    return {digits, end};
}

} // namespace number

namespace boolean {

constexpr std::string_view image(bool value) { return value ? "TRUE" : "FALSE"; }

} // namespace boolean

namespace int_pair_image {

// The image of a data-store transaction id: "[12:345]".
inline std::string Image(std::int32_t first, std::int32_t second) {
    return "[" + number::decimal(first) + ":" + number::decimal(second) + "]";
}

} // namespace int_pair_image
