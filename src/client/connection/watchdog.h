// The watchdog of a connection: it regularly shows the kernel that the process is alive, and it notices when the kernel is
// silent.
//
// If the kernel is silent for twice the watchdog period, the process ends with code 4. A process that is allowed to be offline
// gives up the connection instead, and the watchdog restores it.
#pragma once

#include <cstdint>
#include <stop_token>

#include "client/connection/connection_slot.h"

namespace client {

class Watchdog {
public:
    explicit Watchdog(std::uint8_t slot) : slot_(slot) {}

    // Called once a second.
    void Tick();

private:
    void greet_new_connection(const TCONNECTIONSLOT& slot);
    void watch_kernel(TCONNECTIONSLOT& slot);

    const std::uint8_t slot_;
    std::int32_t connection_number_ = 0; // of the last tick
    std::int32_t ticks_ = 0;             // since the last keep-alive
};

// The function of the thread that calls `Tick`. An exception in it ends the process.
void tSendWatchDog_Task(std::uint8_t slot, const std::stop_token& stop);

} // namespace client
