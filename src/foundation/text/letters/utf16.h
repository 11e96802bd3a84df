// UTF-16 text. The wide-character functions of ODBC and some text files use it.
//
// Surrogates without their partner keep their value; the UTF-8 decoder accepts them, too. Such a high surrogate is also
// reported to the hook of this unit, a low one is not. Positions count 16-bit units from 1. The result of `From_UTF8` is a
// `std::u16string`, so its `c_str()` ends with a NUL and can be passed to functions that expect one.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "foundation/text/letters/utf8.h"

namespace krvu::sfutf16 {

// The hook for high surrogates without a partner. It gets the text and the position of the surrogate. The console sets it once.
// It may throw. If it causes another report on the same thread, it is not called again.
using ErrorHook = void (*)(std::u16string_view text, std::int64_t position);
void set_error_hook(ErrorHook hook);
ErrorHook Error_Hook();

constexpr bool is_high_surrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
constexpr bool is_low_surrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
constexpr char32_t join_surrogates(char16_t high, char16_t low) { return 0x10000u + ((high & 0x3FFu) << 10) + (low & 0x3FFu); }

// Returns the character at a position, and the position after it. Throws a range error for a position outside the text.
sfutf8::DecodedChar Decode_Char(std::u16string_view text, std::int64_t position);

// --- whole texts

// Throws INVALID_UTFENCODING for invalid UTF-8. Code points above 0x10FFFF lose their higher bits.
std::u16string From_UTF8(std::string_view text);

std::string To_UTF8(std::u16string_view text);
std::string To_UTF8_Until_NUL(std::u16string_view text); // only the units before the first NUL, if there is one
std::size_t UTF8_Length(std::u16string_view text);

// Writes the text as UTF-8 into a buffer and returns its length. If it does not fit, throws a range error and writes nothing.
std::size_t Encode_Into(std::u16string_view text, std::span<char> buffer);

// --- text that is read unit by unit

using READ_RESULT = std::optional<char16_t>;   // no value when there are no more units
using DECODE_RESULT = std::optional<char32_t>; // no value when there is no valid character

// Returns the next character. `read` is called for each unit. Unlike the other conversions, this one does not accept a
// surrogate without its partner: it returns nothing. If a high surrogate is followed by another unit, that unit is lost.
// Nothing is reported to the hook.
template <class Reader>
DECODE_RESULT Decode_From_Reader(Reader&& read) {
    const READ_RESULT unit = read();
    if (!unit || is_low_surrogate(*unit)) return std::nullopt;
    if (!is_high_surrogate(*unit)) return *unit;
    const READ_RESULT low = read();
    if (!low || !is_low_surrogate(*low)) return std::nullopt;
    return join_surrogates(*unit, *low);
}

// Reads units from bytes, for `Decode_From_Reader`. An odd last byte is ignored.
enum class ByteOrder : std::uint8_t { BE, LE };
class ByteReader {
public:
    ByteReader(std::string_view bytes, ByteOrder order) : rest_(bytes), order_(order) {}
    bool at_end() const { return rest_.size() < 2; }
    READ_RESULT operator()();

private:
    std::string_view rest_;
    ByteOrder order_;
};

} // namespace krvu::sfutf16

namespace krvu::sfutf16::utils {

// Writes the text and a NUL into a buffer for a system call. A text that is too long is cut off. An empty buffer is unchanged.
void Copy_UTF8_To_WCHAR_Buffer(std::span<char16_t> buffer, std::string_view text);

// Write as many whole characters as fit, so no surrogate pair is cut. `Store_UTF32_In_WCHAR_Buffer` returns the number of units
// and adds no NUL; `Copy_UTF32_To_WCHAR_Buffer` adds a NUL.
std::size_t Store_UTF32_In_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text);
void Copy_UTF32_To_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text);

} // namespace krvu::sfutf16::utils
