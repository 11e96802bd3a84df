#include "foundation/text/letters/utf8.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <iterator>

#include "base/checked.h"
#include "foundation/text/letters/error_hook.h"
#include "foundation/text/numbers/number_texts.h"

namespace krvu::sfutf8 {

namespace {

std::atomic<ErrorHook> error_hook = nullptr;

enum class Fault { none, bad_lead, truncated, bad_continuation };

struct Lead {
    std::uint8_t length; // 0 when the byte cannot begin a character
    std::uint8_t bits;
};

constexpr Lead classify(std::uint8_t byte) {
    if (byte < 0x80) return {1, byte};
    if ((byte & 0xE0) == 0xC0) return {2, static_cast<std::uint8_t>(byte & 0x1F)};
    if ((byte & 0xF0) == 0xE0) return {3, static_cast<std::uint8_t>(byte & 0x0F)};
    if ((byte & 0xF8) == 0xF0) return {4, static_cast<std::uint8_t>(byte & 0x07)};
    if ((byte & 0xFC) == 0xF8) return {5, static_cast<std::uint8_t>(byte & 0x03)};
    if ((byte & 0xFE) == 0xFC) return {6, static_cast<std::uint8_t>(byte & 0x01)};
    return {0, 0};
}

// The result of reading one character without throwing. `next` is the offset after the character, or the offset of the invalid
// byte.
struct Scan {
    Fault fault;
    char32_t code_point;
    std::size_t next;
};

Scan scan(std::string_view text, std::size_t offset) {
    const Lead lead = classify(static_cast<std::uint8_t>(text[offset]));
    if (lead.length == 0) return {Fault::bad_lead, 0, offset};
    if (lead.length > text.size() - offset) return {Fault::truncated, 0, offset};
    char32_t value = lead.bits;
    for (std::size_t i = offset + 1; i < offset + lead.length; ++i) {
        const auto byte = static_cast<std::uint8_t>(text[i]);
        if ((byte & 0xC0) != 0x80) return {Fault::bad_continuation, 0, i};
        value = value << 6 | (byte & 0x3F);
    }
    return {Fault::none, value, offset + lead.length};
}

[[noreturn]] void raise(Fault fault) {
    switch (fault) {
    case Fault::bad_lead: throw INVALID_UTFENCODING("krvu-sfutf8:380");
    case Fault::truncated: throw INVALID_UTFENCODING("krvu-sfutf8:387");
    default: throw INVALID_UTFENCODING("krvu-sfutf8:396");
    }
}

} // namespace

void set_error_hook(ErrorHook hook) { error_hook.store(hook, std::memory_order_release); }
ErrorHook Error_Hook() { return error_hook.load(std::memory_order_acquire); }

int Encoded_Length(char32_t code_point) {
    if (code_point < 0x80) return 1;
    if (code_point < 0x800) return 2;
    if (code_point < 0x10000) return 3;
    if (code_point < 0x200000) return 4;
    if (code_point < 0x4000000) return 5;
    if (code_point <= 0x7FFFFFFF) return 6;
    throw errors::RANGE_ERROR("code point above 7FFFFFFF");
}

void Encode_Char(char32_t code_point, std::string& text) {
    if (code_point < 0x80) {
        text.push_back(static_cast<char>(code_point));
        return;
    }
    constexpr std::array<std::uint8_t, 7> markers{0, 0, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC};
    const auto length = static_cast<std::size_t>(Encoded_Length(code_point));
    std::array<char, 6> bytes;
    for (std::size_t i = length - 1; i > 0; --i) {
        bytes[i] = static_cast<char>(0x80 | (code_point & 0x3F));
        code_point >>= 6;
    }
    bytes[0] = static_cast<char>(markers[length] | code_point);
    text.append(bytes.data(), length);
}

std::size_t ascii_end(std::string_view text, std::size_t offset) {
    constexpr std::uint64_t top_bits = 0x8080808080808080;
    for (std::uint64_t word; offset + sizeof word <= text.size(); offset += sizeof word) {
        std::memcpy(&word, text.data() + offset, sizeof word);
        if (word & top_bits) break;
    }
    while (offset < text.size() && static_cast<std::uint8_t>(text[offset]) < 0x80) ++offset;
    return offset;
}

Decoded decode_at(std::string_view text, std::size_t offset) {
    if (offset >= text.size()) throw errors::RANGE_ERROR("position outside the text");
    const Scan found = scan(text, offset);
    if (found.fault == Fault::none) return {found.code_point, found.next};
    report_once(Error_Hook(), Text(text), static_cast<std::int64_t>(offset) + 1);
    raise(found.fault);
}

DecodedChar Decode_Char(const Text& text, std::int64_t position) {
    if (position < text.first() || position > text.last()) {
        throw errors::RANGE_ERROR("position outside the text");
    }
    const Scan found = scan(text, static_cast<std::size_t>(position - text.first()));
    if (found.fault == Fault::none) return {found.code_point, text.first() + static_cast<std::int64_t>(found.next)};
    report_once(Error_Hook(), text, position);
    raise(found.fault);
}

bool Is_Valid(std::string_view text, ErrorHook report) {
    for (std::size_t offset = ascii_end(text, 0); offset < text.size();) {
        const Scan found = scan(text, offset);
        if (found.fault != Fault::none) {
            report_once(report, Text(text), static_cast<std::int64_t>(found.next) + 1);
            return false;
        }
        offset = ascii_end(text, found.next);
    }
    return true;
}

std::size_t Char_Count(std::string_view text) {
    std::size_t count = 0;
    for (std::size_t offset = 0; offset < text.size(); ++count) offset = decode_at(text, offset).next;
    return count;
}

std::size_t UTF16_Length(std::string_view text) {
    std::size_t units = 0;
    for (std::size_t offset = 0; offset < text.size();) {
        const Decoded decoded = decode_at(text, offset);
        units += static_cast<std::size_t>(UTF16_Units(decoded.code_point));
        offset = decoded.next;
    }
    return units;
}

std::string From_UTF32(std::u32string_view text) {
    std::string result;
    result.reserve(text.size());
    for (const char32_t code_point : text) Encode_Char(code_point, result);
    return result;
}

std::string From_UTF32_Char(char32_t code_point) {
    std::string result;
    Encode_Char(code_point, result);
    return result;
}

std::u32string To_UTF32(std::string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (std::size_t offset = 0; offset < text.size();) {
        const Decoded decoded = decode_at(text, offset);
        result.push_back(decoded.code_point);
        offset = decoded.next;
    }
    return result;
}

char Element(std::string_view text, std::int64_t position) {
    if (position < 1 || position > std::ssize(text)) throw errors::RANGE_ERROR("position outside the text");
    return text[static_cast<std::size_t>(position - 1)];
}

Text Slice(const Text& text, std::int64_t low, std::int64_t high) {
    if (low < 1 || (low <= high && high > std::ssize(text.bytes()))) throw errors::RANGE_ERROR("slice outside the text");
    const auto first = checked::to<std::int32_t>(checked::add(low, text.first() - 1));
    if (low > high) return {"", first};
    return {text.bytes().substr(static_cast<std::size_t>(low - 1), static_cast<std::size_t>(high - low + 1)), first};
}

std::string Insert(std::string_view text, std::int64_t before, std::string_view inserted) {
    if (before < 1 || before > std::ssize(text) + 1) throw errors::RANGE_ERROR("position outside the text");
    return std::string(text).insert(static_cast<std::size_t>(before - 1), inserted);
}

Text Concat(const Text& left, const Text& right) {
    if (left.bytes().empty()) return right;
    return {left.bytes() + right.bytes(), left.first()};
}

std::string From_C_String(std::string_view buffer) { return std::string(com_lib::From_C_Buffer(buffer)); }

std::int64_t Next_Char_Start(const Text& text, std::int64_t from) {
    if (from > text.last()) return text.last() + 1;
    if (from < text.first()) throw errors::RANGE_ERROR("position outside the text");
    const auto begins_char = [](char byte) {
        const std::uint8_t length = classify(static_cast<std::uint8_t>(byte)).length;
        return length >= 1 && length <= 4;
    };
    const auto start = std::find_if(text.bytes().begin() + (from - text.first()), text.bytes().end(), begins_char);
    return text.first() + (start - text.bytes().begin());
}

std::int64_t Last_Whole_Char_End(const Text& text, std::int64_t position) {
    if (position < text.first()) return 0;
    if (position > text.last()) throw errors::RANGE_ERROR("position outside the text");
    for (std::int64_t i = position; i >= text.first(); --i) {
        const auto byte = static_cast<std::uint8_t>(text.bytes()[static_cast<std::size_t>(i - text.first())]);
        const std::uint8_t length = classify(byte).length;
        if (length == 1) return i;
        if (length >= 2 && length <= 4) return position - i == length - 1 ? position : i - 1;
    }
    return 0;
}

std::string Cut_To_Length(std::string_view text, std::size_t maximum) {
    std::size_t end = 0;
    while (end < text.size()) {
        const std::size_t next = decode_at(text, end).next;
        if (next > maximum) break;
        end = next;
        if (end == maximum) break;
    }
    return std::string(text.substr(0, end));
}

} // namespace krvu::sfutf8
