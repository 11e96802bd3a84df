#include "process/settings/property_sets.h"

#include <utility>

#include "foundation/text/control_characters.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/integer_literal.h"

namespace propdata2 {

namespace {

using krvu::sfutf8::Trim;

void Put(TPROPDATA& set, std::string_view key, std::string_view value) {
    if (!key.empty()) set.Insert(Normalize_Key(key), {Trim(key), Trim(value)});
}

// CR and LF next to each other are one line break.
std::string escaped(std::string_view value) {
    std::string result;
    for (std::size_t at = 0; at < value.size(); ++at) {
        const char character = value[at];
        if (character == '\\') {
            result += "\\\\";
        } else if (character == '\r' || character == '\n') {
            result += "\\n";
            if (value.substr(at + 1).starts_with(character == '\r' ? '\n' : '\r')) ++at;
        } else {
            result += character;
        }
    }
    return result;
}

// A backslash and the character after it are removed, unless they are one of the known sequences.
std::string unescaped(std::string_view value) {
    std::string result;
    for (std::size_t at = 0; at < value.size();) {
        if (value[at] != '\\') {
            result += value[at++];
            continue;
        }
        if (++at == value.size()) break;
        if (value[at] == 'n') result += '\n';
        if (value[at] == '\\') result += '\\';
        at = krvu::sfutf8::decode_at(value, at).next;
    }
    return result;
}

void load_line(TPROPDATA& set, std::string_view line) {
    krvu::sfutf8::Char_Count(line); // throws if the line is not valid UTF-8
    const std::size_t sign = line.find('=');
    const std::string_view value = sign == line.npos ? std::string_view() : line.substr(sign + 1);
    Put(set, line.substr(0, sign), unescaped(value));
}

template <class T>
T found(std::optional<T> value, std::string_view key) {
    if (!value) throw E_KEY_NOT_FOUND("no such value: " + std::string(key));
    return *std::move(value);
}

} // namespace

std::string Normalize_Key(std::string_view key) { return krvu::sfutf8::utils::To_Upper(Trim(key)); }

void Set_String(TPROPDATA& set, std::string_view key, std::string_view value) {
    set.Process(
        Normalize_Key(key), [&](TPROPERTY& property) { property.value = value; }, [&] { Put(set, key, value); });
}

void Set_Integer(TPROPDATA& set, std::string_view key, std::int32_t value) { Set_String(set, key, number::decimal(value)); }

void Set_Boolean(TPROPDATA& set, std::string_view key, bool value) { Set_String(set, key, value ? "true" : "false"); }

void Remove(TPROPDATA& set, std::string_view key) { set.Delete(Normalize_Key(key)); }

bool Contains(const TPROPDATA& set, std::string_view key) { return set.Contains(Normalize_Key(key)); }

std::optional<std::string> Find(const TPROPDATA& set, std::string_view key) {
    std::optional<TPROPERTY> property = set.Find(Normalize_Key(key));
    if (!property) return {};
    return std::move(property->value);
}

std::optional<std::int32_t> Find_Integer(const TPROPDATA& set, std::string_view key) {
    return integer_literal::at_start(Find(set, key).value_or(""));
}

std::optional<bool> Find_Boolean(const TPROPDATA& set, std::string_view key) {
    const std::string value = Find(set, key).value_or("");
    if (!krvu::sfutf8::Is_Valid(value)) return {};
    const std::string word = krvu::sfutf8::utils::To_Upper(value);
    if (word == "TRUE" || word == "1") return true;
    if (word == "FALSE" || word == "0") return false;
    return {};
}

std::string Get_String(const TPROPDATA& set, std::string_view key) { return found(Find(set, key), key); }
std::int32_t Get_Integer(const TPROPDATA& set, std::string_view key) { return found(Find_Integer(set, key), key); }
bool Get_Boolean(const TPROPDATA& set, std::string_view key) { return found(Find_Boolean(set, key), key); }

std::string Image(const TPROPDATA& set) {
    std::string text;
    for (const auto& [normalized, property] : set) {
        if (!text.empty()) text += norda_ctrlfile_arch::CRLF;
        text += property.key + "=" + escaped(property.value);
    }
    return text;
}

void Load_Text(TPROPDATA& set, std::string_view text) {
    while (!text.empty()) {
        const std::size_t end = text.find_first_of("\r\n");
        load_line(set, text.substr(0, end));
        text.remove_prefix(end == text.npos ? text.size() : end + 1);
    }
}

} // namespace propdata2
