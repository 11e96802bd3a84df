// Contestants that do the same work, measured in turn over several short rounds: the machine's mood changes within seconds, so
// only figures of one round compare.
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
    // Begins no new piece of work after that time, and tells how many it has done.
    std::function<int(Clock::time_point end)> work;
};

inline double median(std::vector<double> figures) {
    std::ranges::sort(figures);
    return figures[figures.size() / 2];
}

// Prints a line for each: the median of its pieces a second, and the median and the range of its ratio to the first one.
// `reset` comes before each turn, and is not measured.
inline void race(const std::string& title, const std::vector<Contestant>& contestants,
                 const std::function<void()>& reset = {}) {
    // What the race before has left in the machine can shift all rates for some seconds: the median must reach beyond that.
    constexpr std::size_t rounds = 21;
    constexpr std::chrono::milliseconds turn(180);
    std::vector<std::vector<double>> rates(contestants.size());
    std::vector<std::size_t> order(contestants.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::mt19937 chance;
    for (std::size_t round = 0; round <= rounds; ++round) { // the first one warms up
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
