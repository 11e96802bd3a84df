#include "quillon/intake/refresh_request.h"

#include <string>

#include "foundation/text/numbers/image.h"
#include "messages/m/roots.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/answers.h"
#include "quillon/state/databases.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"

namespace utility {

namespace {

// An inactive process has no open browsers, so the refresh succeeds immediately. The answer is sent even if the request has no
// transaction.
void answer_at_once(const m::db::CREFRESHTAB& message) {
    const Refusal success{.result = mess32::TRESULTCODE::OK};
    Send({Status_Answer<m::CTRANSSTATUS>(message.TransactId, success, mess32::TTRANSSTATUS::TR_SUCCESS),
          message.header.priority});
}

void trace(const m::db::CREFRESHTAB& message, std::int32_t browsers) {
    const auto table = Find_Table(message.DbTableId);
    if (!table) return;
    const auto definition = table->definition.get();
    const auto database = Lookup_Locked(definition->database_id());
    if (!database || !database->definition.get()->parameters.DEBUG) return;
    Db_Log_Database(*database, "DB_REFRESH_TABLE " + std::string(definition->name()) + " -" + number::image(browsers) +
                                   " refresh requests: " + message.Comment);
}

} // namespace

void Handle_Refresh_Tab(const m::db::CREFRESHTAB& message) {
    if (!Process_Is_Active()) return answer_at_once(message);
    const std::int32_t browsers = Refresh_Table({.table_id = message.DbTableId,
                                                 .Comment = message.Comment,
                                                 .user = message.idUser,
                                                 .refreshed = true,
                                                 .TransactId = message.TransactId,
                                                 .priority = message.header.priority});
    trace(message, browsers);
}

} // namespace utility
