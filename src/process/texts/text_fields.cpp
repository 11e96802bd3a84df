#include "process/texts/text_fields.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "base/checked.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/number_texts.h"

namespace strutils {

namespace {

using krvu::sfutf8::From_UTF32;
using krvu::sfutf8::To_UTF32;
using krvu::sfutf8::Trim;

constexpr std::string_view hex_digits = "0123456789ABCDEF";

// Splits the text at all separators that are not inside quotes.
std::vector<std::u32string> split(std::string_view text, std::string_view separator) {
    const std::u32string characters = To_UTF32(text);
    const std::u32string pattern = To_UTF32(separator);
    std::vector<std::u32string> fields;
    std::u32string_view rest = characters;
    while (const std::size_t position = Index_Outside_Quotes(rest, pattern)) {
        fields.emplace_back(rest.substr(0, position - 1));
        rest.remove_prefix(position - 1 + pattern.size());
    }
    fields.emplace_back(rest);
    return fields;
}

std::string padded(std::string image, std::size_t width, char fill) {
    if (image.size() < width) image.insert(0, width - image.size(), fill);
    return image;
}

template <class T>
std::string hex(T value) {
    std::string image;
    do {
        image += hex_digits[value & 0xF];
        value /= 16;
    } while (value != 0);
    std::ranges::reverse(image);
    return image;
}

} // namespace

std::u32string Unquote(std::u32string_view text) {
    text.remove_prefix(std::min(text.find_first_not_of(U' '), text.size()));
    text = text.substr(0, text.find_last_not_of(U' ') + 1);
    if (text == U"\"") return {};
    if (text.starts_with(U'"') && text.ends_with(U'"')) text = text.substr(1, text.size() - 2);
    return std::u32string(text);
}

std::string in_quotes(std::string_view text) { return '"' + std::string(text) + '"'; }

std::size_t Index_Outside_Quotes(std::u32string_view text, std::u32string_view pattern) {
    if (pattern.empty()) return 0;
    bool quoted = false;
    for (std::size_t offset = 0; offset < text.size(); ++offset) {
        if (text[offset] == U'"') {
            quoted = !quoted;
        } else if (!quoted && text.substr(offset).starts_with(pattern)) {
            return offset + 1;
        }
    }
    return 0;
}

std::int32_t Count_Fields(std::string_view text, std::string_view separator) {
    return checked::to<std::int32_t>(split(text, separator).size());
}

std::string Quoted_Field(std::string_view text, std::string_view separator, std::int32_t number) {
    const std::vector<std::u32string> fields = split(text, separator);
    if (number < 1 || std::cmp_greater(number, fields.size())) return {};
    return From_UTF32(Unquote(fields[static_cast<std::size_t>(number) - 1]));
}

std::u32string Field(std::string_view text, std::int32_t number, char32_t separator) {
    const std::u32string characters = To_UTF32(text);
    std::u32string_view rest = characters;
    if (number < 1 || rest.find(separator) == rest.npos) return {};
    for (; number > 1; --number) {
        const std::size_t end = rest.find(separator);
        if (end == rest.npos) return {};
        rest.remove_prefix(end + 1);
    }
    return std::u32string(rest.substr(0, rest.find(separator)));
}

std::string Remove_Blanks(std::string_view text) {
    std::string result(text);
    std::erase(result, ' ');
    return result;
}

std::optional<double> Parse_Float(std::string_view text) { return com_lib::Float_Value(text); }

std::optional<std::int32_t> Parse_Integer(std::string_view text) {
    const std::string number = Trim(text);
    if (number.find(' ') != number.npos) return std::nullopt;
    return com_lib::Integer_Value(number);
}

std::int32_t Integer_Or_Default(std::string_view text, std::int32_t default_value) {
    return Parse_Integer(text).value_or(default_value);
}

std::optional<std::uint32_t> Parse_Unsigned(std::string_view text) {
    const std::string number = Trim(text);
    const char* const end = number.data() + number.size();
    std::uint32_t value = 0;
    const auto [behind, error] = std::from_chars(number.data(), end, value);
    if (error != std::errc{} || behind != end || value == std::numeric_limits<std::uint32_t>::max()) return std::nullopt;
    return value;
}

std::string Decimal_Image_Padded(std::int32_t value, std::size_t width, char fill) {
    return padded(number::decimal(value), width, fill);
}

std::u32string Group_Digits_UTF32(std::int32_t value, char32_t separator) {
    const std::string image = number::image(value);
    std::u32string grouped(image.begin(), image.end());
    for (std::size_t place = grouped.size(); place > 4;) grouped.insert(place -= 3, 1, separator);
    return grouped;
}

std::string Group_Digits(std::int32_t value, char32_t separator) { return From_UTF32(Group_Digits_UTF32(value, separator)); }

std::string Object_Ref_Image(const global::TVALUEID& id) {
    if (id.object == 0) return {};
    std::string image = global::Id_Image(id.object);
    if (id.index != 0 || id.column != 0) image += '[' + number::decimal(id.index) + ']';
    if (id.column != 0) image += '^' + number::decimal(id.column);
    return image;
}

std::string Object_Ref_Image3(std::uint32_t object, std::int32_t index, std::int32_t column) {
    return Object_Ref_Image({object, index, column});
}

std::string Hex_Image(std::int32_t value, bool leading_zero, bool h_mark) {
    std::string image = hex(value);
    if (leading_zero && image.front() >= 'A') image.insert(0, 1, '0');
    return h_mark ? image + 'H' : image;
}

std::string Hex_Image_Unsigned(std::uint32_t value, bool h_mark) { return h_mark ? hex(value) + 'H' : hex(value); }

std::string Hex_Image_Padded(std::int32_t value, std::size_t width, char fill, bool h_mark) {
    const std::string image = padded(hex(value), width, fill);
    return h_mark ? image + 'H' : image;
}

std::string Buffer_To_Hex(std::span<const std::uint8_t> bytes, bool blanks) {
    std::string image;
    for (const std::uint8_t byte : bytes) {
        if (blanks && !image.empty()) image += ' ';
        image += hex_digits[byte >> 4];
        image += hex_digits[byte & 0xF];
    }
    return image;
}

std::vector<std::uint8_t> HEXTOTBUFF(std::string_view text) try {
    const auto digit = [&](std::size_t place) { return Hex_Digit_Value(static_cast<unsigned char>(text[place])); };
    std::vector<std::uint8_t> bytes;
    if (text.size() % 2 != 0) return bytes;
    for (std::size_t place = 0; place < text.size(); place += 2) {
        bytes.push_back(static_cast<std::uint8_t>(digit(place) << 4 | digit(place + 1)));
    }
    return bytes;
} catch (const E_INVALID_IMAGE&) {
    return {};
}

std::uint8_t Hex_Digit_Value(char32_t digit) {
    if (digit >= U'0' && digit <= U'9') return static_cast<std::uint8_t>(digit - U'0');
    if (digit >= U'A' && digit <= U'F') return static_cast<std::uint8_t>(digit - U'A' + 10);
    if (digit >= U'a' && digit <= U'f') return static_cast<std::uint8_t>(digit - U'a' + 10);
    throw E_INVALID_IMAGE("no hexadecimal digit");
}

} // namespace strutils
