// MD5 digests and the RC2 block cipher, as other processes of the system and stored data use them.
//
// Both are broken: they tell whether data has changed, and hide a text from a glance, but protect nothing from an attacker.
// A context belongs to one thread at a time.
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
// Clears the context; a further digest begins with `Init`.
TDIGEST Final(TMD5_CONTEXT& context);

} // namespace security::crypt::md5

namespace security::crypt::rc2 {

using TBLOCK = std::array<std::uint8_t, 8>;

struct TRC2CONTEXT {
    TBLOCK initial_vector{};
    TBLOCK chaining{}; // what the modes carry from block to block; starts as the initial vector
    RC2_KEY expanded_key{};
};

using RC2_INVALID_KEY_LENGTH = errors::Named<"SECURITY.CRYPT.RC2.RC2INIT.RC2_INVALID_KEY_LENGTH">;

// Sets the context up with a key of 1 to 128 bytes, at an effective length of 1024 bits. Another length leaves it as it was.
void RC2INIT(TRC2CONTEXT& context, std::span<const std::uint8_t> key, const TBLOCK& initial_vector = {});

// Single blocks, without chaining.
TBLOCK Encrypt_Block(TRC2CONTEXT& context, const TBLOCK& block);
TBLOCK Decrypt_Block(TRC2CONTEXT& context, const TBLOCK& block);

// Cipher block chaining.
TBLOCK CBC_Encrypt(TRC2CONTEXT& context, const TBLOCK& block);
TBLOCK CBC_Decrypt(TRC2CONTEXT& context, const TBLOCK& block);

// Output feedback; encrypting twice gives the text back.
TBLOCK OFB_Encrypt(TRC2CONTEXT& context, const TBLOCK& block);
inline TBLOCK OFB_Decrypt(TRC2CONTEXT& context, const TBLOCK& block) { return OFB_Encrypt(context, block); }

// Cipher feedback by 8 bits, in place.
void CFB_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);
void CFB_Decrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);

// Counter mode, in place: one block of the cipher for each byte, of which only the first byte counts.
void CTR_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes);
inline void CTR_Decrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes) { CTR_Encrypt(context, bytes); }

// Back to the initial vector.
void Reset(TRC2CONTEXT& context);
// Wipes the key.
void Clear(TRC2CONTEXT& context);

// Whether the cipher gives the known answer for a known key.
bool Self_Test();

} // namespace security::crypt::rc2

namespace security::crypt::multicrypto {

// From these 64 bytes comes the cipher's key.
using TKEYBLOCK = std::span<const std::uint8_t, 64>;

// The text in blocks, filled up with zero bytes, as groups of eight hexadecimal digits: "A143AC8B-EE52CF3A".
std::string Encrypt(std::string_view text, TKEYBLOCK key_block);
// The text with the zero bytes that filled it up. Letter case and every "-" are ignored; any other character gives no text.
std::string Decrypt(std::string_view text, TKEYBLOCK key_block);

// '0' for a value above 15, 0 for a character that is no hexadecimal digit.
char Hex_Digit(std::uint8_t value);
std::uint8_t Hex_Value(char digit);

} // namespace security::crypt::multicrypto
