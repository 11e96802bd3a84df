// Values of one kind as values of another, and the words and tags that are made of values' parts.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "values/global/value.h"

namespace global {

using CONVERT_ERROR = errors::Named<"GLOBAL.CONVERT_ERROR">;

// What an archive stores of a value: its number, the code of a state or the seconds of a time. Nothing for a value that is not
// valid or has no number.
std::optional<double> To_Archive_Number(const TUNIVAL& value);

// Makes the value one for an object of another value type. Its header stays. A value that is not valid counts as 0; reals are
// rounded, halves away from zero. True means that it failed and the value is unchanged: the value or the type's kind has no
// number, or the kind does not have this one.
[[nodiscard]] bool Convert(TUNIVAL& value, TOBJVALUETYPE type);
void Convert_Or_Raise(TUNIVAL& value, TOBJVALUETYPE type);

// An undecided Boolean (`BOSC`) becomes False without any status. Arrays and records leave only their header.
TSIMPLEVAL To_Simple_Value(const TUNIVAL& value);
// A range error for a negative object number.
TUNIVAL From_Simple_Value(const TSIMPLEVAL& simple);

// Codes of `TBOOLVAL`: False and True change places, `BOSC` stays. `Check_Bool` lets only False and True pass. A range error
// for every other code.
std::uint8_t Invert_Bool3(std::uint8_t code);
std::uint8_t Check_Bool(std::uint8_t code);

} // namespace global

namespace conversions::global {

// The name of a client's database context in traces and logs: "DbCtx[ 5;-3]".
std::string Context_Tag(std::uint32_t first, std::int32_t second);

// Only the eleven flags of the word.
::global::TVALUESTATUS To_Status(std::uint16_t word);

} // namespace conversions::global
