// What the execution of a request leaves in the statistics and, when it took too long, in the log.
#pragma once

#include <cstdint>

#include "quillon/reports/descriptions.h"

namespace utility {

// After the executor, on the connection's thread. `start` is the reading of the steady clock at which the execution began.
// Nothing that fails here reaches the caller: it is logged.
void Log_Query_Duration(TCONDETAIL& worker, const TMSGQUEUEEL& request, const TREQUESTINFO& info, std::int64_t start);

// Lists the statistics of databases, by the id of one or a pattern for their names, with `is_detailed` also of their tables.
// False when there is no such database.
bool Time_Statistics(std::string_view databases, bool is_detailed);

} // namespace utility
