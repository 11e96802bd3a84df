// The watchdog of a connection: it shows the kernel that the process lives, and notices when the kernel does not.
//
// A kernel that is silent for twice the watchdog period ends the process with code 4. A process that may be offline gives the
// connection up instead, and the watchdog restores it.
#pragma once

#include <cstdint>
#include <stop_token>

#include "client/connection/connection_slot.h"

namespace client {

class Watchdog {
public:
    explicit Watchdog(std::uint8_t slot) : slot_(slot) {}

    // Once a second.
    void Tick();

private:
    void greet_new_connection(const TCONNECTIONSLOT& slot);
    void watch_kernel(TCONNECTIONSLOT& slot);

    const std::uint8_t slot_;
    std::int32_t connection_number_ = 0; // of the last tick
    std::int32_t ticks_ = 0;             // since the last keep-alive
};

// The body of the thread that ticks. What escapes it ends the process.
void tSendWatchDog_Task(std::uint8_t slot, const std::stop_token& stop);

} // namespace client
