// UTF-16 text: what the wide ODBC functions take and return, and what text files may hold.
//
// A high surrogate without its partner is reported to this unit's hook and passes through as its own value, as a lone low one
// does without a report; the UTF-8 decoder accepts both. Positions count units from 1. The result of `From_UTF8` ends with a
// NUL unit behind its length, as every `std::u16string`, so its `c_str()` can be handed to a function that looks for one.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "foundation/text/letters/utf8.h"

namespace krvu::sfutf16 {

// A reporter of unpaired high surrogates: gets the text and the surrogate's position. Filled once by the console. It may raise;
// a thread that is inside it does not enter it again.
using ErrorHook = void (*)(std::u16string_view text, std::int64_t position);
void set_error_hook(ErrorHook hook);
ErrorHook Error_Hook();

constexpr bool is_high_surrogate(char32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }
constexpr bool is_low_surrogate(char32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
constexpr char32_t join_surrogates(char16_t high, char16_t low) { return 0x10000u + ((high & 0x3FFu) << 10) + (low & 0x3FFu); }

// The character at a position, and the position behind it; a range error outside the text.
sfutf8::DecodedChar Decode_Char(std::u16string_view text, std::int64_t position);

// --- whole texts

// Invalid UTF-8 fails as decoding does. Code points above 10FFFF lose their higher bits.
std::u16string From_UTF8(std::string_view text);

std::string To_UTF8(std::u16string_view text);
std::string To_UTF8_Until_NUL(std::u16string_view text); // the units before the first NUL, or all
std::size_t UTF8_Length(std::u16string_view text);

// Writes the UTF-8 form into a buffer and returns its length; a range error, and nothing written, when it does not fit.
std::size_t Encode_Into(std::u16string_view text, std::span<char> buffer);

// --- units that come one by one

using READ_RESULT = std::optional<char16_t>;   // none: the source has no more units
using DECODE_RESULT = std::optional<char32_t>; // none: no valid character

// The next character of a source, which is called for each unit. Strict, unlike the conversions: a surrogate outside its pair
// is no character, and a unit read in vain behind one is lost. Reports nothing.
template <class Reader>
DECODE_RESULT Decode_From_Reader(Reader&& read) {
    const READ_RESULT unit = read();
    if (!unit || is_low_surrogate(*unit)) return std::nullopt;
    if (!is_high_surrogate(*unit)) return *unit;
    const READ_RESULT low = read();
    if (!low || !is_low_surrogate(*low)) return std::nullopt;
    return join_surrogates(*unit, *low);
}

// A source over bytes of either byte order; an odd last byte is ignored.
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

// Writes the text and a NUL into a buffer of a system call, cut to what fits; an empty buffer stays as it is.
void Copy_UTF8_To_WCHAR_Buffer(std::span<char16_t> buffer, std::string_view text);

// These write whole characters while they fit, so no surrogate pair is cut. The first gives the number of units and adds no
// NUL.
std::size_t Store_UTF32_In_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text);
void Copy_UTF32_To_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text);

} // namespace krvu::sfutf16::utils
