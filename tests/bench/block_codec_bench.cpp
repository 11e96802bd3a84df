// Measures how long it takes to compress a short block: as the program does it, and with the whole work memory cleared before
// each block.
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <vector>

#include "foundation/streams/block_codec.h"

namespace {

// The average time of one call in nanoseconds.
template <class F>
double time_of(int calls, F&& call) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < calls; ++i) call();
    return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / calls;
}

// Sample data that resemble a message with values: names and numbers.
std::vector<std::uint8_t> message(std::size_t size) {
    std::string text;
    for (unsigned i = 0; text.size() < size; ++i)
        text += "STATION" + std::to_string(i * 7919 % 100) + ".LEVEL=" + std::to_string(i * 104729);
    return {text.begin(), text.begin() + static_cast<std::ptrdiff_t>(size)};
}

} // namespace

int main() {
    const auto memory = std::make_unique<blz::WorkMemory>();
    for (const std::size_t size : {500U, 5'000U, 64'000U}) {
        const auto block = message(size);
        std::vector<std::uint8_t> packed(blz::Max_Packed_Size(size));
        std::vector<std::uint8_t> unpacked(size);
        std::size_t packed_size = 0;
        const double kept = time_of(5'000, [&] { packed_size = blz::Pack(block, packed, *memory); });
        const double cleared = time_of(5'000, [&] {
            std::construct_at(memory.get());
            blz::Pack(block, packed, *memory);
        });
        bool good = true;
        const double unpacking = time_of(5'000, [&] { good &= blz::Depack(std::span(packed).first(packed_size), unpacked); });
        if (!good || unpacked != block) return 1;
        std::printf(
            "%6zu bytes to %6zu: packed in %7.2f us, with the table cleared %7.2f us (%.1f times), unpacked in %7.2f us\n",
            size, packed_size, kept / 1000, cleared / 1000, cleared / kept, unpacking / 1000);
    }
}
