// Whether this process works on databases at all: its place in the redundancy group, as the kernel tells it.
#pragma once

#include <atomic>
#include <cstdint>

#include "messages/m/connection.h"
#include "messages/records/mess32.h"

namespace utility {

// Written on the message-processing thread alone.
inline std::atomic<mess32::TRDSTATE> Redundancy_State = mess32::TRDSTATE::RS_HS;
inline std::atomic<m::TCLIENTMODE> Client_Mode = m::TCLIENTMODE::CM_ACTIVE;

// Hot and active: only then are requests served, refreshes forwarded and connections kept open.
inline bool Process_Is_Active() {
    const mess32::TRDSTATE state = Redundancy_State;
    return (state == mess32::TRDSTATE::RS_HS || state == mess32::TRDSTATE::RS_TS) && Client_Mode == m::TCLIENTMODE::CM_ACTIVE;
}

// The period of the connection watchdog in seconds. No worker waits longer without a sign of life.
inline std::atomic<std::int32_t> Watchdog_Period = 60;

} // namespace utility
