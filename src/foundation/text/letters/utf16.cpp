#include "foundation/text/letters/utf16.h"

#include <algorithm>
#include <atomic>

#include "base/errors.h"
#include "foundation/text/letters/error_hook.h"

namespace krvu::sfutf16 {

namespace {

std::atomic<ErrorHook> error_hook = nullptr;

sfutf8::Decoded decode_at(std::u16string_view text, std::size_t offset) {
    const char16_t unit = text[offset];
    if (!is_high_surrogate(unit)) return {unit, offset + 1};
    if (offset + 1 < text.size() && is_low_surrogate(text[offset + 1])) {
        return {join_surrogates(unit, text[offset + 1]), offset + 2};
    }
    report_once(Error_Hook(), text, static_cast<std::int64_t>(offset) + 1);
    return {unit, offset + 1};
}

// Writes the units of a character and returns the position after them.
char16_t* put_units(char32_t code_point, char16_t* place) {
    if (code_point <= 0xFFFF) {
        *place++ = static_cast<char16_t>(code_point);
        return place;
    }
    const char32_t offset = code_point - 0x10000;
    *place++ = static_cast<char16_t>(0xD800 | (offset >> 10 & 0x3FF));
    *place++ = static_cast<char16_t>(0xDC00 | (offset & 0x3FF));
    return place;
}

} // namespace

void set_error_hook(ErrorHook hook) { error_hook.store(hook, std::memory_order_release); }
ErrorHook Error_Hook() { return error_hook.load(std::memory_order_acquire); }

sfutf8::DecodedChar Decode_Char(std::u16string_view text, std::int64_t position) {
    if (position < 1 || position > std::ssize(text)) throw errors::RANGE_ERROR("position outside the text");
    const sfutf8::Decoded decoded = decode_at(text, static_cast<std::size_t>(position - 1));
    return {decoded.code_point, static_cast<std::int64_t>(decoded.next) + 1};
}

std::u16string From_UTF8(std::string_view text) {
    std::u16string result(text.size(), u'\0'); // UTF-16 never needs more units than UTF-8 needs bytes
    char16_t* place = result.data();
    for (std::size_t offset = 0; offset < text.size();) {
        const std::size_t end = sfutf8::ascii_end(text, offset);
        place = std::copy(text.begin() + offset, text.begin() + end, place);
        if (end == text.size()) break;
        const sfutf8::Decoded decoded = sfutf8::decode_at(text, end);
        place = put_units(decoded.code_point, place);
        offset = decoded.next;
    }
    result.resize(static_cast<std::size_t>(place - result.data()));
    return result;
}

std::string To_UTF8(std::u16string_view text) {
    const auto is_ascii = [](char16_t unit) { return unit < 0x80; };
    std::string result;
    result.reserve(text.size());
    for (std::size_t offset = 0; offset < text.size();) {
        const auto start = text.begin() + offset;
        const auto length = static_cast<std::size_t>(std::find_if_not(start, text.end(), is_ascii) - start);
        const std::size_t written = result.size();
        result.resize(written + length);
        std::transform(start, start + length, result.begin() + written, [](char16_t unit) { return static_cast<char>(unit); });
        offset += length;
        if (offset == text.size()) break;
        const sfutf8::Decoded decoded = decode_at(text, offset);
        sfutf8::Encode_Char(decoded.code_point, result);
        offset = decoded.next;
    }
    return result;
}

std::string To_UTF8_Until_NUL(std::u16string_view text) { return To_UTF8(text.substr(0, text.find(u'\0'))); }

std::size_t UTF8_Length(std::u16string_view text) {
    std::size_t length = 0;
    for (std::size_t offset = 0; offset < text.size();) {
        const sfutf8::Decoded decoded = decode_at(text, offset);
        length += static_cast<std::size_t>(sfutf8::Encoded_Length(decoded.code_point));
        offset = decoded.next;
    }
    return length;
}

std::size_t Encode_Into(std::u16string_view text, std::span<char> buffer) {
    const std::string utf8 = To_UTF8(text);
    if (utf8.size() > buffer.size()) throw errors::RANGE_ERROR("text longer than its buffer");
    std::ranges::copy(utf8, buffer.begin());
    return utf8.size();
}

READ_RESULT ByteReader::operator()() {
    if (at_end()) return std::nullopt;
    const auto first = static_cast<std::uint8_t>(rest_[0]);
    const auto second = static_cast<std::uint8_t>(rest_[1]);
    rest_.remove_prefix(2);
    return static_cast<char16_t>(order_ == ByteOrder::BE ? first << 8 | second : second << 8 | first);
}

void utils::Copy_UTF8_To_WCHAR_Buffer(std::span<char16_t> buffer, std::string_view text) {
    if (buffer.empty()) return;
    const std::u16string units = From_UTF8(text);
    const std::size_t length = std::min(units.size(), buffer.size() - 1);
    std::copy_n(units.begin(), length, buffer.begin());
    buffer[length] = 0;
}

std::size_t utils::Store_UTF32_In_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text) {
    std::size_t stored = 0;
    for (const char32_t code_point : text) {
        const std::size_t units = code_point <= 0xFFFF ? 1 : 2;
        if (units > buffer.size() - stored) break;
        put_units(code_point, &buffer[stored]);
        stored += units;
    }
    return stored;
}

void utils::Copy_UTF32_To_WCHAR_Buffer(std::span<char16_t> buffer, std::u32string_view text) {
    if (buffer.empty()) return;
    buffer[Store_UTF32_In_WCHAR_Buffer(buffer.first(buffer.size() - 1), text)] = 0;
}

} // namespace krvu::sfutf16
