#include "quillon/tables/independent_test.h"

#include <exception>
#include <string>
#include <utility>

#include "client/connection/send.h"
#include "foundation/text/numbers/image.h"
#include "platform/thread.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"

namespace utility {

using mess32::TRESULTCODE;

void Answer_Independently(const TINDEPENDENTKIND& kind, std::uint32_t priority, MakeAnswer work, MakeAnswer failure) {
    const auto fail = [kind, priority, failure = std::move(failure)] {
        Log_And_Alarm({}, kind.exception_text);
        Send({failure(), priority});
    };
    try {
        platform::Thread(std::string(kind.thread_name), 12'000'000,
                         [priority, connection = client::Request_Connection, work = std::move(work), fail] {
                             const client::AnswersBy by(connection);
                             try {
                                 Send({work(), priority});
                             } catch (const std::exception&) {
                                 fail();
                             }
                         });
    } catch (const std::exception&) {
        fail();
    }
}

TRESULTCODE Independent_Test(const TINDEPENDENTKIND& kind, std::uint32_t database_id,
                             const std::function<TRESULTCODE(OwnConnection&)>& action) {
    if (!Process_Is_Active()) return TRESULTCODE::OBJECT_NOT_FOUND;
    const auto database = Lookup_Locked(database_id);
    if (!database) {
        Db_Log_Named(nullptr, "ID=" + number::image(database_id), "Independent Test ERR: Db not found");
        return TRESULTCODE::OBJECT_NOT_FOUND;
    }
    Db_Log_Database(*database, "Independent Test BEG");
    TRESULTCODE result = TRESULTCODE::OTHER_ERROR;
    try {
        OwnConnection own(*database, "Independent test ", "<Test DB>");
        if (own.definition->parameters.OFF) {
            result = TRESULTCODE::QLN_OFF;
        } else {
            result = own.open() ? action(own) : TRESULTCODE::DATABASE_OPEN_ERROR;
        }
    } catch (const std::exception&) {
        Db_Log_And_Alarm(*database, kind.exception_text);
    }
    Db_Log_Database(*database, "Independent Test END");
    return result;
}

} // namespace utility
