// Restores a connection that waits for it.
#pragma once

#include <atomic>
#include <cstdint>

namespace client {

// To the same kernel; in a redundancy group to the hot one, or to the next member of the settings' list that accepts. One
// round: when it fails, the slot still waits. `connection_number` 0 is the present connection; one that is replaced is left
// alone.
void RestoreConnect(std::uint8_t slot, std::int32_t connection_number);

// The watchdog tries at its next tick, and the connect request says that it was asked for.
void Request_Reconnect();

// The watchdog's ticks since the last attempt. At 10 it makes the next one.
inline std::atomic<std::int32_t> reconnection_ticks = 0;

} // namespace client
