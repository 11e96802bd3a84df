// Restores the connection of a slot that waits for a reconnection.
#pragma once

#include <atomic>
#include <cstdint>

namespace client {

// Connects to the same kernel again. In a redundancy group, connects to the hot kernel, or to the next kernel in the settings'
// list that accepts the connection. If this fails, the slot still waits for a reconnection. `connection_number` 0 means the
// present connection; nothing happens if the number is that of an earlier connection.
void RestoreConnect(std::uint8_t slot, std::int32_t connection_number);

// Makes the watchdog try to reconnect at its next tick. The connect request then tells the kernel that the reconnection was
// requested.
void Request_Reconnect();

// The number of watchdog ticks since the last attempt. At 10, the watchdog makes the next attempt.
inline std::atomic<std::int32_t> reconnection_ticks = 0;

} // namespace client
