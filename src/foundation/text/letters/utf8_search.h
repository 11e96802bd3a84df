// Searches, replaces and trims UTF-8 texts, and recognises the encoding of a file by its bytes.
//
// All functions work on bytes, so invalid UTF-8 is not an error. An empty pattern throws a PATTERN_ERROR. Positions count from
// 1; 0 means "not found".
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8 {

enum class Direction : std::uint8_t { Forward, Backward };
enum class Trim_End : std::uint8_t { Left, Right, Both };

// Returns the position of the first (Forward) or last (Backward) occurrence of the pattern.
std::int64_t Index(std::string_view text, std::string_view pattern, Direction direction = Direction::Forward);

// Works in the same way, but returns a position of the `Text`.
std::int64_t Index(const std::same_as<Text> auto& text, std::string_view pattern, Direction direction = Direction::Forward) {
    const std::int64_t position = Index(std::string_view(text), pattern, direction);
    return position == 0 ? 0 : position + text.first() - 1;
}

bool Contains(std::string_view text, std::string_view pattern);

// Replaces the first or every occurrence of the pattern, from left to right. The inserted text is not searched again.
std::string Replace(std::string_view text, std::string_view pattern, std::string_view replacement, bool all);

// Removes the blanks (0x20, no other white space) at the ends of the text.
std::string Trim(std::string_view text, Trim_End end = Trim_End::Both);

// Return the length of the byte-order mark at the start of the bytes, or 0 if there is none.
std::size_t Has_UTF8_BOM(std::string_view bytes);
std::size_t Has_UTF16BE_BOM(std::string_view bytes);
std::size_t Has_UTF16LE_BOM(std::string_view bytes);

// Whether the bytes are valid UTF-16 with this byte order. Every surrogate must have its partner.
bool Is_Valid_UTF16BE(std::string_view bytes);
bool Is_Valid_UTF16LE(std::string_view bytes);

} // namespace krvu::sfutf8
