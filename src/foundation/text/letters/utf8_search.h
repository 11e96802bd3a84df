// Search, replacement and trimming in UTF-8 texts, and what the first bytes of a file say about its encoding.
//
// Everything here works on bytes: a pattern matches where its bytes occur, and invalid text is no failure. An empty pattern is
// a PATTERN_ERROR. Positions count from 1; 0 is "not found".
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace krvu::sfutf8 {

enum class Direction : std::uint8_t { Forward, Backward };
enum class Trim_End : std::uint8_t { Left, Right, Both };

// The first byte of the first (Forward) or last (Backward) occurrence.
std::int64_t Index(std::string_view text, std::string_view pattern, Direction direction = Direction::Forward);

// The same in the text's own positions.
std::int64_t Index(const std::same_as<Text> auto& text, std::string_view pattern, Direction direction = Direction::Forward) {
    const std::int64_t position = Index(std::string_view(text), pattern, direction);
    return position == 0 ? 0 : position + text.first() - 1;
}

bool Contains(std::string_view text, std::string_view pattern);

// The text with the first or every occurrence replaced, from left to right; what has been put in is not searched.
std::string Replace(std::string_view text, std::string_view pattern, std::string_view replacement, bool all);

// The text without the blanks (20, no other white space) at its ends.
std::string Trim(std::string_view text, Trim_End end = Trim_End::Both);

// The length of the byte-order mark that the bytes begin with, or 0.
std::size_t Has_UTF8_BOM(std::string_view bytes);
std::size_t Has_UTF16BE_BOM(std::string_view bytes);
std::size_t Has_UTF16LE_BOM(std::string_view bytes);

// True when the bytes are UTF-16 of this byte order, with every surrogate in its pair.
bool Is_Valid_UTF16BE(std::string_view bytes);
bool Is_Valid_UTF16LE(std::string_view bytes);

} // namespace krvu::sfutf8
