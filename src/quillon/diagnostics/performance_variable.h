// The kernel's variable "SV._System_QLNDbPerf", in which the whole system sees the load of the databases.
//
// It is a table that the system's engineer has made. The first column names a row: by a database, or by this process for the
// total. Behind it stand connections, waiting requests and the highest queue, for transactional, non-transactional and browse
// connections in turn. The unit keeps a copy of the table as the kernel reports it, and sends only cells that differ from it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "quillon/diagnostics/connections.h"

namespace sv_system_qlndbperf {

struct TLOAD {
    std::int32_t connections = 0;
    std::int32_t queued = 0;
    std::int32_t peak = 0; // the longest queue since the last record

    bool operator==(const TLOAD&) const = default;
};

struct CPERF_CONNECTION {
    std::string name = {};
    std::array<TLOAD, utility::connection_kinds> kinds = {};
};

// Asks the kernel for the variable, again at every call; a refusal is a warning line. On the message-processing thread.
void Open();

// Nothing is written any more until it has been opened again.
void Close();

// The last record is the total. One that no row is named after is left out, and so is a cell that holds no integer. From any
// thread; it does not wait for a connection that is being made.
void Write(std::span<const CPERF_CONNECTION> records);

} // namespace sv_system_qlndbperf
