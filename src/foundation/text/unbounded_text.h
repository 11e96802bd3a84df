// Unbounded texts: what `std::string` lacks to be the text of records and messages.
//
// In a stream a text is the position of its first byte (always 1 from this program), that of its last, and the bytes, which
// nobody checks:
//
//     text = first:int32 last:int32 byte*        -- last - first + 1 bytes, none when first > last
//
// Positions count bytes from 1; one outside the text is a range error, which leaves the text as it was.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// All records include this header, so it stays light: `Slice` needs positioned_text.h besides, `Index_From` needs
// utf8_search.h.
namespace krvu::sfutf8 {
class Text;
enum class Direction : std::uint8_t;
} // namespace krvu::sfutf8

namespace root_stream {

class ROOT_STREAM;

void put(ROOT_STREAM& stream, const std::string& text);
// A failure leaves `text` as it was. Memory grows with the bytes that arrive, whatever length the stream announces.
void get(ROOT_STREAM& stream, std::string& text);

} // namespace root_stream

namespace krvu::suutf8 {

// --- characters

// The characters of 16-bit units, most (BE) or least (LE) significant byte first. A unit 0 is a character; the first surrogate
// without its partner ends the text. An odd last byte is ignored.
std::string From_UTF16BE(std::string_view bytes);
std::string From_UTF16LE(std::string_view bytes);

std::string Replicate_UTF32(std::int64_t count, char32_t character);
// The first `count` characters, filled up with `pad`.
std::string Head(std::string_view text, std::int64_t count, char32_t pad);

// --- tests and search

// Unlike `std::string_view::starts_with` both are false for an equal text.
bool Starts_With(std::string_view text, std::string_view prefix);
bool Ends_With(std::string_view text, std::string_view suffix);

// As `sfutf8::Index`, in the part from `start` to the end (Forward) or from 1 to `start` (Backward). In an empty text nothing
// is found.
std::int64_t Index_From(std::string_view text, std::string_view pattern, std::int64_t start, sfutf8::Direction direction);

// --- pieces and edits

// The bytes `low` to `high`, at the positions that they have in `text`; none when `high` is below `low`, which may stand just
// behind the text.
sfutf8::Text Slice(std::string_view text, std::int64_t low, std::int64_t high);

void Replace_Element(std::string& text, std::int64_t position, char byte);
// Puts `by` in the place of the bytes `low` to `high`, as far as the text has them, or before `low` when `high` is below it.
void Replace_Slice(std::string& text, std::int64_t low, std::int64_t high, std::string_view by);
void Delete(std::string& text, std::int64_t from, std::int64_t through);

} // namespace krvu::suutf8
