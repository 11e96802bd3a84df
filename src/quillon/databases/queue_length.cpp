#include "quillon/databases/queue_length.h"

#include "process/arguments/arguments.h"
#include "quillon/state/db_log.h"

namespace utility {

namespace {

// 0 unless they are too many.
std::int32_t waiting(const TCONDETAIL& worker) {
    if (!Performance_Log_On || !worker.busy || !worker.Task_NTC) return 0;
    const std::int32_t length = worker.MsgQueue.Length();
    return length > arguments::Queue_Log_Threshold ? length : 0;
}

} // namespace

void Check_Queue_Length(const TCONDETAIL& worker) {
    if (const std::int32_t length = waiting(worker)) Performance_Warning(worker.database.get(), worker, length);
}

void Check_Trans_Queue_Length(const TCONDETAIL& worker) {
    const std::int32_t length = waiting(worker);
    if (length == 0) return;
    if (worker.is_independent()) {
        Performance_Warning(nullptr, worker, length);
    } else if (worker.parameters().DEBUG) {
        Performance_Warning(worker.database.get(), worker, length);
    }
}

} // namespace utility
