// Whether this process works on databases at all. The kernel decides this by the process's role in the redundancy group.
#pragma once

#include <atomic>
#include <cstdint>

#include "messages/m/connection.h"
#include "messages/records/shared_records.h"
#include "process/arguments/arguments.h"
#include "quillon/state/parameters.h"

namespace utility {

// Only the message-processing thread writes these two.
inline std::atomic<mess32::TRDSTATE> Redundancy_State = mess32::TRDSTATE::RS_HS;
inline std::atomic<m::TCLIENTMODE> Client_Mode = m::TCLIENTMODE::CM_ACTIVE;

// Whether the process is hot and active. Only then are requests served, refreshes forwarded and connections kept open.
inline bool Process_Is_Active() {
    const mess32::TRDSTATE state = Redundancy_State;
    return (state == mess32::TRDSTATE::RS_HS || state == mess32::TRDSTATE::RS_TS) && Client_Mode == m::TCLIENTMODE::CM_ACTIVE;
}

// Whether this process may log in to a database. It may not when the database is switched off, or when the option /DBSH leaves
// the database to the hot process.
inline bool May_Connect(const TDB_PARAMS& parameters) {
    return !parameters.OFF && (!arguments::Shared_Database || Process_Is_Active());
}

// After this number of seconds without a sign of life, a worker counts as hanging. No worker waits longer without giving one.
inline std::atomic<std::int32_t> Watchdog_Period = 60;

} // namespace utility
