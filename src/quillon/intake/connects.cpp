#include "quillon/intake/connects.h"

#include <string>
#include <string_view>
#include <utility>

#include "messages/m-o/browser.h"
#include "quillon/databases/connection_choice.h"
#include "quillon/databases/waiting_line.h"
#include "quillon/intake/on_handles.h"
#include "quillon/reports/access.h"
#include "quillon/state/process_state.h"
#include "quillon/worker/dbctx.h"

namespace utility {

using mess32::TRESULTCODE;
using Request = std::unique_ptr<TMSGQUEUEEL>;
using Database = std::shared_ptr<TDBDETAIL>;

namespace {

template <class Message>
const Message& as(const Request& request) {
    return static_cast<const Message&>(*request->message);
}

void refuse(Request& request, TRESULTCODE result) { Turn_Down(request, {.result = result}); }

bool is_off(const TDBDETAIL& database) { return database.definition.get()->parameters.OFF; }

void queue_to(Request& request, TCONNECTIONWISH wish) {
    if (is_off(*wish.database)) return refuse(request, TRESULTCODE::QLN_OFF);
    Queue_To_Database(std::move(wish), request);
}

// --- the table that a request names

// The results for a request whose table cannot be used.
struct Otherwise {
    TRESULTCODE not_active;
    TRESULTCODE no_table;
    TRESULTCODE no_database;
};

void refuse_access(Request& request, TDBDETAIL& database, std::string_view operation) {
    const Request refused = std::move(request);
    Refuse(*refused, {.result = TRESULTCODE::INVALID_ACCESS});
    const auto table = refused->table->definition.get();
    const TREQUESTFIELDS fields = refused->fields();
    const TREFUSEDACCESS access{.prefix = operation,
                                .object_name = table->name(),
                                .comment = fields.Comment,
                                .bSendDebug = fields.bSendDebug,
                                .TransactId = fields.TransactId};
    Report_Access_Denied(database, access, Need::read, CommentForm::in);
}

// Finds the table of the request and returns its database. Returns null if the request has been refused.
Database database_of_table(Request& request, const Otherwise& otherwise) {
    if (!Process_Is_Active()) {
        refuse(request, otherwise.not_active);
        return nullptr;
    }
    const std::uint32_t id = request->fields().DbTableId;
    request->table = Find_Table(id);
    if (!request->table) {
        Turn_Down(request, {.result = otherwise.no_table, .object_id = id});
        return nullptr;
    }
    request->definitions = request->table->definitions();
    const Database database = Lookup_Locked(request->definitions.table->database_id());
    if (!database) refuse(request, otherwise.no_database);
    return database;
}

bool may_read(const TTABLEDETAIL& table) { return table.definition.get()->access_right() != TTABLEDEFINITION::no_access; }

// Like `database_of_table`, for a request that opens something on the table. It also checks the access right.
Database database_to_open(Request& request, const Otherwise& otherwise, std::string_view operation) {
    const Database database = database_of_table(request, otherwise);
    if (!database || may_read(*request->table)) return database;
    refuse_access(request, *database, operation);
    return nullptr;
}

// If the client has a page connection with this id already, the request must go to the same database connection; the pool might
// choose another one. Returns false if there is no such page connection.
bool queue_to_earlier_connect(Request& request, const TDBDETAIL& database, std::int32_t id) {
    const auto earlier = Trans_Find2(id);
    return earlier && !earlier->Doomed && earlier->kind == THANDLEKIND::PAGE && !earlier->is_in_transaction() &&
           earlier->con->database.get() == &database && Queue_Request(*earlier->con, request);
}

// --- of scripts

void queue_to_independent(Request& request, std::string_view connect_string) {
    const TREQUESTFIELDS fields = request->fields();
    const std::string creation_text(fields.Comment);
    TCHOSENCONNECTION chosen;
    bool is_queued = false;
    {
        const synchro::Guard guard(Independent_Db()->lock);
        chosen = Get_Independent_Connection(connect_string, fields.TransactId, creation_text);
        is_queued = chosen && chosen.con->queue.put(request);
    }
    if (!is_queued) return refuse(request, chosen ? TRESULTCODE::OTHER_ERROR : chosen.result);
    chosen.con->queue.wake();
}

template <class Message>
void forward_script(Request& request, std::string_view operation) {
    constexpr TRESULTCODE not_found = TRESULTCODE::OBJECT_NOT_FOUND;
    const auto& message = as<Message>(request);
    if (!Process_Is_Active()) return refuse(request, not_found);
    if (message.DbTableId == 0) return queue_to_independent(request, message.connectString);
    Database database;
    if (Find_Table(message.DbTableId)) {
        database = database_to_open(request, {not_found, not_found, not_found}, operation);
        if (!database) return;
    } else {
        database = Lookup_Locked(message.DbTableId);
        if (!database) return refuse(request, not_found);
    }
    queue_to(request, {.database = database, .dbTransId = message.dbTransId});
}

} // namespace

void Forward_Sql_Connect(Request& request) { forward_script<m::db::CSQL_CONNECTMSG>(request, "SQL_CONNECT"); }
void Forward_Sql_Select(Request& request) { forward_script<m::db::CSQL_SELECTMSG>(request, "SQL_SELECT"); }

void Forward_Start_Transaction(Request& request) {
    const auto& message = as<m::db::CSTARTDBTRANSACTION>(request);
    const Database database = Process_Is_Active() ? Lookup_Locked(message.DatabaseId) : nullptr;
    if (!database) return refuse(request, TRESULTCODE::OK); // the status in the answer reports the failure
    queue_to(request, {.database = database, .dbTransId = message.TransactId, .begins_transaction = true});
}

// --- on the rows of a table

void Forward_Db_Connect(Request& request) {
    constexpr TRESULTCODE otherwise = TRESULTCODE::DATABASE_OPEN_ERROR;
    const Database database = database_to_open(request, {otherwise, otherwise, otherwise}, "DB_CONNECT");
    if (database) queue_to(request, {.database = database, .dbTransId = as<m::db::CDB_CONNECTMSG>(request).dbTransId});
}

void Forward_Pg_Connect(Request& request) {
    constexpr TRESULTCODE otherwise = TRESULTCODE::OBJECT_NOT_FOUND;
    const Database database = database_to_open(request, {otherwise, otherwise, otherwise}, "PG_CONNECT");
    if (!database) return;
    const auto& message = as<m::db::CPG_CONNECTMSG>(request);
    if (message.dbTransId == 0 && !is_off(*database) && queue_to_earlier_connect(request, *database, message.TransactId))
        return;
    queue_to(request, {.database = database, .dbTransId = message.dbTransId});
}

void Forward_Browser_Open(Request& request) {
    const Database database = database_to_open(
        request, {TRESULTCODE::OBJECT_NOT_FOUND, TRESULTCODE::OBJECT_NOT_FOUND, TRESULTCODE::FATAL_ERROR}, "Browser open");
    if (database) queue_to(request, {.database = database, .browse_limit = database->definition.get()->parameters.BRC});
}

// --- on one or the other

namespace {

void forward_control(Request& request, const m::db::TDBCTRLREC& control) {
    constexpr TRESULTCODE no_order = TRESULTCODE::QLN_SEQUENCE_ERROR;
    const Database database = database_of_table(request, {no_order, no_order, TRESULTCODE::OK});
    if (!database) return;
    if (control.bDbsOperation) return queue_to(request, {.database = database, .dbTransId = control.dbTransId});
    const auto handle = Trans_Find2(control.Handle);
    if (!handle) return refuse(request, TRESULTCODE::OK);
    Queue_To_Handle(request, handle, TRESULTCODE::OK);
}

} // namespace

void Forward_Db_Ctrl(Request& request) { forward_control(request, as<m::db::CDB_CTRLMSG>(request).ctrlData); }

void Forward_Blob_Ctrl(const m::db::CDB_BLOB_CTRLMSG& message, std::int32_t transfer,
                       const dbblobreadwrite::References& first_block, std::unique_ptr<platform::NamelessFile> upload) {
    auto copy = std::make_unique<m::db::CDB_BLOB_CTRLMSG>(message);
    copy->kContext = transfer;
    copy->fileName = upload ? upload->name() : std::string();
    const m::db::TDBCTRLREC& control = copy->ctrlData;
    auto request = std::make_unique<TMSGQUEUEEL>(std::move(copy));
    request->upload = std::move(upload);
    request->database = first_block.database;
    request->context = request->upload ? first_block.context : dbctx::Context_Now(control.idOwner);
    Take_Guarded(request, [&](Request& taken) { forward_control(taken, control); });
}

} // namespace utility
