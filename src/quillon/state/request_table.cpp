#include "quillon/state/request_table.h"

#include <typeindex>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/readable_name.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-db/answers.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "messages/m/connection.h"

namespace utility {

using mess32::TTRANSSTATUS;

namespace {

using Answers = std::vector<Answer>;

template <class Message>
const Message& as(const m::CMESSAGE& request) {
    return static_cast<const Message&>(request);
}

// --- the fields that many requests carry

template <class Record>
TREQUESTFIELDS common_fields(const Record& record) {
    TREQUESTFIELDS fields;
    if constexpr (requires { record.TransactId; }) fields.TransactId = record.TransactId;
    if constexpr (requires { record.Handle; }) fields.Handle = record.Handle;
    if constexpr (requires { record.ConnectId; }) fields.Handle = record.ConnectId;
    if constexpr (requires { record.DbTableId; }) fields.DbTableId = record.DbTableId;
    if constexpr (requires { record.TableId; }) fields.DbTableId = record.TableId;
    if constexpr (requires { record.Comment; }) fields.Comment = record.Comment;
    if constexpr (requires { record.bSendDebug; }) fields.bSendDebug = record.bSendDebug;
    if constexpr (requires { record.idOwner; }) fields.idOwner = record.idOwner;
    return fields;
}

TREQUESTFIELDS fields_of(const auto& request) { return common_fields(request); }

TREQUESTFIELDS fields_of(const m::db::TDBCTRLREC& request) {
    TREQUESTFIELDS fields = common_fields(request);
    if (request.bDbsOperation) fields.Handle = 0;
    return fields;
}
TREQUESTFIELDS fields_of(const m::db::CDB_CTRLMSG& request) { return fields_of(request.ctrlData); }
TREQUESTFIELDS fields_of(const m::db::CDB_BLOB_CTRLMSG& request) { return fields_of(request.ctrlData); }

TREQUESTFIELDS fields_of(const m::db::CSQL_CONNECTMSG& request) {
    TREQUESTFIELDS fields = common_fields(request);
    fields.Handle = 0; // this field has no meaning here
    return fields;
}
TREQUESTFIELDS fields_of(const m::db::CDBTRANSACTIONCONTROL& request) {
    TREQUESTFIELDS fields = common_fields(request);
    fields.Handle = request.dbTransId;
    return fields;
}
TREQUESTFIELDS fields_of(const m::CTRANSSTATUS& end_of_transaction) { return {.Handle = end_of_transaction.status.TID}; }
TREQUESTFIELDS fields_of(const m::o::CGETDBP& request) {
    TREQUESTFIELDS fields = common_fields(request);
    fields.idOwner = {request.User, 0};
    return fields;
}

// --- failure answers

Answers one(Answer answer) {
    Answers answers;
    answers.push_back(std::move(answer));
    return answers;
}

Answers none(const m::CMESSAGE&, const Refusal&) { return {}; }

// Whether a request with the id 0 gets an answer.
enum class Id0 : std::uint8_t { answered, silent };

template <class Request, class Status, Id0 id_0 = Id0::answered>
Answers status(const m::CMESSAGE& request, const Refusal& refusal) {
    const std::int32_t id = fields_of(as<Request>(request)).TransactId;
    if (id == 0 && id_0 == Id0::silent) return {};
    auto answer = Status_Answer<Status>(id, refusal);
    if constexpr (std::same_as<Status, m::db::CDB_ANSREADMSG>) {
        answer->Rows = global::qln::CBLOB_DBVAL::Set_Value({});
        answer->counter = Status::last_block;
    }
    return one({std::move(answer), request.header.priority});
}

// The answer contains the request's id twice. The second one is 0 if the request was refused before a worker could get it.
Answers transaction_start(const m::CMESSAGE& request, const Refusal& refusal) {
    const std::int32_t id = as<m::db::CSTARTDBTRANSACTION>(request).TransactId;
    auto answer = Status_Answer<m::db::CSTARTDBTRANSACTIONANS>(id, refusal);
    answer->TransactId = refusal.was_queued ? id : 0;
    return one({std::move(answer), request.header.priority});
}

Answers browser_open(const m::CMESSAGE& request, const Refusal& refusal) {
    return one(Error_Code_Answer(as<m::o::CGETDBP>(request).User, request.header, refusal));
}

// The browser also gets a page without rows, so that it does not wait for one.
Answers browser_control(const m::CMESSAGE& request, const Refusal& refusal) {
    const auto& control = as<m::o::CDBPCTRL>(request);
    if (control.Control == mess32::TLISTCOMMAND::CLOSELST) return {};
    Answers answers = one(Error_Code_Answer(control.User, control.header, refusal));
    auto page = std::make_unique<m::o::DBNV>();
    page->header = control.header;
    page->id = control.TableId;
    answers.push_back({.message = std::move(page), .receiver = control.User});
    return answers;
}

Answers browser_edit(const m::CMESSAGE& request, const Refusal& refusal) {
    const auto& edit = as<m::o::DBSNV>(request);
    if (edit.TransactId == 0) return {};
    // The result OK means that there was no browser that could have executed the edit.
    const bool is_ignored = refusal.result == mess32::TRESULTCODE::OK;
    auto answer = Status_Answer<m::CTRANSSTATUS>(edit.TransactId, refusal,
                                                 is_ignored ? TTRANSSTATUS::TR_IGNORED : TTRANSSTATUS::TR_ERROR);
    answer->header = edit.header;
    return one({std::move(answer), edit.header.priority});
}

// If the request has a transfer, the answer is sent through it and ends it.
Answers blob_control(const m::CMESSAGE& request, const Refusal& refusal) {
    const auto& control = as<m::db::CDB_BLOB_CTRLMSG>(request);
    return one({.message = Status_Answer<m::CTRANSSTATUS>(control.ctrlData.TransactId, refusal), .transfer = control.kContext});
}

// --- the rows

// What a worker does before and after the executor.
struct Around {
    bool is_traced = false;
    bool is_counted = true;
    bool opens_handle = false;
};
constexpr Around traced{.is_traced = true};
constexpr Around opens{.is_traced = true, .opens_handle = true};
constexpr Around unnoticed{.is_counted = false};

template <class Message>
TREQUESTCLASS row(TREQUESTKIND kind, const WorkerPositions& positions, decltype(TREQUESTCLASS::refuse) refuse,
                  Around around = {}) {
    return {.message_class = typeid(Message),
            .kind = kind,
            .positions = positions,
            .fields = [](const m::CMESSAGE& request) { return fields_of(as<Message>(request)); },
            .refuse = refuse,
            .is_traced = around.is_traced,
            .is_counted = around.is_counted,
            .opens_handle = around.opens_handle};
}

std::vector<TREQUESTCLASS> all_rows() {
    using namespace m::db;
    using enum TREQUESTKIND;
    using m::CTRANSSTATUS;
    return {
        row<m::o::CGETDBP>(BROWSER_OPEN, U_GETDATABASEDATA, browser_open, opens),
        row<m::o::CDBPCTRL>(BROWSER_CONTROL, U_DATABASEDATACTRL, browser_control),
        row<m::o::CCHANGEBROWSERAUTOREFRESH>(BROWSER_CONTROL, U_DATABASEDATACTRL, none, unnoticed),
        row<m::o::DBSNV>(BROWSER_EDIT, U_DATABASENEWVALUE, browser_edit),
        row<CDB_CONNECTMSG>(DB_CONNECT, U_DATABASECONNECT, status<CDB_CONNECTMSG, CDB_ANSCONNECTMSG>, opens),
        row<CDB_CTRLMSG>(DB_CONTROL, U_DATABASECONTROL, status<CDB_CTRLMSG, CTRANSSTATUS>),
        row<CPG_CONNECTMSG>(PG_CONNECT, U_DATABASEPGCONNECT, status<CPG_CONNECTMSG, CPG_ANSCONNECTMSG, Id0::silent>, opens),
        row<CPG_CTRLMSG>(PG_CONTROL, U_DATABASEPGCONTROL, status<CPG_CTRLMSG, CTRANSSTATUS>),
        row<CREFRESHTAB>(DB_REFRESH_TABLE, U_REFRESHTAB, none, traced), // the batch of the refresh sends the answer
        row<CDB_BLOB_CTRLMSG>(DB_CONTROL_BLOB, U_BLOBCONTROL, blob_control),
        row<CSQL_CONNECTMSG>(SQL_CONNECT, U_SQL_CONNECT, status<CSQL_CONNECTMSG, CSQL_ANSCONNECTMSG, Id0::silent>, opens),
        row<CSQL_CLOSE>(SQL_FREE, U_SQL_CLOSE, none, traced),
        row<CSQL_PREPARE>(SQL_PREPARE, U_SQL_PREPARE, status<CSQL_PREPARE, CTRANSSTATUS>, traced),
        row<CSQL_BINDIN>(SQL_BINDIN, U_SQL_BINDIN, status<CSQL_BINDIN, CTRANSSTATUS>, traced),
        row<CSQL_FETCH>(SQL_FETCH, U_SQL_FETCH, status<CSQL_FETCH, CDB_ANSREADMSG>, traced),
        row<CSTARTDBTRANSACTION>(DB_TRANS_OPEN, U_TRANS_OPEN, transaction_start, opens),
        row<CDBTRANSACTIONCONTROL>(DB_TRANS_CONTROL, U_TRANS_CONTROL, status<CDBTRANSACTIONCONTROL, CTRANSSTATUS>),
        row<CSQL_EXECDIRECT>(SQL_EXEC_DIRECT, U_EXECDIRECT, status<CSQL_EXECDIRECT, CTRANSSTATUS>, traced),
        row<CSQL_EXECPROC>(SQL_EXEC_PROC, U_EXECPROC, status<CSQL_EXECPROC, CTRANSSTATUS>, traced),
        row<CSQL_SELECTMSG>(SQL_SELECT, U_SQL_SELECT, status<CSQL_SELECTMSG, CTRANSSTATUS, Id0::silent>, opens),
        row<CTRANSSTATUS>(DB_TRANSACT_ABORT, U_ENDOFTRANSACTION, none),
        row<m::CCHANGERDSTATUS>(DB_CLOSECON_SBS, U_ENDOFTRANSACTION, none, unnoticed),
    };
}

struct Table {
    std::vector<TREQUESTCLASS> rows = all_rows();
    std::unordered_map<std::type_index, TREQUESTCLASS*> by_class;

