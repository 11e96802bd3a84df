// Waits for something that gives no signal when it comes about.
#pragma once

#include <chrono>
#include <thread>

// False when the condition has not held within a time that is enough on a busy computer.
template <class Condition>
bool eventually(Condition condition) {
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (!condition()) {
        if (std::chrono::steady_clock::now() > deadline) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}
