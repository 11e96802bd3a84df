// Operations on `std::string` that records and messages need in addition to those of the standard library.
//
// In a stream, a text consists of the position of its first byte, the position of its last byte, and the bytes. This program
// always writes 1 as the first position. The bytes are not checked:
//
//     text = first:int32 last:int32 byte*        -- last - first + 1 bytes, none when first > last
//
// Positions count bytes from 1. A position outside the text is a range error, which leaves the text unchanged.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// All records include this header, so it includes as little as possible. To call `Slice`, also include positioned_text.h; to
// call `Index_From`, also include utf8_search.h.
namespace krvu::sfutf8 {
class Text;
enum class Direction : std::uint8_t;
} // namespace krvu::sfutf8

namespace root_stream {

class ROOT_STREAM;

void put(ROOT_STREAM& stream, const std::string& text);
// After an error, `text` is unchanged. Memory is allocated only as the bytes arrive, whatever length the stream announces.
void get(ROOT_STREAM& stream, std::string& text);

} // namespace root_stream

namespace krvu::suutf8 {

// --- characters

// Convert UTF-16 bytes with the most (BE) or least (LE) significant byte first. The conversion ends at the first surrogate
// without its partner, but not at a NUL. An odd last byte is ignored.
std::string From_UTF16BE(std::string_view bytes);
std::string From_UTF16LE(std::string_view bytes);

std::string Replicate_UTF32(std::int64_t count, char32_t character);
// Returns the first `count` characters. A shorter text is filled up with `pad`.
std::string Head(std::string_view text, std::int64_t count, char32_t pad);

// --- tests and search

// Both return False when the texts are equal, unlike `std::string_view::starts_with`.
bool Starts_With(std::string_view text, std::string_view prefix);
bool Ends_With(std::string_view text, std::string_view suffix);

// Works like `sfutf8::Index`, but searches only from `start` to the end (Forward) or from 1 to `start` (Backward). The result
// is always 0 for an empty text.
std::int64_t Index_From(std::string_view text, std::string_view pattern, std::int64_t start, sfutf8::Direction direction);

// --- pieces and edits

// Returns the bytes from `low` to `high`, which keep their positions. The result is empty when `high` is below `low`. In this
// case, `low` may be the position directly after the text.
sfutf8::Text Slice(std::string_view text, std::int64_t low, std::int64_t high);

void Replace_Element(std::string& text, std::int64_t position, char byte);
// Replaces the bytes from `low` to `high`, or to the end of the text if that comes first, with `by`. If `high` is below `low`,
// `by` is inserted before `low`.
void Replace_Slice(std::string& text, std::int64_t low, std::int64_t high, std::string_view by);
void Delete(std::string& text, std::int64_t from, std::int64_t through);

} // namespace krvu::suutf8
