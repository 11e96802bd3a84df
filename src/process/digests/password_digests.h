// Digests of passwords, and the scrambled form in which the system stores a password. Neither of them protects the password
// from an attacker.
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

// Returns 32 hexadecimal digits in lower case.
std::string To_Hex(const TDIGEST& digest);
// Throws MALFORMED unless the text consists of 32 hexadecimal digits in upper or lower case.
TDIGEST From_Hex(std::string_view text);

// Returns two MD5 digests, one for each text. Each one is the digest of the eight bytes of `value` and the text. The letter
// case of the first text is ignored.
std::array<std::uint8_t, 32> Hash_Pair(std::uint64_t value, std::string_view first, std::string_view second);
// The MD5 digest of both texts together.
std::string Hash_Hex(std::string_view first, std::string_view second);

// The key is usually the name of the user. Only its first two bytes are used; an empty key throws a range error. The result
// also depends on the settings PasswordAddend, PasswordStep and PasswordZero, which must be the same in the whole system.
using Scrambled = std::array<std::uint8_t, 21>;
Scrambled Scramble(const BOUNDED_64& key, const BOUNDED_20& password);
// Both return the password. `Unscramble` reads it as UTF-8, or as Windows-1250 if it is not valid UTF-8. `Unscramble_1250`
// always reads it as Windows-1250. If the result is too long, it is cut off.
BOUNDED_20 Unscramble(const BOUNDED_64& key, const Scrambled& scrambled);
BOUNDED_20 Unscramble_1250(const BOUNDED_64& key, const Scrambled& scrambled);

} // namespace passutil
