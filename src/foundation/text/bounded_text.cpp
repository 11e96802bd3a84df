#include "foundation/text/bounded_text.h"

#include <algorithm>
#include <string>

#include "base/errors.h"
#include "base/root_stream.h"
#include "foundation/text/letters/utf8.h"

namespace krvu::sbutf8 {

namespace {

[[noreturn]] void refuse(std::int32_t maximum) {
    throw errors::LENGTH_ERROR("text longer than " + std::to_string(maximum) + " bytes");
}

// Returns the longest end of the text that has at most `maximum` bytes and begins with a whole character. The text is decoded
// from its start.
std::string_view whole_end(std::string_view text, std::size_t maximum) {
    std::size_t start = text.size();
    for (std::size_t offset = 0; offset < text.size(); offset = sfutf8::decode_at(text, offset).next) {
        if (text.size() - offset <= maximum) start = std::min(start, offset);
    }
    return text.substr(start);
}

} // namespace

// Uses `move`, because the text may be a part of this block.
void Block::store(std::string_view text) {
    std::char_traits<char>::move(data, text.data(), text.size());
    shorten(static_cast<std::int32_t>(text.size()));
}

void Block::shorten(std::int32_t new_length) {
    length = new_length;
    std::fill(data + length, data + maximum, '\0');
}

void Block::to_bounded(std::string_view text, Truncation drop) {
    const auto size = static_cast<std::size_t>(maximum);
    if (text.size() <= size) return store(text);
    switch (drop) {
    case Truncation::Right: return store(sfutf8::Cut_To_Length(text, size));
    case Truncation::Left: return store(whole_end(text, size));
    case Truncation::Error: refuse(maximum);
    }
}

void Block::set(std::string_view text, Truncation drop) {
    const auto size = static_cast<std::size_t>(maximum);
    if (text.size() <= size) return store(text);
    switch (drop) {
    case Truncation::Right: return store(text.substr(0, size));
    case Truncation::Left: return store(text.substr(text.size() - size));
    case Truncation::Error: refuse(maximum);
    }
}

void Block::append(std::string_view text, Truncation drop) {
    const auto used = static_cast<std::size_t>(length);
    const std::size_t free = static_cast<std::size_t>(maximum) - used;
    if (text.size() > free) {
        if (drop == Truncation::Error) refuse(maximum);
        if (drop == Truncation::Left) return set(std::string(data, used).append(text), drop);
        text = text.substr(0, free);
    }
    text.copy(data + used, text.size());
    length += static_cast<std::int32_t>(text.size());
}

void Block::replace_element(std::int64_t position, char byte) {
    if (position < 1 || position > length) throw errors::INDEX_ERROR("position outside the text");
    data[position - 1] = byte;
}

void Block::erase(std::int64_t from, std::int64_t through) {
    if (through < from) return;
    if (from < 1 || from > std::int64_t{length} + 1) throw errors::INDEX_ERROR("position outside the text");
    const std::int64_t rest = std::min<std::int64_t>(through, length);
    std::copy(data + rest, data + length, data + from - 1);
    shorten(static_cast<std::int32_t>(from - 1 + length - rest));
}

void put(root_stream::ROOT_STREAM& stream, std::int32_t length, std::string_view block) {
    root_stream::put(stream, length);
    stream.Write({reinterpret_cast<const std::uint8_t*>(block.data()), block.size()});
}

void Block::get(root_stream::ROOT_STREAM& stream) {
    const auto received = root_stream::get<std::int32_t>(stream);
    if (received < 0 || received > maximum) throw errors::RANGE_ERROR("length of a bounded text outside its range");
    root_stream::read_all(stream, {reinterpret_cast<std::uint8_t*>(data), static_cast<std::size_t>(maximum)});
    shorten(received);
}

} // namespace krvu::sbutf8
