// Samples of the databases' connections and queues, for the performance variable.
#pragma once

#include <vector>

#include "quillon/diagnostics/performance_variable.h"

namespace utility {

// A record for each database, and the total behind them. A queue's peak is told once: it begins at 0 again. Requests that still
// wait for a connection are in no queue.
std::vector<sv_system_qlndbperf::CPERF_CONNECTION> Take_Performance_Samples();

// From now on they are written in every tenth round of the periodic actions. Once.
void Start_Performance_Samples();

} // namespace utility
