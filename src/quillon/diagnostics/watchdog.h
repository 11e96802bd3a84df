// The connection watchdog: finds workers that hang.
//
// A worker gives a sign of life before and after every wait for a request. If a worker has given none for longer than
// `Watchdog_Period`, every check logs it and sends a system warning. When this has happened in as many checks in a row as its
// database's parameter `WDC` says, the process ends with code 2.
//
// The same thread returns free memory to the operating system, so that the process becomes small again after a busy time.
#pragma once

#include <atomic>
#include <chrono>

namespace utility {

// The time between two checks, whatever the period is. Only tests change it.
inline std::atomic<std::chrono::milliseconds> watchdog_tick = std::chrono::milliseconds(60'000);

// Checks the connections of all databases, and the independent ones, once.
void Watchdog_Check();

// Starts the thread "watchdog", which runs until the process ends. Once.
void Start_Watchdog();

} // namespace utility
