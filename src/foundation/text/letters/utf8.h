// UTF-8 text: what is well-formed, single characters, counts, cut points, and the value operations that know positions.
//
// A character has 1 to 6 bytes. Overlong forms, encoded surrogates and values above 0x10FFFF decode to what their bits say:
// stored texts and peers hold them. Three faults exist: a byte that cannot begin a character, a character that the text cuts
// off, and a byte inside a character that is no continuation byte.
//
// Decoding a fault first calls the hook, then raises INVALID_UTFENCODING; nothing is replaced or skipped. Lengths and positions
// count bytes from 1.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8 {

using INVALID_UTFENCODING = errors::Named<"KRVU.SFUTF8.INVALID_UTFENCODING">;

// A reporter of invalid text: gets the text and the position of the fault.
using ErrorHook = void (*)(const Text& text, std::int64_t position);

// Called for every fault that decoding meets; filled once by the console, empty before. It may raise. A thread that is inside
// the reporter does not enter it again, so a reporter may convert the bad text.
void set_error_hook(ErrorHook hook);
ErrorHook Error_Hook();

// --- single characters

// The number of bytes that a code point takes; a range error above 0x7FFFFFFF.
int Encoded_Length(char32_t code_point);

// The number of UTF-16 units that a code point takes.
constexpr int UTF16_Units(char32_t code_point) { return code_point > 0xFFFF ? 2 : 1; }

// Appends the character's bytes.
void Encode_Char(char32_t code_point, std::string& text);

// The offset of the first byte above 7F at or behind `offset`, or the text's length: loops take plain ASCII in one piece.
std::size_t ascii_end(std::string_view text, std::size_t offset);

struct Decoded {
    char32_t code_point;
    std::size_t next; // the offset behind the character
};

// The character at an offset (from 0) inside the text; what the loops over a text use.
Decoded decode_at(std::string_view text, std::size_t offset);

// The same in the text's own positions: `next` is the position behind the character.
struct DecodedChar {
    char32_t code_point;
    std::int64_t next;
};
DecodedChar Decode_Char(const Text& text, std::int64_t position);

// --- validity and counts

// True when the text is well-formed. At the first fault calls `report` once, if given, with the fault's position, and returns
// False. A character with a bad byte inside is reported at that byte, while decoding reports its first.
bool Is_Valid(std::string_view text, ErrorHook report = nullptr);

// The number of characters, and of UTF-16 units that the text needs.
std::size_t Char_Count(std::string_view text);
std::size_t UTF16_Length(std::string_view text);

// --- UTF-32

std::string From_UTF32(std::u32string_view text);
std::string From_UTF32_Char(char32_t code_point);
std::u32string To_UTF32(std::string_view text);

// --- pieces of texts; a position outside the text is a range error. Positions count from 1 at the first byte.

char Element(std::string_view text, std::int64_t position);

// The bytes `low` to `high`, at the positions that they have in `text`; none when `low` is above `high`.
Text Slice(const Text& text, std::int64_t low, std::int64_t high);

// The text with another put before a position, which may stand just behind it.
std::string Insert(std::string_view text, std::int64_t before, std::string_view inserted);

// Both texts, starting where the left one does, or the right one when the left is empty.
Text Concat(const Text& left, const Text& right);

// What a buffer holds before its first NUL; all when it has none.
std::string From_C_String(std::string_view buffer);

// --- cut points that split no character, for texts that begin and end anywhere. Positions are the text's own.

// The first position from `from` on at which a character begins; behind the text when there is none.
std::int64_t Next_Char_Start(const Text& text, std::int64_t from);

// The last position up to `position` at which a whole character ends; 0 when there is none.
std::int64_t Last_Whole_Char_End(const Text& text, std::int64_t position);

// The longest beginning of whole characters that has at most `maximum` bytes. What follows it is not decoded.
std::string Cut_To_Length(std::string_view text, std::size_t maximum);

} // namespace krvu::sfutf8
