#include "quillon/tables/object_notices.h"

#include <string>
#include <utility>

#include "client/connection/send.h"
#include "console/monitors/text_log.h"
#include "foundation/text/numbers/image.h"
#include "quillon/reports/calltabtrigger.h"
#include "quillon/state/databases.h"
#include "quillon/state/definitions.h"

namespace utility {

namespace {

void log_notice(const std::string& text) { textlog::Put_Line(textlog::Default_Log(), text, false, false); }

} // namespace

void Handle_New_Status(const m::o::CNEWSTATUS& notice) {
    if (notice.new_status != m::o::CNEWSTATUS::withdrawn) return;
    const auto structure = Find_Structure(notice.object_id);
    if (!structure) {
        return log_notice("Error: got CNewStatus with ID" + number::image(notice.object_id) +
                          " and structure not found in tree");
    }
    structures().Insert({.HOBJ = notice.object_id, .Det = structure, .is_withdrawn = true});
    m::o::COBJECTCLOSE close;
    close.ObjID = notice.object_id;
    close.access = global::TACCESS::READ;
    client::Send_Message(close, {.priority = notice.header.priority});
}

void Handle_Object_Delete(const m::o::COBJECTDELETE& notice) {
    const std::uint32_t id = notice.object_id;
    if (tables().Remove(id)) {
        periodic_deletes().Remove(id);
        calltabtrigger::Table_Deleted(id);
    } else if (const auto database = Lookup_Locked(id)) {
        TDBDEFINITION definition = *database->definition.get();
        definition.parameters.PRE = 0;
        definition.is_deleted = true;
        database->definition.set(std::move(definition));
    } else {
        log_notice("Error: object with ID" + number::image(id) + " not found in table list, cannot delete!");
    }
}

} // namespace utility
