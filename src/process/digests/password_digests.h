// Digests of passwords, and the scrambled form in which the system stores one. Neither protects it from an attacker.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "foundation/text/bounded_text.h"
#include "process/digests/ciphers.h"

namespace passutil {

using krvu::sbutf8::BOUNDED_20;
using krvu::sbutf8::BOUNDED_64;
using security::crypt::md5::TDIGEST;

using MALFORMED = errors::Named<"PASSUTIL.MALFORMED">;

// 32 lower-case digits.
std::string To_Hex(const TDIGEST& digest);
// MALFORMED for anything but 32 digits, of either letter case.
TDIGEST From_Hex(std::string_view text);

// Two MD5 digests, each of the value's eight bytes and one text. The letter case of the first text does not count.
std::array<std::uint8_t, 32> Hash_Pair(std::uint64_t value, std::string_view first, std::string_view second);
// The MD5 digest of both texts.
std::string Hash_Hex(std::string_view first, std::string_view second);

// The key is usually the user's name; its first two bytes count, and an empty one is a range error. So do the settings
// PasswordAddend, PasswordStep and PasswordZero, which must be the same in the whole system.
using Scrambled = std::array<std::uint8_t, 21>;
Scrambled Scramble(const BOUNDED_64& key, const BOUNDED_20& password);
// Bytes that are no UTF-8 are read as Windows-1250; by the second operation all are. What then does not fit is cut off.
BOUNDED_20 Unscramble(const BOUNDED_64& key, const Scrambled& scrambled);
BOUNDED_20 Unscramble_1250(const BOUNDED_64& key, const Scrambled& scrambled);

} // namespace passutil
