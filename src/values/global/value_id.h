// Ids of objects and values, the names of objects, and numbers that are unique in the process.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

namespace global {

enum class TOBJECTTYPE : std::uint8_t; // enumerations.h

// The object to which a value belongs, and the row index and the column in this object. All three are zero if there is no
// object. Ids are ordered by object, index and column.
struct TVALUEID {
    std::uint32_t object = 0;
    std::int32_t index = 0;
    std::int32_t column = 0;

    void fields(auto&& f) { f(object, index, column); }
    auto operator<=>(const TVALUEID&) const = default;
};

// Throws a range error for a negative index or column.
TVALUEID Make_Value_Id(std::uint32_t object, std::int32_t index, std::int32_t column);

// For example "$1234[2]^3". A part that is 0 is omitted, so the text of an empty id is empty.
std::string Value_Id_Image(const TVALUEID& id);

// --- object ids: the lower 28 bits are the number of the object, the upper 4 the slot of the connection it came from

// Slots are used only in mode 1. In all other modes, every object belongs to slot 0. The mode is set before other threads
// start.
inline std::uint8_t Slot_Mode = 0;

inline std::uint8_t Slot_Index(std::uint8_t slot) { return Slot_Mode == 1 ? slot : 0; }
inline std::uint8_t Slot_Of_Id(std::uint32_t object) { return Slot_Index(static_cast<std::uint8_t>(object >> 28)); }

// "$1234", or "$01/1234" for an object of slot 1, in every mode.
std::string Id_Image(std::uint32_t object);

// --- names

// Names consist of ASCII letters, digits, '.' and '_', and begin with a letter.
bool Is_Name_Char(char32_t character);
bool Is_Valid_Name(std::string_view name);

// The names of application modules must also not be longer than 15 characters.
bool Is_Valid_Object_Name(std::string_view name, TOBJECTTYPE type);

// Returns the next number of a counter that starts after 10000. After the largest numbers, it starts again at 10000. Any thread
// can call this.
std::int32_t Next_Unique_Number();

} // namespace global
