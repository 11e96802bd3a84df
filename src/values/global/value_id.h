// Ids of objects and values, the names of objects, and numbers that are unique in the process.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

namespace global {

enum class TOBJECTTYPE : std::uint8_t; // enumerations.h

// The object that a value belongs to, and inside it the row index and the column; all zero without an object. Ordered by the
// object, then index, then column.
struct TVALUEID {
    std::uint32_t object = 0;
    std::int32_t index = 0;
    std::int32_t column = 0;

    void fields(auto&& f) { f(object, index, column); }
    auto operator<=>(const TVALUEID&) const = default;
};

// A range error for a negative index or column.
TVALUEID Make_Value_Id(std::uint32_t object, std::int32_t index, std::int32_t column);

// "$1234[2]^3"; a part that is 0 is left out, so that the empty id gives no text.
std::string Value_Id_Image(const TVALUEID& id);

// --- object ids: the number of an object in 28 bits, above it the slot of the connection that the object came from

// Only in mode 1 do slots count; otherwise everything belongs to slot 0. Set before other threads start.
inline std::uint8_t Slot_Mode = 0;

inline std::uint8_t Slot_Index(std::uint8_t slot) { return Slot_Mode == 1 ? slot : 0; }
inline std::uint8_t Slot_Of_Id(std::uint32_t object) { return Slot_Index(static_cast<std::uint8_t>(object >> 28)); }

// "$1234", or "$01/1234" for an object of slot 1, whatever the mode.
std::string Id_Image(std::uint32_t object);

// --- names

// ASCII letters, digits, '.' and '_'; a name begins with a letter.
bool Is_Name_Char(char32_t character);
bool Is_Valid_Name(std::string_view name);

// Application modules, moreover, have at most 15 characters.
bool Is_Valid_Object_Name(std::string_view name, TOBJECTTYPE type);

// The next number after 10000, from any thread; after the largest ones it starts again with 10000.
std::int32_t Next_Unique_Number();

} // namespace global
