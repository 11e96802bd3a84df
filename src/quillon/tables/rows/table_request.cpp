#include "quillon/tables/rows/table_request.h"

#include <algorithm>
#include <atomic>
#include <utility>

#include "quillon/state/db_log.h"
#include "quillon/tables/rows/logical_connect.h"
#include "values/global/record.h"

namespace utility {

using namespace nrstruct_sql;
using mess32::TRESULTCODE;

namespace {

// Returns an id for the handle of a direct request. No client uses these numbers. The id of the request itself cannot be used,
// because an open handle may have it.
std::int32_t own_handle_id() {
    static std::atomic<std::uint32_t> count = 0;
    constexpr std::uint32_t first = 0x8000'0000, most = 0x3FFF'FFFF;
    return static_cast<std::int32_t>(first + (++count & most));
}

Refusal Refuse_Writing(TDBDETAIL& database, const TTABLEDETAIL& table, const TREFUSEDACCESS& access) {
    if (table.definition.get()->access_right() == TTABLEDEFINITION::read_and_write) {
        Report_Read_Only(database, access);
    } else {
        Report_Access_Denied(database, access, Need::write, CommentForm::opened_in);
    }
    return {.result = TRESULTCODE::EDIT_DISABLE};
}

// Whether the table's definitions are still those that the client knew. A direct request has opened its handle itself, with the
// present definitions.
bool do_definitions_hold(const TMSGQUEUEEL& request, const TOPENHANDLE& handle) {
    const TTABLEDEFINITIONS &sent = request.definitions, opened = handle.columns->definitions();
    if (!sent.table) return true; // the request does not come from a client
    const std::shared_ptr<TTABLEDETAIL>& table = handle.Det->table;
    return Find_Table(table->id) == table && (request.handle ? Still_Hold(opened, sent) : Still_Hold(sent, opened));
}

} // namespace

std::optional<Refusal> Check_Handle(const Worker& worker, const TOPENHANDLE& handle, std::string_view operation, Need need) {
    const TMSGQUEUEEL& request = worker.request();
    const TTRANSDETAIL& Det = *handle.Det;
    const std::string prefix = std::string(std::string_view(worker.con.name)).append(operation);
    if (!do_definitions_hold(request, handle)) {
        Db_Log(worker.con, prefix + " - the definition of table " + Det.name + " has changed, the request is refused");
        return Refusal{.result = TRESULTCODE::STRUCT_CHANGE};
    }
    if (need == Need::read || Det.may_write_now()) return std::nullopt;
    const auto table = Det.table->definition.get();
    const TREQUESTFIELDS fields = request.fields();
    return Refuse_Writing(*worker.con.database, *Det.table,
                          {.prefix = prefix,
                           .object_name = table->name(),
                           .comment = request.handle ? std::string_view(Det.comment) : fields.Comment,
                           .bSendDebug = fields.bSendDebug,
                           .TransactId = fields.TransactId});
}

TableRequest::TableRequest(Worker& worker, const m::db::TDBCTRLREC& request, std::shared_ptr<TTABLEDETAIL> table,
                           TCONTEXTKIND kind)
    : worker_(worker), con_(worker.con), request_(request), table_(std::move(table)), kind_(kind),
      label_(enumeration::image(kind)) {
    label_.resize(std::max<std::size_t>(label_.size(), 10), ' ');
}

// --- the handle

std::optional<Refusal> TableRequest::open(TRESULTCODE without_right) {
    if (!request_.bDbsOperation) {
        Trans_Find2(request_.Handle); // this call only writes its trace
        handle_ = worker_.handle();
        if (!handle_ || !handle_->columns) {
            worker_.trace("Transaction" + number::image(request_.Handle) + " not found.");
            return After_SQL_Error(TRESULTCODE::QLN_SEQUENCE_ERROR);
        }
        table_ = handle_->Det->table;
    }
    if (table_->definition.get()->access_right() == TTABLEDEFINITION::no_access) {
        Report_Access_Denied(*con_.database, refused_access(), is_reading() ? Need::read : Need::write, CommentForm::opened_in);
        return Refusal{.result = without_right};
    }
    if (request_.bDbsOperation) {
        if (auto refusal = open_own_handle()) return refusal;
    }
    return Check_Handle(worker_, *handle_, enumeration::image(kind_), is_reading() ? Need::read : Need::write);
}

std::optional<Refusal> TableRequest::open_own_handle() {
    const TOPENEDTABLE opened =
        Open_Table_Connect(worker_, table_,
                           {.kind = kind_,
                            .id = own_handle_id(),
                            .owner = request_.idOwner,
                            .accessMode = static_cast<std::uint8_t>(is_reading() ? 1 : 3),
                            .description = std::string(std::string_view(con_.name)) + label_ + "\r\n" + request_.Comment});
    handle_ = opened.handle;
    if (!handle_) return After_SQL_Error(opened.result);
    worker_.owns(*handle_);
    return std::nullopt;
}

std::optional<Refusal> TableRequest::make_ready() {
    if (request_.bDbsOperation) return std::nullopt; // this was done when the handle was opened
    if (!worker_.is_ready_for(*handle_, kind_)) return After_SQL_Error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
    return std::nullopt;
}

TREFUSEDACCESS TableRequest::refused_access() {
    report_prefix_ = std::string(std::string_view(con_.name)).append(enumeration::image(kind_));
    report_name_ = table_->definition.get()->name();
    return {.prefix = report_prefix_,
            .object_name = report_name_,
            .comment = handle_ && !request_.bDbsOperation ? handle_->Det->comment : request_.Comment,
            .bSendDebug = request_.bSendDebug,
            .TransactId = request_.TransactId};
}

// --- the condition

TWHERE TableRequest::condition(const global::TUNIVAL& record) const {
    if (!request_.Condition.empty()) return {.text = request_.Condition, .keys = {}, .values = request_.conditionValue};
    if (request_.operation == m::db::TDBOPERATION::DB_INSERT || columns().table->key_columns.empty()) return {};
    if (record.kind() != global::TUNIVALKIND::REC || !has_structure(record, "condition cannot be created!")) return {};
    return Where_Keys(columns(), record, con_);
}

bool TableRequest::has_structure(const global::TUNIVAL& record, const char* consequence) const {
    return agree(" Structure definition HOBJ", record.record().word, columns().table->table.structure_id, consequence);
}

std::optional<Refusal> TableRequest::check_keys(const TWHERE& where, const global::TUNIVAL& record, std::int32_t rows) const {
    for (std::int32_t row = 1; where.keys.key_mode && row <= rows; ++row) {
        if (!Loses_A_Key(columns(), where.keys, record, row)) continue;
        worker_.trace(label_ + " error: a key value cannot be used in the condition");
        return After_SQL_Error(TRESULTCODE::BAD_CONDITION);
    }
    return std::nullopt;
}

} // namespace utility