    Table() {
        for (TREQUESTCLASS& each : rows) by_class.emplace(each.message_class, &each);
    }
};

Table& table() {
    static Table& only = *new Table;
    return only;
}

} // namespace

const TREQUESTCLASS* Find_Request(const std::type_info& message_class) {
    const auto found = table().by_class.find(message_class);
    return found == table().by_class.end() ? nullptr : found->second;
}

void Set_Executor(const std::type_info& message_class, Executor executor) {
    const auto found = table().by_class.find(message_class);
    if (found == table().by_class.end())
        throw errors::PROGRAM_ERROR(expanded_name(message_class) + " has no row in the request table");
    found->second->execute = executor;
}

std::string Begin_Trace(const TREQUESTCLASS& known, const m::CMESSAGE& request) {
    if (known.kind == TREQUESTKIND::BROWSER_OPEN) return "GetDatabaseData START";
    std::string text = std::string(enumeration::image(known.kind)) + " BEG";
    if (known.kind == TREQUESTKIND::SQL_PREPARE && as<m::db::CSQL_PREPARE>(request).bBindIn) text += " BINDOUT";
    if (known.kind == TREQUESTKIND::DB_TRANS_OPEN) text += number::image(known.fields(request).TransactId);
    return text;
}

std::string End_Trace(const TREQUESTCLASS& known) {
    if (known.kind == TREQUESTKIND::BROWSER_OPEN) return "GetDatabaseData END";
    return std::string(enumeration::image(known.kind)) + " END";
}

void Refuse(const m::CMESSAGE& request, const Refusal& refusal) {
    const TREQUESTCLASS* const known = Find_Request(request);
    if (!known) throw errors::PROGRAM_ERROR(expanded_name(typeid(request)) + " has no row in the request table");
    for (Answer& answer : known->refuse(request, refusal)) Send(std::move(answer));
}

} // namespace utility
