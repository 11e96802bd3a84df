// Property sets: texts under names whose letter case does not matter.
//
//     propdata2::TPROPDATA set;
//     propdata2::Load_Text(set, "Port = 3119\r\nconnect_params=/TP\r\n");
//     propdata2::Get_Integer(set, "port")
//
// In a text, each line is one property:
//
//     key=value
//
// Blanks at both ends of keys and values do not count, and a line without "=" is a key with an empty value. In a value "\n"
// stands for a line break and "\\" for a backslash.
//
// A set has no lock of its own.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "foundation/containers/keyed_table.h"

namespace propdata2 {

using E_KEY_NOT_FOUND = errors::Named<"PROPDATA2.E_KEY_NOT_FOUND">;

struct TPROPERTY {
    std::string key; // as it was written first
    std::string value;
};

// Who walks a set gets the properties in the order of their normalized keys.
using PKGLST = gavltree::TTREE<std::string, TPROPERTY, "PROPDATA2.PKGLST">;
using TPROPDATA = PKGLST;

// The key as the set orders and finds it: in capitals, without blanks at its ends.
std::string Normalize_Key(std::string_view key);

// --- changing. A property that exists keeps the spelling of its key and takes the value as it is. A new one loses the blanks
// at the ends of its value; with the empty key nothing is stored.

void Set_String(TPROPDATA& set, std::string_view key, std::string_view value);
void Set_Integer(TPROPDATA& set, std::string_view key, std::int32_t value);
void Set_Boolean(TPROPDATA& set, std::string_view key, bool value);
void Remove(TPROPDATA& set, std::string_view key);

// --- reading. `Find...` gives nothing for a property that is absent, or whose value is no integer (see integer_literal.h) or
// none of "true", "false", "1" and "0"; `Get_...` raises E_KEY_NOT_FOUND for it.

bool Contains(const TPROPDATA& set, std::string_view key);
std::optional<std::string> Find(const TPROPDATA& set, std::string_view key);
std::optional<std::int32_t> Find_Integer(const TPROPDATA& set, std::string_view key);
std::optional<bool> Find_Boolean(const TPROPDATA& set, std::string_view key);

std::string Get_String(const TPROPDATA& set, std::string_view key);
std::int32_t Get_Integer(const TPROPDATA& set, std::string_view key);
bool Get_Boolean(const TPROPDATA& set, std::string_view key);

// --- the whole set as a text, and back. Lines are joined by CR LF.

std::string Image(const TPROPDATA& set);

// Adds the properties of a text; one that the set has is replaced. Invalid UTF-8 fails as decoding does; what stands in the
// lines before it is in the set then.
void Load_Text(TPROPDATA& set, std::string_view text);

} // namespace propdata2
