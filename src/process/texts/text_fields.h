// Small operations on texts: fields, numbers read from what people type, padded and hexadecimal numbers.
//
// A blank is the space character; no other white space counts. A double quote protects the separators up to the next one.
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

// --- quotes and fields; fields count from 1, and one that the text does not have is empty

// Without the blanks at both ends, and then without the quotes, when it begins and ends with one.
std::u32string Unquote(std::u32string_view text);

// The position (from 1) of the first occurrence that begins outside quotes, 0 without one. An empty pattern occurs nowhere.
std::size_t Index_Outside_Quotes(std::u32string_view text, std::u32string_view pattern);

std::int32_t Count_Fields(std::string_view text, std::string_view separator);
// The field, unquoted.
std::string Quoted_Field(std::string_view text, std::string_view separator, std::int32_t number);

// Here quotes do not count, and a text without any separator has no fields at all.
std::u32string Field(std::string_view text, std::int32_t number, char32_t separator);

// --- numbers from text; nothing when the text is none, or the number does not fit

std::string Remove_Blanks(std::string_view text);

// Blanks do not count, and a comma may stand for the point: "1 000,25".
std::optional<double> Parse_Float(std::string_view text);
// Digits with or without a sign; blanks only at both ends.
std::optional<std::int32_t> Parse_Integer(std::string_view text);
std::int32_t Integer_Or_Default(std::string_view text, std::int32_t default_value);
// Digits without a sign. The largest number, 4294967295, does not count as one.
std::optional<std::uint32_t> Parse_Unsigned(std::string_view text);

// --- images. A padded one is filled up in front to its width, never cut.

std::string Decimal_Image_Padded(std::int32_t value, std::size_t width, char fill);

// The number with its sign, or a blank in its place, and a separator between groups of three digits: " 1.234.567".
std::string Group_Digits(std::int32_t value, char32_t separator);
std::u32string Group_Digits_UTF32(std::int32_t value, char32_t separator);

// What traces call an object and its parts: "$1234[2]^3". Empty without an object.
std::string Object_Ref_Image(const global::TVALUEID& id);
std::string Object_Ref_Image3(std::uint32_t object, std::int32_t index, std::int32_t column);

// --- hexadecimal: upper-case digits without leading zeros; `h_mark` appends the H of hexadecimal numbers

// With `leading_zero` a 0 stands before a first digit A to F. The digits of a negative number are the low four bits of its
// quotients by 16: -1 gives "F", -16 gives "F0".
std::string Hex_Image(std::int32_t value, bool leading_zero = false, bool h_mark = false);
std::string Hex_Image_Unsigned(std::uint32_t value, bool h_mark = false);
std::string Hex_Image_Padded(std::int32_t value, std::size_t width, char fill, bool h_mark = false);

// Two digits for each byte; with `blanks` one between the bytes.
std::string Buffer_To_Hex(std::span<const std::uint8_t> bytes, bool blanks = false);
// The bytes that pairs of digits of either letter case stand for; none when the text holds anything else.
std::vector<std::uint8_t> HEXTOTBUFF(std::string_view text);

using E_INVALID_IMAGE = errors::Named<"STRUTILS.E_INVALID_IMAGE">;
// 0 to 15; E_INVALID_IMAGE for what is no hexadecimal digit.
std::uint8_t Hex_Digit_Value(char32_t digit);

} // namespace strutils
