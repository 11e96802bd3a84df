#include "process/digests/password_digests.h"

#include <algorithm>

#include "foundation/text/letters/case_map.h"
#include "foundation/text/letters/code_pages.h"
#include "foundation/text/letters/utf8.h"
#include "process/settings/settings.h"
#include "process/texts/text_fields.h"

namespace passutil {

namespace md5 = security::crypt::md5;
namespace sfutf8 = krvu::sfutf8;

namespace {

TDIGEST digest_of(std::string_view first, std::string_view second) {
    auto context = md5::Init();
    md5::Update(context, first);
    md5::Update(context, second);
    return md5::Final(context);
}

std::uint8_t setting(const char* name, std::uint8_t usual) {
    return static_cast<std::uint8_t>(registrykey::Read_DWORD(registrykey::Base_Key() + name, usual));
}

std::uint8_t latin1_capital(std::uint8_t letter) {
    const bool small = (letter >= 'a' && letter <= 'z') || (letter >= 0xE0 && letter <= 0xFE && letter != 0xF7);
    return small ? static_cast<std::uint8_t>(letter - 0x20) : letter;
}

// Scrambles the bytes. Calling it again with the same key restores them.
Scrambled with_running_byte(std::string_view key, Scrambled bytes) {
    if (key.empty()) throw errors::RANGE_ERROR("an empty key");
    constexpr std::uint8_t usual_zero = 113;
    const std::uint8_t addend = setting("PasswordAddend", 37);
    const std::uint8_t zero = setting("PasswordZero", usual_zero);
    const auto derived = [&](char letter) {
        const auto sum = static_cast<std::uint8_t>(latin1_capital(static_cast<std::uint8_t>(letter)) + addend);
        return sum != 0 ? sum : zero != 0 ? zero : usual_zero;
    };
    const std::uint8_t step = key.size() > 1 ? derived(key[1]) : setting("PasswordStep", 11);
    std::uint8_t running = derived(key[0]);
    for (std::uint8_t& byte : bytes) {
        byte ^= running;
        running += step;
    }
    return bytes;
}

std::string clear_bytes(const BOUNDED_64& key, const Scrambled& scrambled) {
    const Scrambled bytes = with_running_byte(key, scrambled);
    return {bytes.begin(), std::find(bytes.begin(), bytes.end() - 1, 0)};
}

BOUNDED_20 from_1250(std::string_view bytes) {
    return BOUNDED_20(sfutf8::From_Encoded(bytes, charencoding::ENCODING::WINDOWS_1250), krvu::sbutf8::Truncation::Right);
}

} // namespace

std::string To_Hex(const TDIGEST& digest) { return sfutf8::utils::To_Lower(strutils::Buffer_To_Hex(digest)); }

TDIGEST From_Hex(std::string_view text) {
    TDIGEST digest{};
    const auto bytes = strutils::HEXTOTBUFF(text);
    if (text.size() != 2 * digest.size() || bytes.size() != digest.size()) throw MALFORMED();
    std::ranges::copy(bytes, digest.begin());
    return digest;
}

std::array<std::uint8_t, 32> Hash_Pair(std::uint64_t value, std::string_view first, std::string_view second) {
    std::string salt;
    for (int shift = 0; shift < 64; shift += 8) salt += static_cast<char>(value >> shift);
    std::array<std::uint8_t, 32> pair{};
    const auto middle = std::ranges::copy(digest_of(salt, sfutf8::utils::To_Upper(first)), pair.begin()).out;
    std::ranges::copy(digest_of(salt, second), middle);
    return pair;
}

std::string Hash_Hex(std::string_view first, std::string_view second) { return To_Hex(digest_of(first, second)); }

Scrambled Scramble(const BOUNDED_64& key, const BOUNDED_20& password) {
    Scrambled bytes{};
    std::ranges::copy(std::string_view(password), bytes.begin());
    return with_running_byte(key, bytes);
}

BOUNDED_20 Unscramble(const BOUNDED_64& key, const Scrambled& scrambled) {
    const std::string bytes = clear_bytes(key, scrambled);
    return sfutf8::Is_Valid(bytes) ? BOUNDED_20(bytes) : from_1250(bytes);
}

BOUNDED_20 Unscramble_1250(const BOUNDED_64& key, const Scrambled& scrambled) { return from_1250(clear_bytes(key, scrambled)); }

} // namespace passutil
