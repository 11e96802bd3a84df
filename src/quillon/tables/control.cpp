// Reading and writing the rows of a table on request: through a logical connect that the client has opened, or directly, when
// one is opened for the request alone.
#include <atomic>
#include <memory>
#include <optional>
#include <string>
#include <utility>

#include "foundation/text/image.h"
#include "messages/m-db/answers.h"
#include "process/threadvalue.h"
#include "quillon/core/access.h"
#include "quillon/core/refresh.h"
#include "quillon/records/db_log.h"
#include "quillon/tables/connect.h"
#include "quillon/tables/constraints.h"
#include "quillon/tables/executors.h"
#include "quillon/tables/record_read.h"
#include "quillon/tables/record_write.h"
#include "quillon/worker/close.h"
#include "values/global/record.h"

namespace utility {

using namespace nrstruct_sql;
using m::db::TDBOPERATION;
using mess32::TRESULTCODE;
using mess32::TTRANSSTATUS;

namespace {

TCONTEXTKIND context_kind(const m::db::TDBCTRLREC& request) {
    if (!enumeration::is_listed(request.operation)) throw errors::RANGE_ERROR("no such operation");
    const TCONTEXTKIND first = request.bDbsOperation ? TCONTEXTKIND::DBS_READ : TCONTEXTKIND::DB_READ;
    return static_cast<TCONTEXTKIND>(enumeration::code(first) + enumeration::code(request.operation));
}

// The handle of a direct request. Inside a database transaction it may outlive the request, whose own id is free again after
// its answer, so it has a number that no client uses.
std::int32_t own_handle_id() {
    static std::atomic<std::uint32_t> count = 0;
    constexpr std::uint32_t first = 0x8000'0000, most = 0x3FFF'FFFF;
    return static_cast<std::int32_t>(first + (++count & most));
}

class TableControl {
public:
    TableControl(Worker& worker, const m::db::CDB_CTRLMSG& message, const std::shared_ptr<TTABLEDETAIL>& table)
        : worker_(worker), con_(worker.con), request_(message.ctrlData), priority_(message.header.priority), table_(table),
          kind_(context_kind(request_)), name_(enumeration::image(kind_)), label_(name_) {
        label_.resize(10, ' ');
    }

    void run() {
        Db_Trace(con_, label_ + " BEG");
        std::optional<Refusal> refusal;
        try {
            refusal = execute();
        } catch (...) {
            undo_changes(con_);
            close_own_handle();
            throw;
        }
        close_own_handle();
        Db_Trace(con_, label_ + " END");
        if (refusal) return worker_.refuse(*refusal);
        worker_.answer(std::move(answer_));
    }

private:
    bool is_reading() const { return request_.operation == TDBOPERATION::DB_READ; }
    const TTABLECOLUMNS& columns() const { return *handle_->columns; }

    std::optional<Refusal> execute() {
        if (auto refusal = open()) return refusal;
        if (!is_reading() && !handle_->Det->may_write) return refuse_writing();
        worker_.at(U_DATABASECONTROL(2));
        if (!request_.bDbsOperation) {
            if (!worker_.is_ready_for(*handle_)) return After_SQL_Error(TRESULTCODE::QLN_CONNECTION_BROKEN_ERROR);
            worker_.set_context(kind_, *handle_->Det);
        }
        // After a repair, the rows that an insert-or-update has inserted would be gone.
        worker_.Retry = request_.operation != TDBOPERATION::DB_INSUPD;
        return is_reading() ? read(condition()) : write(condition());
    }

    // --- the handle

    std::optional<Refusal> open() {
        if (!request_.bDbsOperation) {
            const auto known = Trans_Find2(request_.Handle);
            if (known && known->worker == worker_.record) handle_ = worker_.handle();
            if (!handle_ || !handle_->columns) {
                worker_.trace("Transaction" + number::image(request_.Handle) + " not found.");
                return After_SQL_Error(TRESULTCODE::QLN_SEQUENCE_ERROR);
            }
            table_ = handle_->Det->table;
        }
        if (table_->definition.get()->access_right() == TTABLEDEFINITION::no_access) {
            Report_Access_Denied(*con_.database, refused_access(), is_reading() ? Need::read : Need::write,
                                 CommentForm::opened_in);
            return Refusal{.result = TRESULTCODE::INVALID_ACCESS};
        }
        if (!request_.bDbsOperation) return std::nullopt;

        const TOPENEDTABLE opened =
            Open_Table_Connect(worker_, table_,
                               {.kind = kind_,
                                .id = own_handle_id(),
                                .owner = request_.idOwner,
                                .accessMode = static_cast<std::uint8_t>(is_reading() ? 1 : 3),
                                .description = std::string(std::string_view(con_.name)) + label_ + "\r\n" + request_.Comment});
        handle_ = opened.handle;
        worker_.at(U_DATABASECONTROL(1));
        if (!handle_) return After_SQL_Error(opened.result);
        return std::nullopt;
    }

