// Converts real numbers to texts and back, aligns numbers in columns, and fills fixed fields with digits.
//
// Real numbers have a fixed form (12.5) or an exponent form (1.25E+05, with two or three digits in the exponent). The
// conversions to text never throw. If a number cannot be converted, they return the text that is named below. Nothing here
// depends on the locale.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace com_lib {

// --- real numbers to text

// The basis of all other conversions. Returns the value with at least one decimal. `exponent` is `fixed_form`, or the minimum
// number of characters of the exponent, including its sign. Returns nothing when the text is longer than `field_width` (at most
// 80), for more than 255 decimals, and for NaN and infinities.
inline constexpr int fixed_form = 0; // no exponent
std::optional<std::string> raw_image(double value, std::int64_t decimals, int exponent, std::size_t field_width = 32);

// Returns the value without trailing zeros. Values from 0.01 to less than 100000, and values up to 1e-16 (practically 0), have
// the fixed form with `fixed_digits` digits in total. Other values have the exponent form with `exponent_digits` digits. If the
// number of digits is 0, 15 are used. Returns "?" for a text of more than 32 characters, and for NaN and infinities.
std::string Float_Image(double value, int fixed_digits = 0, int exponent_digits = 0);

// Returns the value in fixed form with 0 to 255 decimals. If `plus_sign` is True, a '+' is added before a value that is not
// negative. Returns "?" when this is not possible. With 0 decimals, the value is first rounded to one decimal, and then this
// decimal is cut off: 2.96 gives "3", but 2.5 gives "2".
std::string Fixed_Image(double value, int decimals, bool plus_sign = false);

// Returns the value for a column of `width` characters. The exponent form is used when the fixed form would lose too much
// precision. Digits that do not fit are cut off, not rounded. If the mantissa is cut directly after its point, the text is one
// character longer than `width`. Returns "<E:FVal>" when the width is too small, and for NaN and infinities.
std::string Float_Image_Width(double value, int width);

// Whether Float_Image_Width uses the exponent form.
bool Needs_Exponent(double value, int width);

// The decimal separator in texts for the user, and a function that replaces every point in a text with it.
inline constexpr char32_t Decimal_Separator = '.';
std::string Localize_Decimal_Point(std::string text);

// These functions use the user's decimal separator if `localize` is True.
std::string Float_Image_Local(double value, int fixed_digits, int exponent_digits, bool localize);
std::string Fixed_Image_Local(double value, int decimals, bool plus_sign, bool localize);
std::string Float_Image_Width_Local(double value, int width, bool localize);

// --- text to numbers

// Return the number in the text. Blanks are ignored. Return nothing when the text is not a number or the number does not fit. A
// real number may have an exponent, and a comma instead of the point.
std::optional<std::int32_t> Integer_Value(std::string_view text);
std::optional<double> Float_Value(std::string_view text);

// --- columns of numbers

struct Widths {
    std::int32_t integer = 0;  // before the separator, which is the first ',' or, without a comma, the first '.'
    std::int32_t fraction = 0; // after the separator
    bool operator==(const Widths&) const = default;
};

// Returns the number of characters before and after the separator, without blanks at the ends. If `visual` is True, the
// characters count as wide as a proportional font draws them: 2 for digits, letters and '?', 1 for all others.
Widths Decimal_Widths(std::string_view text, bool visual);

// Returns the widths that a column needs to contain this text, too.
Widths Max_Decimal_Widths(std::string_view text, Widths column, bool visual);

// Adds blanks on both sides of a number (up to 20 on each), so that all separators in a column are below each other. A text
// that cannot be aligned is returned unchanged.
std::string Align_Number(std::string_view text, Widths column, bool visual);

// --- fixed fields

// Fills the field with the last digits of a number, with leading zeros. The number must not be negative.
void Put_Digits(std::int32_t value, std::span<char> field);

// Replaces the first occurrence of the pattern. The number of characters does not change: the end of the text is cut off or
// filled with blanks. Throws a PATTERN_ERROR for an empty pattern.
void Replace_First(std::string& text, std::string_view pattern, std::string_view replacement);

// Convert between texts and C strings in a buffer. `To_C_Buffer` cuts off a text that does not fit before the last byte, and
// sets the rest of the buffer to NUL.
void To_C_Buffer(std::span<char> buffer, std::string_view text);
std::string_view From_C_Buffer(std::span<const char> buffer);

} // namespace com_lib
