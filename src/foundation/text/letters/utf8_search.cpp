#include "foundation/text/letters/utf8_search.h"

#include <algorithm>

#include "base/errors.h"
#include "foundation/text/letters/utf16.h"

namespace krvu::sfutf8 {

namespace {

constexpr auto npos = std::string_view::npos;

void check(std::string_view pattern) {
    if (pattern.empty()) throw errors::PATTERN_ERROR("empty search pattern");
}

std::size_t mark_length(std::string_view bytes, std::string_view mark) { return bytes.starts_with(mark) ? mark.size() : 0; }

bool is_valid_utf16(std::string_view bytes, sfutf16::ByteOrder order) {
    if (bytes.size() % 2 != 0) return false;
    sfutf16::ByteReader read(bytes, order);
    while (!read.at_end()) {
        if (!sfutf16::Decode_From_Reader(read)) return false;
    }
    return true;
}

} // namespace

std::int64_t Index(std::string_view text, std::string_view pattern, Direction direction) {
    check(pattern);
    const std::size_t found = direction == Direction::Forward ? text.find(pattern) : text.rfind(pattern);
    return found == npos ? 0 : static_cast<std::int64_t>(found) + 1;
}

bool Contains(std::string_view text, std::string_view pattern) { return Index(text, pattern) != 0; }

std::string Replace(std::string_view text, std::string_view pattern, std::string_view replacement, bool all) {
    check(pattern);
    std::string result;
    std::size_t done = 0;
    for (std::size_t found = text.find(pattern); found != npos; found = all ? text.find(pattern, done) : npos) {
        result.append(text, done, found - done).append(replacement);
        done = found + pattern.size();
    }
    return result.append(text, done);
}

std::string Trim(std::string_view text, Trim_End end) {
    if (end != Trim_End::Right) text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    if (end != Trim_End::Left) text = text.substr(0, text.find_last_not_of(' ') + 1);
    return std::string(text);
}

std::size_t Has_UTF8_BOM(std::string_view bytes) { return mark_length(bytes, "\xEF\xBB\xBF"); }
std::size_t Has_UTF16BE_BOM(std::string_view bytes) { return mark_length(bytes, "\xFE\xFF"); }
std::size_t Has_UTF16LE_BOM(std::string_view bytes) { return mark_length(bytes, "\xFF\xFE"); }

bool Is_Valid_UTF16BE(std::string_view bytes) { return is_valid_utf16(bytes, sfutf16::ByteOrder::BE); }
bool Is_Valid_UTF16LE(std::string_view bytes) { return is_valid_utf16(bytes, sfutf16::ByteOrder::LE); }

} // namespace krvu::sfutf8
