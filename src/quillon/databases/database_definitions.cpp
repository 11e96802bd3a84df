#include "quillon/databases/database_definitions.h"

#include <memory>
#include <string>
#include <utility>

#include "console/hub/hub.h"
#include "process/arguments/arguments.h"
#include "quillon/databases/new_connection.h"
#include "quillon/reports/connection_count.h"

namespace utility {

namespace {

// Opens the database's own log, if its definition asks for one.
void open_log(TDBDETAIL& database) {
    const auto definition = database.definition.get();
    if (definition->parameters.LS <= 0) return Close(database.log);
    const bool was_open = database.log.Enabled();
    if (!Open(database.log, definition->parameters.LS, arguments::Application_Name.get(), definition->name())) {
        cono::Put_Line("Error creating log " + Main_Path(database.log) + " or " + Error_Path(database.log), cono::Line_Kind::E);
    } else if (!was_open) {
        Put_Line(database.log, "Starting logging", false, false);
    }
}

bool has_connections(TDBDETAIL& database) {
    const synchro::Guard guard(database.lock);
    return !database.connects.Is_Empty();
}

} // namespace

void On_Db_Connect_Def(const m::d::CDB_CONNECTDEFMSG& message) {
    const std::uint32_t id = message.object.item.object_id;
    TDBDEFINITION definition{message.object, message.connection, Parse_Db_Params(message.connection.parameters)};
    const bool is_off = definition.parameters.OFF;
    std::shared_ptr<TDBDETAIL> database = Lookup_Locked(id);
    const auto earlier = database ? database->definition.get() : nullptr;
    const bool is_new = !earlier || earlier->is_deleted || earlier->parameters.OFF;
    if (database) {
        database->definition.set(std::move(definition));
    } else {
        database = std::make_shared<TDBDETAIL>(id, std::move(definition));
        databases().Insert({id, database});
    }
    open_log(*database);

    if (!Definitions_Complete) return;
    if (is_new && !is_off && !has_connections(*database)) {
        PreConnect(database);
    } else {
        Send_Connection_Count(*database);
    }
}

} // namespace utility
