#include "quillon/reports/descriptions.h"

#include <concepts>
#include <exception>
#include <string_view>

#include "base/readable_name.h"
#include "console/hub/hub.h"
#include "foundation/text/numbers/image.h"
#include "messages/core/class_registry.h"
#include "messages/m-o/browser.h"
#include "messages/m-o/values.h"
#include "messages/m/roots.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/texts/text_fields.h"
#include "quillon/reports/log.h"
#include "quillon/state/parameters.h"
#include "quillon/state/request_kind.h"
#include "values/global/value_texts.h"

namespace utility {

using namespace m::db;

namespace {

// --- the forms of the values

struct Object {
    std::uint32_t id;
};

std::string shown(std::string_view text) { return std::string(text); }
template <std::integral T>
std::string shown(T value) {
    if constexpr (std::same_as<T, bool>)
        return std::string(boolean::image(value));
    else
        return number::image(value);
}
std::string shown(enumeration::Enumeration auto value) { return std::string(enumeration::image(value)); }
std::string shown(const Object& object) { return number::image(object.id) + " {" + Object_Registry_Image(object.id) + "}"; }

std::string line(const auto&... parts) { return (shown(parts) + ...); }

std::int32_t id_of(const TREQUESTINFO& info) { return info.handle ? info.handle->id : 0; }
std::string_view comment_of(const TREQUESTINFO& info) {
    return info.handle ? std::string_view(info.handle->comment) : std::string_view();
}

// --- the requests

std::string describe(const CDBTRANSACTIONCONTROL& request, const TREQUESTINFO&) {
    const std::string control = std::string(enumeration::image(request.control)).substr(std::string_view("DBTRANS_").size());
    return line("DB_TRANS_", control, " TransactId", request.TransactId, ", dbTransId", request.dbTransId, ", Comment {",
                request.Comment, "}");
}

std::string describe(const CSTARTDBTRANSACTION& request, const TREQUESTINFO&) {
    return line("DB_TRANS_OPEN TransactId", request.TransactId, ", Comment {", request.Comment, "}");
}

std::string describe(const CSQL_CLOSE& request, const TREQUESTINFO&) {
    return line("SQL_FREE Handle", request.Handle, ", Comment {", request.Comment, "}");
}

std::string describe(const CDB_BLOB_CTRLMSG& request, const TREQUESTINFO& info) {
    const TDBCTRLREC& control = request.ctrlData;
    return line(Blob_Operation_Image(control.operation, control.bDbsOperation), ", dbTransId", id_of(info), " blobColName ",
                request.blobColName, ", bBlobIsNULL ", request.bBlobIsNULL, ", fileName {", request.fileName, "}, kContext",
                request.kContext);
}

std::string describe(const CSQL_FETCH& request, const TREQUESTINFO& info) {
    return line("SQL_FETCH TransactId", request.TransactId, ", dbTransId", id_of(info), ", Handle", request.Handle, ", MaxRows",
                request.MaxRows, ", Comment {", request.Comment, "}");
}

std::string describe(const CSQL_BINDIN& request, const TREQUESTINFO& info) {
    return line("SQL_BINDIN TransactId", request.TransactId, ", dbTransId", id_of(info), ", Handle", request.Handle,
                ", Comment {", request.Comment, "}");
}

std::string describe(const CSQL_PREPARE& request, const TREQUESTINFO& info) {
    return line("SQL_PREPARE TransactId", request.TransactId, ", dbTransId", id_of(info), ", Handle", request.Handle,
                ", Statement {", request.Statement, "}, bBindIn ", request.bBindIn, ", FetchSize", request.FetchSize, ", colNr",
                request.colKinds.size(), ", Comment {", request.Comment, "}");
}

std::string describe(const CSQL_EXECPROC& request, const TREQUESTINFO& info) {
    return line("SQL_EXEC_PROC TransactId", request.TransactId, ", dbTransId", id_of(info), ", Statement {", request.Statement,
                "}, Comment {", request.Comment, "}");
}

std::string describe(const CSQL_EXECDIRECT& request, const TREQUESTINFO& info) {
    return line("SQL_EXEC_DIRECT TransactId", request.TransactId, ", dbTransId", id_of(info), ", Handle", request.Handle,
                ", Statement {", request.Statement, "}, Comment {", request.Comment, "}");
}

std::string describe(const CREFRESHTAB& request, const TREQUESTINFO&) {
    return line("DB_REFRESH_TABLE TransactId", request.TransactId, ", DbTableId", Object{request.DbTableId}, ", Comment {",
                request.Comment, "}");
}

std::string describe(const CSQL_SELECTMSG& request, const TREQUESTINFO&) {
    return line("SQL_SELECT TransactId", request.TransactId, ", dbTransId", request.dbTransId, ", DbTableId",
                Object{request.DbTableId}, ", Statement {", request.Statement, "}, connectString {",
                Masked_Connect_String(request.connectString), "}, MaxRows", request.MaxRows, ", Comment {", request.Comment,
                "}");
}

std::string describe(const CSQL_CONNECTMSG& request, const TREQUESTINFO&) {
    return line("SQL_CONNECT TransactId", request.TransactId, ", dbTransId", request.dbTransId, ", Handle", request.Handle,
                ", connectString {", Masked_Connect_String(request.connectString), "}, DbTableId", Object{request.DbTableId},
                ", Comment {", request.Comment, "}");
}

std::string describe(const CPG_CONNECTMSG& request, const TREQUESTINFO&) {
    return line("PG_CONNECT TransactId", request.TransactId, ", dbTransId", request.dbTransId, ", DbTableId",
                Object{request.DbTableId}, ", pgSize", request.pgSize, ", where {", request.where, "}, orderBy {",
                request.orderBy, "}, Mode", request.Mode, ", OraHint {", request.OraHint, "}, Comment {", request.Comment, "}");
}

std::string describe(const CDB_CONNECTMSG& request, const TREQUESTINFO&) {
    return line("DB_CONNECT TransactId", request.TransactId, ", dbTransId", request.dbTransId, ", DbTableId",
                Object{request.DbTableId}, ", Comment {", request.Comment, "}");
}

std::string describe(const CDB_CTRLMSG& request, const TREQUESTINFO&) {
    const TDBCTRLREC& control = request.ctrlData;
    const std::string_view operation = enumeration::image(control.operation).substr(std::string_view("DB_").size());
    return line(control.bDbsOperation ? "DBS_" : "DB_", operation, " TransactId", control.TransactId, ", dbTransId",
                control.dbTransId, ", Handle", control.Handle, ", DbTableId", Object{control.DbTableId}, " , Condition {",
                control.Condition, "}, MaxRows", control.MaxRows, ", OraHint {", control.OraHint, "}, Comment {",
                control.Comment, "}");
}

std::string describe(const CPG_CTRLMSG& request, const TREQUESTINFO& info) {
    return line(strutils::Remove_Blanks(Pg_Operation_Image(request.operation)), " TransactId", request.TransactId,
                ", dbTransId", id_of(info), ", Handle", request.Handle, ", DbTableId", Object{request.DbTableId}, ", pageNr",
                request.pageNr, ", rowInPage", request.rowInPage, ", OraHint {", request.OraHint, "}, Comment {",
                request.Comment, "}");
}

std::string describe(const m::o::CGETDBP& request, const TREQUESTINFO&) {
    return line("Browser open, User", request.User, ", TableId", Object{request.TableId}, ", PageSize", request.PageSize,
                ", Condition {", request.Condition, "}, OrderBy {", request.OrderBy, " }, TransactId", request.TransactId,
                ", Comment {", request.Comment, "}");
}

std::string describe(const m::o::CDBPCTRL& request, const TREQUESTINFO& info) {
    std::string text = line("Browser control, User", request.User, ", TableId", Object{request.TableId}, ", ConnectId",
                            request.ConnectId, ", Control ", request.Control, ", PageNr", request.PageNr, ", PageSize",
                            request.PageSize, ", Condition {", request.Condition, "}, OrderBy {", request.OrderBy, "}");
    if (request.Control == mess32::TLISTCOMMAND::REFRESHLST) {
        text += line(", OrigCondition {", info.condition, "}, OrigOrderBy {", info.order_by, "}");
    }
    return text;
}

std::string describe(const m::o::DBSNV& request, const TREQUESTINFO&) {
    return line("Browser edit, ConnectId", request.ConnectId, ", Action ", request.Action, ", Row", request.Row, ", Col",
                request.Col, ", TransactId", request.TransactId, ", Value ", global::textutils::Value_Image(request.value));
}

// Describes a request that closes a handle.
std::string describe(const m::CTRANSSTATUS& request, const TREQUESTINFO& info) {
    const THANDLEKIND kind = info.handle ? info.handle->kind : THANDLEKIND::SQL_DATABASE;
    std::string text = line(Close_Label(kind), " TransactId", request.status.TID, ", dbTransId", id_of(info));
    if (kind == THANDLEKIND::BROWSER || kind == THANDLEKIND::PAGE) {
        text +=
            line(", TableId", Object{info.handle->table->id}, ", where {", info.condition, "}, orderBy {", info.order_by, "}");
    }
    return text + line(", Comment {", comment_of(info), "}");
}

// Finds the description by the exact class of the request.
template <class... Classes>
std::string describe_one_of(const m::CMESSAGE& request, const TREQUESTINFO& info) {
    std::string text;
    const bool is_known =
        ((typeid(request) == typeid(Classes) && (text = describe(static_cast<const Classes&>(request), info), true)) || ...);
    if (!is_known) throw errors::PROGRAM_ERROR(expanded_name(typeid(request)) + " has no description");
    return text;
}

} // namespace

TREQUESTINFO SaveRequestInfo(const TMSGQUEUEEL& request, TCONDETAIL& con) {
    const TOPENHANDLE* const open = con.handles.find(request.fields().Handle);
    if (!open) return {};
    if (!open->browser) return {.handle = open->Det};
    try {
        return {.handle = open->Det, .condition = open->browser->condition, .order_by = open->browser->order_by};
    } catch (const std::exception&) {
        Log_Request_Error(con, "Error in SaveRequestInfo, operation " + std::string(enumeration::image(request.kind)) +
                                   " exception " + assertutils::information(assertutils::occurrence()));
        return {.handle = open->Det};
    }
}

std::string Describe_Request(const m::CMESSAGE& request, const TREQUESTINFO& info) {
    return describe_one_of<CDBTRANSACTIONCONTROL, CSTARTDBTRANSACTION, CSQL_CLOSE, CDB_BLOB_CTRLMSG, CSQL_FETCH, CSQL_BINDIN,
                           CSQL_PREPARE, CSQL_EXECPROC, CSQL_EXECDIRECT, CREFRESHTAB, CSQL_SELECTMSG, CSQL_CONNECTMSG,
                           CPG_CONNECTMSG, CDB_CTRLMSG, CDB_CONNECTMSG, CPG_CTRLMSG, m::CTRANSSTATUS, m::o::CGETDBP,
                           m::o::CDBPCTRL, m::o::DBSNV>(request, info);
}

void Trace_Processing(const m::CMESSAGE& request) {
    if (!debuginfo::Is_On(arguments::Trace.msg_in)) return;
    cono::Put_Line("PROCESSING: " + std::string(messages::External_Name(request)) +
                       " prio =" + number::image(request.header.priority) + " ",
                   cono::Line_Kind::D);
}

} // namespace utility
