#include "process/digests/ciphers.h"

#include <openssl/crypto.h>

#include <algorithm>
#include <functional>
#include <utility>

#include "process/texts/text_fields.h"

// OpenSSL marks these functions as deprecated, but its newer interface does not support RC2 with keys of this length.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"

namespace security::crypt::md5 {

TDIGEST Digest(std::span<const std::uint8_t> data) {
    TMD5_CONTEXT context = Init();
    Update_Buffer(context, data);
    return Final(context);
}

TMD5_CONTEXT Init() {
    TMD5_CONTEXT context;
    MD5_Init(&context);
    return context;
}

void Update_Buffer(TMD5_CONTEXT& context, std::span<const std::uint8_t> data) {
    MD5_Update(&context, data.data(), data.size());
}

void Update(TMD5_CONTEXT& context, std::string_view bytes) { MD5_Update(&context, bytes.data(), bytes.size()); }

TDIGEST Final(TMD5_CONTEXT& context) {
    TDIGEST digest;
    MD5_Final(digest.data(), &context);
    OPENSSL_cleanse(&context, sizeof context);
    return digest;
}

} // namespace security::crypt::md5

namespace security::crypt::rc2 {

namespace {

TBLOCK operator^(const TBLOCK& left, const TBLOCK& right) {
    TBLOCK result;
    std::ranges::transform(left, right, result.begin(), std::bit_xor{});
    return result;
}

// The key byte that is combined with the next byte of the text in the modes that work byte by byte.
std::uint8_t key_byte(TRC2CONTEXT& context) { return Encrypt_Block(context, context.chaining)[0]; }

void shift_in(TBLOCK& block, std::uint8_t byte) {
    std::ranges::rotate(block, block.begin() + 1);
    block.back() = byte;
}

} // namespace

void RC2INIT(TRC2CONTEXT& context, std::span<const std::uint8_t> key, const TBLOCK& initial_vector) {
    if (key.empty() || key.size() > 128) throw RC2_INVALID_KEY_LENGTH("an RC2 key has 1 to 128 bytes");
    context.initial_vector = initial_vector;
    Reset(context);
    RC2_set_key(&context.expanded_key, static_cast<int>(key.size()), key.data(), 1024);
}

TBLOCK Encrypt_Block(TRC2CONTEXT& context, const TBLOCK& block) {
    TBLOCK result;
    RC2_ecb_encrypt(block.data(), result.data(), &context.expanded_key, RC2_ENCRYPT);
    return result;
}

TBLOCK Decrypt_Block(TRC2CONTEXT& context, const TBLOCK& block) {
    TBLOCK result;
    RC2_ecb_encrypt(block.data(), result.data(), &context.expanded_key, RC2_DECRYPT);
    return result;
}

TBLOCK CBC_Encrypt(TRC2CONTEXT& context, const TBLOCK& block) {
    return context.chaining = Encrypt_Block(context, block ^ context.chaining);
}

TBLOCK CBC_Decrypt(TRC2CONTEXT& context, const TBLOCK& block) {
    return Decrypt_Block(context, block) ^ std::exchange(context.chaining, block);
}

TBLOCK OFB_Encrypt(TRC2CONTEXT& context, const TBLOCK& block) {
    context.chaining = Encrypt_Block(context, context.chaining);
    return block ^ context.chaining;
}

void CFB_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes) {
        byte ^= key_byte(context);
        shift_in(context.chaining, byte);
    }
}

void CFB_Decrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes) {
        const std::uint8_t encrypted = byte;
        byte ^= key_byte(context);
        shift_in(context.chaining, encrypted);
    }
}

void CTR_Encrypt(TRC2CONTEXT& context, std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes) {
        byte ^= key_byte(context);
        // Adds one to the counter. Its last byte is the least significant one.
        for (auto place = context.chaining.rbegin(); place != context.chaining.rend() && ++*place == 0; ++place) {
        }
    }
}

void Reset(TRC2CONTEXT& context) { context.chaining = context.initial_vector; }

void Clear(TRC2CONTEXT& context) { OPENSSL_cleanse(&context.expanded_key, sizeof context.expanded_key); }

bool Self_Test() {
    constexpr std::array<std::uint8_t, 16> key{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
    constexpr TBLOCK plain{};
    constexpr TBLOCK encrypted{0x50, 0xDC, 0x01, 0x62, 0xBD, 0x75, 0x7F, 0x31};
    TRC2CONTEXT context;
    RC2INIT(context, key);
    return Encrypt_Block(context, plain) == encrypted && Decrypt_Block(context, encrypted) == plain;
}

} // namespace security::crypt::rc2

namespace security::crypt::multicrypto {

namespace {

// Encrypts or decrypts the bytes block by block. The last block is filled with zeros.
std::vector<std::uint8_t> transform_blocks(std::vector<std::uint8_t> bytes, TKEYBLOCK key_block,
                                           rc2::TBLOCK (*transform)(rc2::TRC2CONTEXT&, const rc2::TBLOCK&)) {
    rc2::TRC2CONTEXT context;
    rc2::RC2INIT(context, md5::Digest(key_block));
    rc2::TBLOCK block;
    bytes.resize((bytes.size() + block.size() - 1) / block.size() * block.size());
    for (auto place = bytes.begin(); place != bytes.end(); place += block.size()) {
        std::copy_n(place, block.size(), block.begin());
        std::ranges::copy(transform(context, block), place);
    }
    rc2::Clear(context);
    return bytes;
}

} // namespace

std::string Encrypt(std::string_view text, TKEYBLOCK key_block) {
    const auto encrypted = transform_blocks({text.begin(), text.end()}, key_block, rc2::Encrypt_Block);
    std::string result;
    for (std::size_t place = 0; place < encrypted.size(); place += 4) {
        if (place > 0) result += '-';
        result += strutils::Buffer_To_Hex(std::span(encrypted).subspan(place, 4));
    }
    return result;
}

std::string Decrypt(std::string_view text, TKEYBLOCK key_block) {
    std::string digits(text);
    std::erase(digits, '-');
    const std::size_t length = digits.size() / 2;
    // If the number of digits is odd, the last digit is not a byte of the result. But it is used as the high half of a byte
    // when the last block is decrypted.
    if (digits.size() % 2 != 0) digits += '0';
    const std::vector<std::uint8_t> bytes = strutils::HEXTOTBUFF(digits);
    if (bytes.empty()) return {};
    const auto decrypted = transform_blocks(bytes, key_block, rc2::Decrypt_Block);
    return {decrypted.begin(), decrypted.begin() + static_cast<std::ptrdiff_t>(length)};
}

char Hex_Digit(std::uint8_t value) { return value > 15 ? '0' : strutils::Hex_Image(value)[0]; }

std::uint8_t Hex_Value(char digit) {
    const std::vector<std::uint8_t> value = strutils::HEXTOTBUFF(std::string{'0', digit});
    return value.empty() ? std::uint8_t{0} : value[0];
}

} // namespace security::crypt::multicrypto

#pragma GCC diagnostic pop
