#include "values/global/value_id.h"

#include <algorithm>
#include <atomic>
#include <limits>

#include "base/errors.h"
#include "foundation/text/numbers/image.h"
#include "values/global/enumerations.h"

namespace global {

using number::decimal;

TVALUEID Make_Value_Id(std::uint32_t object, std::int32_t index, std::int32_t column) {
    if (index < 0 || column < 0) throw errors::RANGE_ERROR("negative index or column of an object");
    return {object, index, column};
}

std::string Value_Id_Image(const TVALUEID& id) {
    std::string text;
    if (id.object != 0) text += "$" + decimal(id.object);
    if (id.index != 0) text += "[" + decimal(id.index) + "]";
    if (id.column != 0) text += "^" + decimal(id.column);
    return text;
}

std::string Id_Image(std::uint32_t object) {
    const std::uint32_t slot = object >> 28;
    if (slot == 0) return "$" + decimal(object);
    return (slot < 10 ? "$0" : "$") + decimal(slot) + "/" + decimal(object & 0x0FFFFFFF);
}

namespace {

bool is_letter(char32_t character) { return (character >= 'A' && character <= 'Z') || (character >= 'a' && character <= 'z'); }

} // namespace

bool Is_Name_Char(char32_t character) {
    return is_letter(character) || (character >= '0' && character <= '9') || character == '.' || character == '_';
}

// Checking the single bytes is sufficient: the bytes of characters outside ASCII are not allowed in names.
bool Is_Valid_Name(std::string_view name) {
    const auto character = [](char byte) { return char32_t{static_cast<unsigned char>(byte)}; };
    return !name.empty() && is_letter(character(name.front())) &&
           std::ranges::all_of(name, [&](char byte) { return Is_Name_Char(character(byte)); });
}

bool Is_Valid_Object_Name(std::string_view name, TOBJECTTYPE type) {
    return Is_Valid_Name(name) && (type != TOBJECTTYPE::APPMODULE || name.size() <= 15);
}

std::int32_t Next_Unique_Number() {
    constexpr std::int32_t first = 10000;
    static std::atomic<std::int32_t> last = first;
    std::int32_t current = last.load(std::memory_order_relaxed);
    std::int32_t next = 0;
    do {
        next = current == std::numeric_limits<std::int32_t>::max() - 1 ? first : current + 1;
    } while (!last.compare_exchange_weak(current, next, std::memory_order_relaxed));
    return next;
}

} // namespace global
