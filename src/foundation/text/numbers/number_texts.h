// Real numbers as text and back, numbers aligned in columns, digits in fixed fields.
//
// A real number has a fixed form (12.5) and an exponent form (1.25E+05, with two exponent digits or three). No image raises:
// what cannot be written gives the text that the operation names. Nothing here depends on the locale.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace com_lib {

// --- images of real numbers

// What all images begin with: the value with at least one decimal, and with an exponent that takes at least this many
// characters with its sign. Nothing when it does not fit the field (80 at most), for more than 255 decimals, and for no finite
// number.
inline constexpr int fixed_form = 0; // no exponent
std::optional<std::string> raw_image(double value, std::int64_t decimals, int exponent, std::size_t field_width = 32);

// The value without trailing zeros: in fixed form from 0.01 up to 100000 with `fixed_digits` digits in all, otherwise in
// exponent form with `exponent_digits` digits; 0 stands for 15. "?" for an image of more than 32 characters and for no finite
// number.
std::string Float_Image(double value, int fixed_digits = 0, int exponent_digits = 0);

// The value in fixed form with 0 to 255 decimals; with `plus_sign` a '+' stands before a value that is not negative. "?" as
// above. Without decimals the value is first rounded to one, which is then dropped: 2.96 gives "3", 2.5 gives "2".
std::string Fixed_Image(double value, int decimals, bool plus_sign = false);

// The value in a column of `width` characters, in the exponent form where the fixed one would lose too much; digits that find
// no place are cut off, not rounded; a mantissa that is cut behind its point takes one character more. "<E:FVal>" when the
// width is too small and for no finite number.
std::string Float_Image_Width(double value, int width);

// Whether Float_Image_Width uses the exponent form.
bool Needs_Exponent(double value, int width);

// The character between whole part and decimals in texts for the user, and a text with every point replaced by it.
inline constexpr char32_t Decimal_Separator = '.';
std::string Localize_Decimal_Point(std::string text);

// The images with the user's separator when `localize` is set.
std::string Float_Image_Local(double value, int fixed_digits, int exponent_digits, bool localize);
std::string Fixed_Image_Local(double value, int decimals, bool plus_sign, bool localize);
std::string Float_Image_Width_Local(double value, int width, bool localize);

// --- reading

// The number in a text, whose blanks do not count; nothing when the text is no number or the number does not fit. A real number
// may have a comma for its point, and an exponent.
std::optional<std::int32_t> Integer_Value(std::string_view text);
std::optional<double> Float_Value(std::string_view text);

// --- columns of numbers

struct Widths {
    std::int32_t integer = 0;  // before the separator (the first ',', or else the first '.')
    std::int32_t fraction = 0; // behind it
    bool operator==(const Widths&) const = default;
};

// The characters of the trimmed text on both sides of its separator. With `visual` they count as a proportional font draws
// them: 2 for a digit, a letter and '?', 1 for any other.
Widths Decimal_Widths(std::string_view text, bool visual);

// The widths of a column that must also hold this text.
Widths Max_Decimal_Widths(std::string_view text, Widths column, bool visual);

// The trimmed text with blanks on both sides (up to 20 each), so that the separators of a column stand below each other. A
// text that cannot be aligned comes back as it is.
std::string Align_Number(std::string_view text, Widths column, bool visual);

// --- fixed fields

// Fills the field with the last digits of a number that is not negative, zeros first.
void Put_Digits(std::int32_t value, std::span<char> field);

// Replaces the first occurrence and keeps the number of characters: the end of the text is cut off or filled with blanks. An
// empty pattern is a PATTERN_ERROR.
void Replace_First(std::string& text, std::string_view pattern, std::string_view replacement);

// A text in a buffer of the C language: what does not fit before the last byte is cut off, the rest of the buffer is set to
// NUL.
void To_C_Buffer(std::span<char> buffer, std::string_view text);
std::string_view From_C_Buffer(std::span<const char> buffer);

} // namespace com_lib
