#include "quillon/nrstruct_sql/buffers/row_values.h"

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"

namespace nrstruct_sql {

void Time_Display_Note(const TDBCONNECTION& connection, std::string_view operation) {
    qln_trace::Trace_Data(connection.log, [&] {
        const std::string text(operation);
        if (!connection.utc) return text + " time displayed in local time";
        return text + " time displayed in pure UTC (configured offset" + (connection.utc_offset >= 0 ? " +" : "") +
               number::decimal(connection.utc_offset) + ")";
    });
}

} // namespace nrstruct_sql
