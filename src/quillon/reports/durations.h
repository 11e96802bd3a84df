// Records how long requests take: in the statistics and, if a request took too long, in the log.
#pragma once

#include <cstdint>

#include "quillon/reports/descriptions.h"

namespace utility {

// Records one request. The connection's thread calls this after the executor. `start` is the time of the steady clock at which
// the execution began. Throws no exception: a failure is logged.
void Log_Query_Duration(TCONDETAIL& con, const TMSGQUEUEEL& request, const TREQUESTINFO& info, std::int64_t start);

// Lists the statistics of databases, which are selected by the id of one or by a pattern for their names. With `is_detailed`,
// their tables are listed, too. Returns false if there is no such database.
bool Time_Statistics(std::string_view databases, bool is_detailed);

} // namespace utility
