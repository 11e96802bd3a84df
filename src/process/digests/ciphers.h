// MD5 digests and the RC2 block cipher. Other processes of the system and stored data use them.
//
// Both are insecure. They can detect that data have changed, and make a text unreadable at first sight, but they do not protect
// against an attacker. Only one thread at a time can use a context.
#pragma once

#include <openssl/md5.h>
#include <openssl/rc2.h>

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "base/errors.h"

namespace security::crypt::md5 {

using TMD5_CONTEXT = MD5_CTX;
using TDIGEST = std::array<std::uint8_t, 16>;

TDIGEST Digest(std::span<const std::uint8_t> data);

TMD5_CONTEXT Init();
void Update_Buffer(TMD5_CONTEXT& context, std::span<const std::uint8_t> data);
void Update(TMD5_CONTEXT& context, std::string_view bytes);
// Returns the digest and clears the context. Call `Init` before the next digest.
TDIGEST Final(TMD5_CONTEXT& context);

} // namespace security::crypt::md5

namespace security::crypt::rc2 {

using TBLOCK = std::array<std::uint8_t, 8>;

struct TRC2CONTEXT {
    TBLOCK initial_vector{};
    TBLOCK chaining{}; // the state that the modes pass from block to block; at first the initial vector
    RC2_KEY expanded_key{};
};

using RC2_INVALID_KEY_LENGTH = errors::Named<"SECURITY.CRYPT.RC2.RC2INIT.RC2_INVALID_KEY_LENGTH">;

// Initialises the context with a key of 1 to 128 bytes and an effective key length of 1024 bits. For any other length, it
// throws and leaves the context unchanged.
void RC2INIT(TRC2CONTEXT& context, std::span<const std::uint8_t> key, const TBLOCK& initial_vector = {});

// Single blocks, without chaining.
TBLOCK Encrypt_Block(TRC2CONTEXT& context, const TBLOCK& block);
TBLOCK Decrypt_Block(TRC2CONTEXT& context, const TBLOCK& block);

// Cipher block chaining.
TBLOCK CBC_Encrypt(TRC2CONTEXT& context, const TBLOCK& block);
TBLOCK CBC_Decrypt(TRC2CONTEXT& context, const TBLOCK& block);

// Output feedback. Encrypting the result again gives the original text.
TBLOCK OFB_Encrypt(TRC2CONTEXT& context, const TBLOCK& block);
inline TBLOCK OFB_Decrypt(TRC2CONTEXT& context, const TBLOCK& block) { return OFB_Encrypt(context, block); }

// Cipher feedback with 8 bits. Changes the bytes in place.
void CFB_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);
void CFB_Decrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);

// Counter mode. Changes the bytes in place. For each byte, one block is encrypted, and only its first byte is used.
void CTR_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);
inline void CTR_Decrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes) { CTR_Encrypt(context, bytes); }

// Sets the state back to the initial vector.
void Reset(TRC2CONTEXT& context);
// Overwrites the key in memory.
void Clear(TRC2CONTEXT& context);

// Returns true if the cipher gives the correct result for a known key and text.
bool Self_Test();

} // namespace security::crypt::rc2

namespace security::crypt::multicrypto {

// The key of the cipher is the MD5 digest of these 64 bytes.
using TKEYBLOCK = std::span<const std::uint8_t, 64>;

// Encrypts the text. The last block is filled with zero bytes. The result consists of groups of eight hexadecimal digits:
// "A143AC8B-EE52CF3A".
std::string Encrypt(std::string_view text, TKEYBLOCK key_block);
// Returns the text, including the zero bytes that were added to fill its last block. The letter case and every "-" are ignored.
// If there is any other character, the result is empty.
std::string Decrypt(std::string_view text, TKEYBLOCK key_block);

// `Hex_Digit` returns '0' for a value above 15, and `Hex_Value` returns 0 for a character that is not a hexadecimal digit.
char Hex_Digit(std::uint8_t value);
std::uint8_t Hex_Value(char digit);

} // namespace security::crypt::multicrypto
