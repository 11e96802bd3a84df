// Measures the conversion from UTF-8 to UTF-16 and back, which every text from or to a database needs. The goal is at least 300
// MB/s in each direction for ASCII texts.
#include <chrono>
#include <cstdio>
#include <string>

#include "foundation/text/letters/utf16.h"

namespace {

constexpr std::size_t total = std::size_t{256} << 20; // bytes of UTF-8 for each figure

std::string repeated(std::string_view part, std::size_t length) {
    std::string text;
    while (text.size() + part.size() <= length) text += part;
    return text;
}

template <class Convert>
double megabytes_per_second(std::size_t length, Convert convert) {
    const std::size_t rounds = total / length;
    std::size_t checksum = 0;
    const auto start = std::chrono::steady_clock::now();
    for (std::size_t round = 0; round < rounds; ++round) checksum += convert();
    const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
    if (checksum == 0) std::puts("nothing converted"); // keeps the compiler from removing the work
    return static_cast<double>(rounds * length) / 1e6 / seconds.count();
}

void measure(const char* name, std::string_view part, std::size_t length) {
    const std::string utf8 = repeated(part, length);
    const std::u16string utf16 = krvu::sfutf16::From_UTF8(utf8);
    std::printf("%-10s %8zu bytes: to UTF-16 %6.0f MB/s, back %6.0f MB/s\n", name, utf8.size(),
                megabytes_per_second(utf8.size(), [&] { return krvu::sfutf16::From_UTF8(utf8).size(); }),
                megabytes_per_second(utf8.size(), [&] { return krvu::sfutf16::To_UTF8(utf16).size(); }));
}

} // namespace

int main() {
    for (const std::size_t length : {40, 1000, 1000000}) {
        measure("ASCII", "plain text ", length);
        measure("Czech", "p\xC5\x99\xC3\xADli\xC5\xA1 \xC5\xBElu\xC5\xA5ou\xC4\x8Dk\xC3\xBD ", length);
        measure("Russian", "\xD0\xBF\xD1\x80\xD0\xB8\xD0\xB2\xD0\xB5\xD1\x82 ", length);
    }
}
