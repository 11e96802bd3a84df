// Waits for a condition by checking it again and again, for things that send no signal.
#pragma once

#include <chrono>
#include <thread>

// Returns false when the condition has not become true within 60 seconds, which is enough even on a busy computer.
template <class Condition>
bool eventually(Condition condition) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}
