// Property sets: each property has a key and a text as its value. The letter case of keys is ignored.
//
//     propdata2::TPROPDATA set;
//     propdata2::Load_Text(set, "Port = 3119\r\nconnect_params=/TP\r\n");
//     propdata2::Get_Integer(set, "port")
//
// In a text, each line is one property:
//
//     key=value
//
// Blanks at both ends of keys and values are ignored. A line without "=" is a key with an empty value. In a value, "\n" stands
// for a line break and "\\" for a backslash.
//
// A set has no lock.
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
    std::string key; // in its original spelling
    std::string value;
};

// An iteration returns the properties in the order of their normalized keys.
using PKGLST = gavltree::TTREE<std::string, TPROPERTY, "PROPDATA2.PKGLST">;
using TPROPDATA = PKGLST;

// The form in which keys are compared and sorted: in capitals, without blanks at both ends.
std::string Normalize_Key(std::string_view key);

// --- changing. If the property exists, the spelling of its key is kept, and its value is replaced by the exact new text. For a
// new property, blanks at both ends of the value are removed. A property with an empty key is not stored.

void Set_String(TPROPDATA& set, std::string_view key, std::string_view value);
void Set_Integer(TPROPDATA& set, std::string_view key, std::int32_t value);
void Set_Boolean(TPROPDATA& set, std::string_view key, bool value);
void Remove(TPROPDATA& set, std::string_view key);

// --- reading. `Find...` returns nothing, and `Get_...` throws E_KEY_NOT_FOUND, if the property does not exist or its value has
// the wrong form. An integer must have the form in integer_literal.h, a Boolean must be "true", "false", "1" or "0".

bool Contains(const TPROPDATA& set, std::string_view key);
std::optional<std::string> Find(const TPROPDATA& set, std::string_view key);
std::optional<std::int32_t> Find_Integer(const TPROPDATA& set, std::string_view key);
std::optional<bool> Find_Boolean(const TPROPDATA& set, std::string_view key);

std::string Get_String(const TPROPDATA& set, std::string_view key);
std::int32_t Get_Integer(const TPROPDATA& set, std::string_view key);
bool Get_Boolean(const TPROPDATA& set, std::string_view key);

// --- converting the whole set to text and back; CR LF separates the lines

std::string Image(const TPROPDATA& set);

// Adds the properties in a text to the set, and replaces those that already exist. Invalid UTF-8 throws the error of the
// decoder; the properties in the lines before it are then already in the set.
void Load_Text(TPROPDATA& set, std::string_view text);

} // namespace propdata2
