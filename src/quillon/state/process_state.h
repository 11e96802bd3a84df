// Whether this process works on databases at all: its place in the redundancy group, as the kernel tells it.
#pragma once

#include <atomic>
#include <cstdint>

#include "messages/m/connection.h"
#include "messages/records/shared_records.h"
#include "process/arguments/arguments.h"
#include "quillon/state/parameters.h"

namespace utility {

// Written on the message-processing thread alone.
inline std::atomic<mess32::TRDSTATE> Redundancy_State = mess32::TRDSTATE::RS_HS;
inline std::atomic<m::TCLIENTMODE> Client_Mode = m::TCLIENTMODE::CM_ACTIVE;

// Hot and active: only then are requests served, refreshes forwarded and connections kept open.
inline bool Process_Is_Active() {
    const mess32::TRDSTATE state = Redundancy_State;
    return (state == mess32::TRDSTATE::RS_HS || state == mess32::TRDSTATE::RS_TS) && Client_Mode == m::TCLIENTMODE::CM_ACTIVE;
}

// Whether a database may be logged in to: it is not switched off, and not left to the hot process by the option /DBSH.
inline bool May_Connect(const TDB_PARAMS& parameters) {
    return !parameters.OFF && (!arguments::Shared_Database || Process_Is_Active());
}

// After so many seconds without a sign of life a worker counts as hanging. None waits longer without giving one.
inline std::atomic<std::int32_t> Watchdog_Period = 60;

} // namespace utility