    void close_own_handle() {
        if (!request_.bDbsOperation || !handle_) return;
        const std::shared_ptr<const TTRANSDETAIL> Det = std::exchange(handle_, nullptr)->Det;
        Close_Transaction(worker_, Det->id, false);
        if (Det->is_in_transaction() && Det->refresh_pending) return; // the commit needs it
        Trans_Free(*Det);
        con_.handles.close(Det->id);
    }

    TREFUSEDACCESS refused_access() {
        report_prefix_ = std::string(std::string_view(con_.name)) + name_;
        report_name_ = table_->definition.get()->name();
        return {.prefix = report_prefix_,
                .object_name = report_name_,
                .comment = handle_ && !request_.bDbsOperation ? handle_->Det->comment : request_.Comment,
                .bSendDebug = request_.bSendDebug,
                .TransactId = request_.TransactId};
    }

    Refusal refuse_writing() {
        if (table_->definition.get()->access_right() == TTABLEDEFINITION::read_and_write) {
            Report_Read_Only(*con_.database, refused_access());
        } else {
            Report_Access_Denied(*con_.database, refused_access(), Need::write, CommentForm::opened_in);
        }
        return {.result = TRESULTCODE::EDIT_DISABLE};
    }

    // --- the condition

    // The client's own or, without one, the keys in its record.
    TWHERE condition() const {
        if (!request_.Condition.empty()) return {.text = request_.Condition, .keys = {}, .values = request_.conditionValue};
        if (request_.operation == TDBOPERATION::DB_INSERT || columns().table->key_columns.empty()) return {};
        const global::TUNIVAL& record = key_record();
        if (record.kind() != global::TUNIVALKIND::REC || !has_structure(record, "condition cannot be created!")) return {};
        return Where_Keys(columns(), record, con_);
    }

    const global::TUNIVAL& key_record() const {
        return request_.dataValue.kind() == global::TUNIVALKIND::REC ? request_.dataValue : request_.conditionValue;
    }

    bool has_structure(const global::TUNIVAL& record, const char* consequence) const {
        return agree(" Structure definition HOBJ", record.record().word, columns().table->table.structure_id, consequence);
    }

    template <class Number>
    bool agree(const char* what, Number of_value, Number of_table, const char* consequence) const {
        if (of_value == of_table) return true;
        worker_.trace(label_ + what + " of condition value (" + number::image(of_value) + ") and table (" +
                      number::image(of_table) + ") differ, " + consequence);
        return false;
    }

    bool loses_a_key(const TWHERE& where) const {
        if (!where.keys.key_mode) return false;
        const global::TUNIVAL& record = key_record();
        const std::int32_t rows = request_.operation == TDBOPERATION::DB_DELETE ? 1 : global::Rec_Rows(record);
        for (std::int32_t row = 1; row <= rows; ++row) {
            if (Loses_A_Key(columns(), where.keys, record, row)) return true;
        }
        return false;
    }

    // --- reading

    std::optional<Refusal> read(const TWHERE& where) {
        std::int32_t sent = 0;
        const TREADING reading{.table = columns(),
                               .where = where,
                               .rows = request_.MaxRows,
                               .row_limit = con_.parameters().MR,
                               .send_block = [&](const global::TUNIVAL& block) {
                                   Send({.message = rows_answer(block, sent), .priority = priority_});
                                   ++sent;
                               }};
        worker_.at(U_DATABASECONTROL(9));
        const TREADROWS result = EventRead(reading, con_, worker_.caller());
        worker_.at(U_DATABASECONTROL(10));
        if (!result.success) return worker_.failure(AfterRepair::broken_connection);
        if (result.rows.kind() != global::TUNIVALKIND::REC) return After_SQL_Error(TRESULTCODE::TOO_MANY_ROWS_IN_SELECT);
        auto answer = rows_answer(result.rows, m::db::CDB_ANSREADMSG::last_block);
        if (result.has_more) answer->status.result = TRESULTCODE::TOO_MANY_ROWS_IN_SELECT;
        answer_ = std::move(answer);
        return std::nullopt;
    }

