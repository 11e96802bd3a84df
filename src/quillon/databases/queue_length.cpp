#include "quillon/databases/queue_length.h"

#include "process/arguments/arguments.h"
#include "quillon/state/db_log.h"

namespace utility {

namespace {

// The number of waiting requests, or 0 if there are not too many.
std::int32_t waiting(const TCONDETAIL& con) {
    if (!Performance_Log_On || !con.busy || !con.Task_NTC) return 0;
    const std::int32_t length = con.queue.length();
    return length > arguments::Queue_Log_Threshold ? length : 0;
}

} // namespace

void Check_Queue_Length(const TCONDETAIL& con) {
    if (const std::int32_t length = waiting(con)) Performance_Warning(con.database.get(), con, length);
}

void Check_Trans_Queue_Length(const TCONDETAIL& con) {
    const std::int32_t length = waiting(con);
    if (length == 0) return;
    if (con.is_independent()) {
        Performance_Warning(nullptr, con, length);
    } else if (con.parameters().DEBUG) {
        Performance_Warning(con.database.get(), con, length);
    }
}

} // namespace utility
