// The limits that operators set for slow requests, and the thread "perfwdog", which reports those that are still running.
//
// A request that has ended is reported by its worker (reports/durations.h). Only the message-processing thread calls these
// functions.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <string_view>

namespace utility {

struct TSETWATCHDOG {
    std::string_view mask;                  // of the databases' names
    std::int32_t seconds = 0;               // 0: no limit
    bool only_outside_transactions = false; // for the reports of requests that have ended
};

// Both functions list the databases whose limit they have changed, and return false if there is none.

// Limits the execution time. The first limit starts the thread, which then runs until the process ends.
bool Start_Perf_Watchdog(const TSETWATCHDOG& limit);
// Limits the execution time together with the time in the queue.
bool Set_Watchdog_Queue(const TSETWATCHDOG& limit);

// Whether the execution time of any database's requests is limited.
bool Has_Exec_Limit();

// The time between two checks of the thread. Only tests change it.
inline std::atomic<std::chrono::milliseconds> performance_watchdog_tick = std::chrono::milliseconds(1'000);

} // namespace utility
