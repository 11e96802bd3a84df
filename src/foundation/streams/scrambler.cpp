#include "foundation/streams/scrambler.h"

#include <atomic>

namespace krvcr {

namespace {

std::atomic<std::uint8_t> first_key = 0x5A;

std::uint8_t key_after(std::uint8_t scrambled) { return static_cast<std::uint8_t>(scrambled * (scrambled + 1)); }

} // namespace

std::uint8_t starting_key() { return first_key; }
void set_starting_key(std::uint8_t key) { first_key = key; }

std::uint8_t Scramble(std::uint8_t key, std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes) {
        byte ^= key;
        key = key_after(byte);
    }
    return key;
}

std::uint8_t Descramble(std::uint8_t key, std::span<std::uint8_t> bytes) {
    for (std::uint8_t& byte : bytes) {
        const std::uint8_t scrambled = byte;
        byte ^= key;
        key = key_after(scrambled);
    }
    return key;
}

} // namespace krvcr

namespace t3outputstream_krvcr {

void CT3OUTPUTSTREAM_KRVCR::send(std::span<std::uint8_t> bytes) {
    key_ = krvcr::Scramble(key_, bytes);
    next_.Write(bytes);
}

} // namespace t3outputstream_krvcr
