#include "foundation/text/sfutf8.h"

#include <array>
#include <atomic>

#include "foundation/checked.h"

namespace krvu::sfutf8 {

namespace {

std::atomic<ErrorHook> error_hook = nullptr;
thread_local bool inside_hook = false;

enum class Fault { none, bad_lead, truncated, bad_continuation };

struct Lead {
    std::uint8_t length; // 0: the byte cannot begin a character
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

// One character read without raising. `next` is the offset behind it, or that of the faulty byte.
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

void tell_hook(const Text& text, std::int64_t position) {
    const ErrorHook hook = error_hook.load(std::memory_order_acquire);
    if (!hook || inside_hook) return;
    struct Inside {
        Inside() { inside_hook = true; }
        ~Inside() { inside_hook = false; }
    } inside;
    hook(text, position);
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

Decoded decode_at(std::string_view text, std::size_t offset) {
    if (offset >= text.size()) throw errors::RANGE_ERROR("position outside the text");
    const Scan found = scan(text, offset);
    if (found.fault == Fault::none) return {found.code_point, found.next};
    tell_hook(Text(text), static_cast<std::int64_t>(offset) + 1);
    raise(found.fault);
}

DecodedChar Decode_Char(const Text& text, std::int64_t position) {
    if (text.first() < 1 || position < text.first() || position > text.last()) {
        throw errors::RANGE_ERROR("position outside the text");
    }
    const Scan found = scan(text, static_cast<std::size_t>(position - text.first()));
    if (found.fault == Fault::none) return {found.code_point, text.first() + static_cast<std::int64_t>(found.next)};
    tell_hook(text, position);
    raise(found.fault);
}

bool Is_Valid(std::string_view text, ErrorHook report) {
    for (std::size_t offset = 0; offset < text.size();) {
        const Scan found = scan(text, offset);
        if (found.fault != Fault::none) {
            if (report) report(Text(text), static_cast<std::int64_t>(found.next) + 1);
            return false;
        }
        offset = found.next;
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

} // namespace krvu::sfutf8
