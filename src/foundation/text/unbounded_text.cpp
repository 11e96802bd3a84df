#include "foundation/text/unbounded_text.h"

#include <algorithm>

#include "base/checked.h"
#include "base/root_stream.h"
#include "foundation/text/letters/utf16.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"

namespace root_stream {

void put(ROOT_STREAM& stream, const std::string& text) {
    const auto last = checked::to<std::int32_t>(text.size());
    put(stream, std::int32_t{1});
    put(stream, last);
    if (!text.empty()) stream.Write({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()});
}

void get(ROOT_STREAM& stream, std::string& text) {
    const auto index = [&stream] {
        const auto received = get<std::int32_t>(stream);
        if (received < 0) throw errors::RANGE_ERROR("position of a text below 0");
        return received;
    };
    const std::int32_t first = index();
    const std::int32_t last = index();
    const std::int32_t length = first > last ? 0 : checked::add(last - first, 1);
    text = read_buffer<std::string>(stream, static_cast<std::size_t>(length));
}

} // namespace root_stream

namespace krvu::suutf8 {

namespace {

// Converts a position to an offset. Throws an INDEX_ERROR for a position outside 1 to `last`.
std::size_t offset_of(std::int64_t position, std::size_t last) {
    if (position < 1 || position > static_cast<std::int64_t>(last)) throw errors::INDEX_ERROR("position outside the text");
    return static_cast<std::size_t>(position - 1);
}

std::string from_utf16(std::string_view bytes, sfutf16::ByteOrder order) {
    sfutf16::ByteReader reader(bytes, order);
    std::string result;
    while (const auto character = sfutf16::Decode_From_Reader(reader)) sfutf8::Encode_Char(*character, result);
    return result;
}

} // namespace

std::string From_UTF16BE(std::string_view bytes) { return from_utf16(bytes, sfutf16::ByteOrder::BE); }

std::string From_UTF16LE(std::string_view bytes) { return from_utf16(bytes, sfutf16::ByteOrder::LE); }

std::string Replicate_UTF32(std::int64_t count, char32_t character) {
    if (count < 0) throw errors::RANGE_ERROR("negative number of characters");
    const std::string bytes = sfutf8::From_UTF32_Char(character);
    std::string result;
    for (; count > 0; --count) result += bytes;
    return result;
}

std::string Head(std::string_view text, std::int64_t count, char32_t pad) {
    if (count < 0) throw errors::RANGE_ERROR("negative number of characters");
    std::u32string characters = sfutf8::To_UTF32(text);
    characters.resize(static_cast<std::size_t>(count), pad);
    return sfutf8::From_UTF32(characters);
}

bool Starts_With(std::string_view text, std::string_view prefix) {
    return text.size() > prefix.size() && text.starts_with(prefix);
}

bool Ends_With(std::string_view text, std::string_view suffix) { return text.size() > suffix.size() && text.ends_with(suffix); }

std::int64_t Index_From(std::string_view text, std::string_view pattern, std::int64_t start, sfutf8::Direction direction) {
    const auto length = static_cast<std::int64_t>(text.size());
    if (length == 0) return 0;
    if (direction == sfutf8::Direction::Backward) {
        if (start > length) throw errors::INDEX_ERROR("position outside the text");
        return sfutf8::Index(text.substr(0, static_cast<std::size_t>(std::max<std::int64_t>(start, 0))), pattern, direction);
    }
    if (start < 1) throw errors::INDEX_ERROR("position outside the text");
    const std::int64_t skipped = std::min(start - 1, length);
    const std::int64_t found = sfutf8::Index(text.substr(static_cast<std::size_t>(skipped)), pattern, direction);
    return found == 0 ? 0 : skipped + found;
}

sfutf8::Text Slice(std::string_view text, std::int64_t low, std::int64_t high) {
    const std::size_t start = offset_of(low, text.size() + 1);
    const std::size_t end = high < low ? start : offset_of(high, text.size()) + 1;
    return {text.substr(start, end - start), checked::to<std::int32_t>(low)};
}

void Replace_Element(std::string& text, std::int64_t position, char byte) { text[offset_of(position, text.size())] = byte; }

void Replace_Slice(std::string& text, std::int64_t low, std::int64_t high, std::string_view by) {
    const std::size_t start = offset_of(low, text.size() + 1);
    text.replace(start, high < low ? 0 : static_cast<std::size_t>(high - low + 1), by);
}

void Delete(std::string& text, std::int64_t from, std::int64_t through) {
    if (through < from) return;
    const std::size_t start = offset_of(from, text.size());
    text.erase(start, offset_of(through, text.size()) - start + 1);
}

} // namespace krvu::suutf8
