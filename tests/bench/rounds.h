// Compares contestants that do the same work. They are measured in turn, in several short rounds, because the speed of a
// computer changes within seconds. So only figures from the same round are compared.
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <numeric>
#include <random>
#include <stdexcept>
#include <string>
#include <vector>

namespace bench {

using Clock = std::chrono::steady_clock;

inline void check(bool success, const std::string& what) {
    if (!success) throw std::runtime_error("failed: " + what);
}

struct Contestant {
    std::string name;
    // Repeats a piece of work until the time `end`, and returns how often it was done.
    std::function<int(Clock::time_point end)> work;
};

inline double median(std::vector<double> figures) {
    std::ranges::sort(figures);
    return figures[figures.size() / 2];
}

// Prints a line for each contestant: the median of its pieces of work per second, and the median and the range of the ratio of
// its rate to that of the first contestant. `reset` is called before each turn, and is not measured.
inline void race(const std::string& title, const std::vector<Contestant>& contestants,
                 const std::function<void()>& reset = {}) {
    // The race before can still affect all rates for some seconds. There must be so many rounds that this does not change the
    // median.
    constexpr std::size_t rounds = 21;
    constexpr std::chrono::milliseconds turn(180);
    std::vector<std::vector<double>> rates(contestants.size());
    std::vector<std::size_t> order(contestants.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::mt19937 chance;
    for (std::size_t round = 0; round <= rounds; ++round) { // the first round is only a warm-up
        std::ranges::shuffle(order, chance);                // a turn's rate depends on whose turn it follows
        for (const std::size_t place : order) {
            if (reset) reset();
            const Clock::time_point begin = Clock::now();
            const int done = contestants[place].work(begin + turn);
            if (round > 0) rates[place].push_back(done / std::chrono::duration<double>(Clock::now() - begin).count());
        }
    }
    std::printf("%s\n", title.c_str());
    for (std::size_t place = 0; place < contestants.size(); ++place) {
        std::vector<double> ratios;
        for (std::size_t round = 0; round < rounds; ++round) ratios.push_back(rates[place][round] / rates[0][round]);
        const auto [least, most] = std::ranges::minmax(ratios);
        std::printf("  %-24s %9.1f a second   %.2f (%.2f to %.2f)\n", contestants[place].name.c_str(), median(rates[place]),
                    median(ratios), least, most);
    }
    std::fflush(stdout);
}

} // namespace bench
