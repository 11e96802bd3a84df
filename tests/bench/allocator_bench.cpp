// Compares the allocator with the C library: the time to allocate and release a block. The limit is 1.3 times the time of the C
// library.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <thread>
#include <vector>

namespace {

double nanoseconds(std::size_t threads, auto take, auto release) {
    constexpr std::size_t rounds = 5'000'000;
    const auto start = std::chrono::steady_clock::now();
    std::vector<std::jthread> all(threads);
    for (std::jthread& thread : all) {
        thread = std::jthread([&] {
            for (std::size_t round = 0; round < rounds; ++round) {
                void* volatile block = take(16 + round % 200);
                release(block);
            }
        });
    }
    all.clear();
    return std::chrono::duration<double, std::nano>(std::chrono::steady_clock::now() - start).count() / rounds;
}

} // namespace

int main() {
    for (const std::size_t threads : {1U, 8U}) {
        double bare = 1e9, door = 1e9;
        for (int turn = 0; turn < 9; ++turn) {
            bare = std::min(
                bare, nanoseconds(
                          threads, [](std::size_t size) { return std::malloc(size); }, [](void* block) { std::free(block); }));
            door = std::min(door, nanoseconds(
                                      threads, [](std::size_t size) { return operator new(size); },
                                      [](void* block) { operator delete(block); }));
        }
        std::printf("%zu threads: malloc and free %5.1f ns, new and delete %5.1f ns, %.2f times\n", threads, bare, door,
                    door / bare);
    }
}
