// Measures the connections and queues of the databases, for the performance variable.
#pragma once

#include <vector>

#include "quillon/diagnostics/performance_variable.h"

namespace utility {

// Returns a record for each database, and one for the total after them. The highest queue length is reported only once, and
// then starts at 0 again. Requests that still wait for a connection are in no queue.
std::vector<sv_system_qlndbperf::CPERF_CONNECTION> Take_Performance_Samples();

// From now on, the samples are written in every tenth round of the periodic actions. Call this once.
void Start_Performance_Samples();

} // namespace utility
