#include "process/digests/ciphers.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

#include "process/texts/text_fields.h"

using namespace security::crypt;
using strutils::Buffer_To_Hex;

namespace {

template <std::size_t N>
std::array<std::uint8_t, N> counting_from(std::uint8_t first) {
    std::array<std::uint8_t, N> bytes;
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

const std::string_view clear_text = "sixteen byte txt";

// Encrypts a text in one mode of the cipher and decrypts it again, with the same initial state. The expected bytes come from
// another implementation of the cipher.
void check_blocks(auto encrypt, auto decrypt, std::string_view expected) {
    rc2::TRC2CONTEXT context;
    rc2::RC2INIT(context, counting_from<16>(0), counting_from<8>(8));
    rc2::TBLOCK blocks[2];
    std::string image;
    for (std::size_t i = 0; i < 2; ++i) {
        std::copy_n(clear_text.begin() + i * 8, 8, blocks[i].begin());
        blocks[i] = encrypt(context, blocks[i]);
        image += Buffer_To_Hex(blocks[i]);
    }
    EXPECT_EQ(image, expected);
    rc2::Reset(context);
    for (std::size_t i = 0; i < 2; ++i) {
        const rc2::TBLOCK plain = decrypt(context, blocks[i]);
        EXPECT_EQ(std::string(plain.begin(), plain.end()), clear_text.substr(i * 8, 8));
    }
}

void check_bytes(auto encrypt, auto decrypt, const rc2::TBLOCK& initial_vector, std::string_view expected) {
    rc2::TRC2CONTEXT context;
    rc2::RC2INIT(context, counting_from<16>(0), initial_vector);
    std::vector<std::uint8_t> bytes(clear_text.begin(), clear_text.end());
    encrypt(context, bytes);
    EXPECT_EQ(Buffer_To_Hex(bytes), expected);
    rc2::Reset(context);
    decrypt(context, bytes);
    EXPECT_EQ(std::string(bytes.begin(), bytes.end()), clear_text);
}

} // namespace

TEST(Digest, InPieces) {
    EXPECT_EQ(Buffer_To_Hex(md5::Digest({})), "D41D8CD98F00B204E9800998ECF8427E");
    md5::TMD5_CONTEXT context = md5::Init();
    md5::Update(context, "message ");
    md5::Update(context, "");
    md5::Update_Buffer(context, std::vector<std::uint8_t>{'d', 'i', 'g', 'e', 's', 't'});
    EXPECT_EQ(Buffer_To_Hex(md5::Final(context)), "F96B697D7CB7938D525A2F31AAF161D0");
}

TEST(BlockCipher, Modes) {
    EXPECT_TRUE(rc2::Self_Test());
    check_blocks(rc2::CBC_Encrypt, rc2::CBC_Decrypt, "1D22C5AD21D6EABE06C609C25E94B3CC");
    check_blocks(rc2::OFB_Encrypt, rc2::OFB_Decrypt, "D7E1861A20A4B8B2CE2D048470AD8CE3");
    check_bytes(rc2::CFB_Encrypt, rc2::CFB_Decrypt, counting_from<8>(8), "D72AAB1B2A4E34B46A195B6628846E1E");
    rc2::TBLOCK last_count;
    last_count.fill(0xFF);
    check_bytes(rc2::CTR_Encrypt, rc2::CTR_Decrypt, last_count, "BD392B83F18B617DECC836D64F154EAD");
}

TEST(BlockCipher, KeyLengths) {
    const std::vector<std::uint8_t> key(129, 0x5A);
    rc2::TRC2CONTEXT context;
    EXPECT_THROW(rc2::RC2INIT(context, std::span(key).first(0)), rc2::RC2_INVALID_KEY_LENGTH);
    EXPECT_THROW(rc2::RC2INIT(context, key), rc2::RC2_INVALID_KEY_LENGTH);
    const auto block = counting_from<8>(1);
    for (std::size_t length = 1; length <= 128; ++length) {
        rc2::RC2INIT(context, std::span(key).first(length));
        EXPECT_EQ(rc2::Decrypt_Block(context, rc2::Encrypt_Block(context, block)), block);
    }
}

TEST(TextCipher, ThereAndBack) {
    const auto key = counting_from<64>(0);
    const std::string encrypted = multicrypto::Encrypt("Quillon 9", key);
    EXPECT_EQ(encrypted, "A143AC8B-EE52CF3A-387DCA27-2EEDCF62");
    const std::string decrypted = std::string("Quillon 9") + std::string(7, '\0');
    EXPECT_EQ(multicrypto::Decrypt(encrypted, key), decrypted);
    EXPECT_EQ(multicrypto::Decrypt("-a143ac8bee52cf3a-387dca272eedcf62", key), decrypted);
    EXPECT_EQ(multicrypto::Decrypt(encrypted + "-0", key), decrypted); // half a byte is ignored
    EXPECT_EQ(multicrypto::Decrypt(encrypted + " ", key), "");
    EXPECT_EQ(multicrypto::Encrypt("", key), "");
    EXPECT_EQ(multicrypto::Decrypt("", key), "");
}
