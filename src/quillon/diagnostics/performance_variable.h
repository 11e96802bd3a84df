// Writes the load of the databases into the kernel's variable "SV._System_QLNDbPerf", where the whole system can read it.
//
// The variable is a table, which the system's engineer has created. Its first column says what a row is for: a database, by its
// name, or the total, by the name of this process. Then follow the number of connections, of waiting requests, and the highest
// queue length, first for transactional, then for non-transactional, then for browser connections. This unit keeps a copy of
// the table as the kernel reports it, and sends only the cells that differ from it.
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

// Requests the variable from the kernel, again at every call. If the kernel refuses, a warning is logged. Only the
// message-processing thread calls this.
void Open();

// Stops the writing until the variable is opened again.
void Close();

// Writes the records. The last one is the total. A record without a row of its name is left out, and so is a cell that does not
// contain an integer. Any thread may call this. It does not wait while a connection to the kernel is being made.
void Write(std::span<const CPERF_CONNECTION> records);

} // namespace sv_system_qlndbperf
