// Small functions for texts: fields, numbers that users enter, and decimal and hexadecimal numbers with a fixed width.
//
// Only the space character is a blank, not other white space. Separators between two double quotes are ignored.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/errors.h"
#include "values/global/value_id.h"

namespace strutils {

// --- quotes and fields; the first field has the number 1, and a field that does not exist is empty

// Removes the blanks at both ends. If the text then begins and ends with a quote, removes these quotes.
std::u32string Unquote(std::u32string_view text);

// Returns the text between two double quotes. Quotes inside the text stay as they are.
std::string in_quotes(std::string_view text);

// Returns the position of the first occurrence that begins outside quotes. The first position is 1; 0 means "not found". An
// empty pattern is never found.
std::size_t Index_Outside_Quotes(std::u32string_view text, std::u32string_view pattern);

std::int32_t Count_Fields(std::string_view text, std::string_view separator);
// Returns the field after `Unquote`.
std::string Quoted_Field(std::string_view text, std::string_view separator, std::int32_t number);

// Returns a field, but here quotes have no effect, and a text without a separator has no fields.
std::u32string Field(std::string_view text, std::int32_t number, char32_t separator);

// --- numbers from text; the result is empty if the text is not a number or the number is too large

std::string Remove_Blanks(std::string_view text);

// Blanks are ignored, and the decimal separator can be a comma: "1 000,25".
std::optional<double> Parse_Float(std::string_view text);
// The text consists of digits with or without a sign. Blanks are allowed only at both ends.
std::optional<std::int32_t> Parse_Integer(std::string_view text);
std::int32_t Integer_Or_Default(std::string_view text, std::int32_t default_value);
// The text consists of digits without a sign. The largest number, 4294967295, is not accepted.
std::optional<std::uint32_t> Parse_Unsigned(std::string_view text);

// --- numbers as text; "padded" texts are filled on the left up to `width`, and never cut off

std::string Decimal_Image_Padded(std::int32_t value, std::size_t width, char fill);

// The number with a minus sign or a blank before it, and with a separator between groups of three digits: " 1.234.567".
std::string Group_Digits(std::int32_t value, char32_t separator);
std::u32string Group_Digits_UTF32(std::int32_t value, char32_t separator);

// The text for an object and its parts in traces: "$1234[2]^3". It is empty if there is no object.
std::string Object_Ref_Image(const global::TVALUEID& id);
std::string Object_Ref_Image3(std::uint32_t object, std::int32_t index, std::int32_t column);

// --- hexadecimal numbers in upper case without leading zeros; `h_mark` adds an "H" at the end

// With `leading_zero`, a 0 is added if the first digit is A to F. For a negative number, the digits are the low four bits of
// its quotients by 16: -1 gives "F", -16 gives "F0".
std::string Hex_Image(std::int32_t value, bool leading_zero = false, bool h_mark = false);
std::string Hex_Image_Unsigned(std::uint32_t value, bool h_mark = false);
std::string Hex_Image_Padded(std::int32_t value, std::size_t width, char fill, bool h_mark = false);

// Returns two digits for each byte. With `blanks`, there is a blank between the bytes.
std::string Buffer_To_Hex(std::span<const std::uint8_t> bytes, bool blanks = false);
// Converts pairs of hexadecimal digits in upper or lower case to bytes. The result is empty if the text contains anything else.
std::vector<std::uint8_t> HEXTOTBUFF(std::string_view text);

using E_INVALID_IMAGE = errors::Named<"STRUTILS.E_INVALID_IMAGE">;
// Returns 0 to 15. Throws E_INVALID_IMAGE if the character is not a hexadecimal digit.
std::uint8_t Hex_Digit_Value(char32_t digit);

} // namespace strutils
