// Converts values to another kind, and makes status words and context tags.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "values/global/value.h"

namespace global {

using CONVERT_ERROR = errors::Named<"GLOBAL.CONVERT_ERROR">;

// The number that an archive stores for a value: the number itself, the code of a state, or the seconds of a time. Returns
// nothing if the value is not valid or has no number.
std::optional<double> To_Archive_Number(const TUNIVAL& value);

// Converts the value for an object with another value type. The header of the value does not change. A value that is not valid
// counts as 0. Reals are rounded, halves away from zero. Returns true if the conversion failed and the value is unchanged: the
// value has no number, or the kind of the new type cannot contain this number.
[[nodiscard]] bool Convert(TUNIVAL& value, TOBJVALUETYPE type);
void Convert_Or_Raise(TUNIVAL& value, TOBJVALUETYPE type);

// An oscillating Boolean (`BOSC`) becomes False, and its status is cleared. Arrays and records keep only their header.
TSIMPLEVAL To_Simple_Value(const TUNIVAL& value);
// Throws a range error for a negative object number.
TUNIVAL From_Simple_Value(const TSIMPLEVAL& simple);

// Both take a code of `TBOOLVAL`. `Invert_Bool3` exchanges False and True, and returns `BOSC` unchanged. `Check_Bool` returns
// False and True unchanged. All other codes throw a range error.
std::uint8_t Invert_Bool3(std::uint8_t code);
std::uint8_t Check_Bool(std::uint8_t code);

} // namespace global

namespace conversions::global {

// The name of a client's database context in traces and logs, for example "DbCtx[ 5;-3]".
std::string Context_Tag(std::uint32_t first, std::int32_t second);

// The status with only the eleven flags of the word.
::global::TVALUESTATUS To_Status(std::uint16_t word);

} // namespace conversions::global
