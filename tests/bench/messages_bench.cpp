// Measures how fast messages are written to a stream and read back: M.O.NV with an integer value, including the class name. The
// goal is at least 1,000,000 messages per second on one core.
#include <chrono>
#include <cstdio>

#include "messages/core/class_registry.h"
#include "messages/m-o/values.h"
#include "messages/packages.h"
#include "tests/support/byte_stream.h"

int main() {
    messages::register_packages();
    m::o::NV message;
    message.id = 12345;
    message.value = global::TUNIVAL(global::TUNIVALKIND::INT, 7);

    constexpr int count = 1'000'000;
    ByteStream stream;
    std::int64_t sum = 0;
    for (int round = 0; round < 5; ++round) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < count; ++i) {
            stream.bytes.clear();
            stream.position = 0;
            messages::write_with_class(stream, message);
            sum += messages::read_with_class<m::o::NV>(stream)->value.integer();
        }
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        std::printf("%.2f million a second (%zu bytes each)\n", count / time.count() / 1e6, stream.bytes.size());
    }
    return sum == 5 * 7 * std::int64_t{count} ? 0 : 1;
}