    std::unique_ptr<m::db::CDB_ANSREADMSG> rows_answer(const global::TUNIVAL& rows, std::int32_t counter) const {
        auto answer =
            Status_Answer<m::db::CDB_ANSREADMSG>(request_.TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS);
        answer->Rows = global::qln::CBLOB_DBVAL::Set_Value(rows);
        answer->counter = counter;
        return answer;
    }

    // --- writing

    std::optional<Refusal> write(const TWHERE& where) {
        if (request_.operation != TDBOPERATION::DB_INSERT && where.text.empty()) {
            if (request_.operation == TDBOPERATION::DB_DELETE)
                worker_.trace(label_ + " error: condition not specified and key not defined");
            return After_SQL_Error(TRESULTCODE::BAD_CONDITION);
        }
        if (request_.operation != TDBOPERATION::DB_DELETE) {
            if (auto refusal = check_value()) return refusal;
        }
        if (loses_a_key(where)) {
            worker_.trace(label_ + " error: a key value cannot be used in the condition");
            return After_SQL_Error(TRESULTCODE::BAD_CONDITION);
        }
        if (!write_rows(where)) {
            Refusal failure = worker_.failure(AfterRepair::broken_connection);
            undo_changes(con_); // also what the first half of an insert-or-update has done
            return failure;
        }
        handle_->Det->refresh_pending = true;
        if (!request_.bDbsOperation && con_.auto_commit) refresh_others(); // else the end of the handle or the commit does
        answer_ = Status_Answer<m::CTRANSSTATUS>(request_.TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS);
        return std::nullopt;
    }

    std::optional<Refusal> check_value() const {
        const char* const consequence = request_.operation == TDBOPERATION::DB_INSERT   ? "value cannot be inserted!"
                                        : request_.operation == TDBOPERATION::DB_UPDATE ? "value cannot be updated!"
                                                                                        : "value cannot be insupdated!";
        const global::TUNIVAL& value = request_.dataValue;
        const std::size_t width = columns().structure ? columns().structure->columns.size() : 0;
        if (value.kind() != global::TUNIVALKIND::REC || !has_structure(value, consequence) ||
            !agree(" Columns number", global::Rec_Columns(value), static_cast<std::int32_t>(width), consequence))
            return After_SQL_Error(TRESULTCODE::QLN_SEQUENCE_ERROR);
        if (Check_Not_Null_Constraints(con_, label_, columns(), value)) return std::nullopt;
        worker_.trace(threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        return After_SQL_Error(TRESULTCODE::ODBC_ERROR);
    }

    // Makes the call between two positions, of which `first` is the first.
    template <class Call>
    auto between(int first, Call&& call) const {
        worker_.at(U_DATABASECONTROL(first));
        const auto result = call();
        worker_.at(U_DATABASECONTROL(first + 1));
        return result;
    }

    bool write_rows(const TWHERE& where) {
        const TWRITTENROWS written{columns(), request_.dataValue};
        const Caller caller = worker_.caller();
        switch (request_.operation) {
        case TDBOPERATION::DB_INSERT: return between(11, [&] { return InsertRecord(written, con_, caller); }) == Inserted::all;
        case TDBOPERATION::DB_UPDATE: return between(13, [&] { return UpdateRecord(written, where, con_, caller); });
        case TDBOPERATION::DB_DELETE: return between(15, [&] { return DeleteRecord(columns(), where, con_, caller); });
        default: break;
        }
        TROWERRORS errors;
        const Inserted inserted = between(17, [&] { return InsertRecord(written, con_, caller, &errors); });
        return inserted == Inserted::all ||
               (inserted == Inserted::some && between(19, [&] { return UpdateRecord(written, where, con_, caller, &errors); }));
    }

    void refresh_others() const {
        handle_->Det->refresh_pending = false;
        const std::int32_t refreshes =
            Refresh_Table({.table_id = table_->id, .Comment = "Triggered by " + label_ + " " + handle_->Det->name});
        if (refreshes > 0) Db_Trace(con_, label_ + " triggered" + number::image(refreshes) + " refresh(s)");
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::db::TDBCTRLREC& request_;
    const std::uint32_t priority_;
    std::shared_ptr<TTABLEDETAIL> table_;
    const TCONTEXTKIND kind_;
    const std::string name_;
    std::string label_; // the same, 10 characters wide
    std::string report_prefix_, report_name_;

    TOPENHANDLE* handle_ = nullptr;
    std::unique_ptr<m::CMESSAGE> answer_; // after success
};

} // namespace

void Exec_Db_Ctrl(Worker& worker, const m::db::CDB_CTRLMSG& request, TMSGQUEUEEL& element) {
    TableControl(worker, request, element.table).run();
}

} // namespace utility
