// The connection watchdog: finds workers that hang.
//
// A worker gives a sign of life around every wait for a request. One that has given none for longer than `Watchdog_Period`
// is logged and becomes a system warning, at every look. When that has happened as often in a row as its database's `WDC`
// says, the process ends with code 2.
#pragma once

#include <atomic>
#include <chrono>

namespace utility {

// The time between two looks, whatever the period is. Only tests change it.
inline std::atomic<std::chrono::milliseconds> watchdog_tick = std::chrono::milliseconds(60'000);

// One look at the connections of all databases, and at the independent ones.
void Watchdog_Check();

// Starts the thread "watchdog", which runs until the process ends. Once.
void Start_Watchdog();

} // namespace utility
