// UTF-8 text: validity, single characters, lengths, positions at which a text can be cut, and operations that use positions.
//
// A character has 1 to 6 bytes. Overlong forms, surrogates and values above 0x10FFFF are accepted, because stored texts and
// peers contain them. Only three errors exist: a byte that cannot begin a character, a character that is cut off by the end of
// the text, and a byte inside a character that is not a continuation byte.
//
// When decoding finds an error, it calls the hook and then throws INVALID_UTFENCODING. Nothing is replaced or skipped. Lengths
// and positions count bytes, and positions begin with 1.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8 {

using INVALID_UTFENCODING = errors::Named<"KRVU.SFUTF8.INVALID_UTFENCODING">;

// The type of the hook for invalid text. It gets the text and the position of the error.
using ErrorHook = void (*)(const Text& text, std::int64_t position);

// The hook is called for every error that decoding finds. The console sets it once; before that, there is no hook. It may
// throw, and it may decode the invalid text again: if this causes another report on the same thread, the hook is not called
// again.
void set_error_hook(ErrorHook hook);
ErrorHook Error_Hook();

// --- single characters

// Returns the number of bytes of a code point. Throws a range error for a code point above 0x7FFFFFFF.
int Encoded_Length(char32_t code_point);

// Returns the number of UTF-16 units of a code point.
constexpr int UTF16_Units(char32_t code_point) { return code_point > 0xFFFF ? 2 : 1; }

// Appends the character's bytes.
void Encode_Char(char32_t code_point, std::string& text);

// Returns the offset of the first byte above 0x7F, searching from `offset`, or the length of the text if there is none. With
// this function, loops can process a run of ASCII characters in one step.
std::size_t ascii_end(std::string_view text, std::size_t offset);

struct Decoded {
    char32_t code_point;
    std::size_t next; // the offset after the character
};

// Returns the character at an offset, which counts from 0. For loops over a text.
Decoded decode_at(std::string_view text, std::size_t offset);

// Returns the character at a position of the `Text`. `next` is the position after the character.
struct DecodedChar {
    char32_t code_point;
    std::int64_t next;
};
DecodedChar Decode_Char(const Text& text, std::int64_t position);

// --- validity and lengths

// Whether the text is valid. For the first error, `report` is called with the position of the error, if it is not null. If a
// byte inside a character is invalid, this is the position of that byte. Decoding reports the position of the character's first
// byte instead.
bool Is_Valid(std::string_view text, ErrorHook report = nullptr);

// `Char_Count` returns the number of characters, `UTF16_Length` the number of UTF-16 units that the text needs.
std::size_t Char_Count(std::string_view text);
std::size_t UTF16_Length(std::string_view text);

// --- UTF-32

std::string From_UTF32(std::u32string_view text);
std::string From_UTF32_Char(char32_t code_point);
std::u32string To_UTF32(std::string_view text);

// --- parts of texts. Positions count from 1, unless a `Text` has its own. A position outside the text is a range error.

char Element(std::string_view text, std::int64_t position);

// Returns the bytes from `low` to `high`, which keep their positions. The result is empty when `low` is above `high`.
Text Slice(const Text& text, std::int64_t low, std::int64_t high);

// Returns the text with another one inserted before a position. This may also be the position directly after the text.
std::string Insert(std::string_view text, std::int64_t before, std::string_view inserted);

// Returns both texts together. The result has the first position of the left text, or of the right one if the left one is
// empty.
Text Concat(const Text& left, const Text& right);

// Returns the text in a buffer up to its first NUL, or the whole buffer if there is none.
std::string From_C_String(std::string_view buffer);

// --- positions at which a text can be cut without splitting a character. The text may begin and end inside a character.
// Positions are those of the `Text`.

// Returns the first position from `from` on at which a character begins, or the position after the text if there is none.
std::int64_t Next_Char_Start(const Text& text, std::int64_t from);

// Returns the last position up to `position` at which a complete character ends, or 0 if there is none.
std::int64_t Last_Whole_Char_End(const Text& text, std::int64_t position);

// Returns as many whole characters from the start of the text as fit into `maximum` bytes. The rest is not decoded.
std::string Cut_To_Length(std::string_view text, std::size_t maximum);

} // namespace krvu::sfutf8
