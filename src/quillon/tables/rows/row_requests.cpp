// Reading and writing the rows of a table on request.
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "foundation/text/numbers/image.h"
#include "messages/m-db/answers.h"
#include "process/threads/last_sql_error.h"
#include "quillon/reports/refresh.h"
#include "quillon/state/db_log.h"
#include "quillon/tables/executors.h"
#include "quillon/tables/rows/constraints.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/record_write.h"
#include "quillon/tables/rows/table_request.h"
#include "quillon/worker/large_answers.h"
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

class TableControl {
public:
    TableControl(Worker& worker, const m::db::CDB_CTRLMSG& message, const std::shared_ptr<TTABLEDETAIL>& table)
        : worker_(worker), con_(worker.con), request_(message.ctrlData), priority_(message.header.priority),
          rows_(worker, request_, table, context_kind(request_)), label_(rows_.label()) {}

    void run() {
        Db_Trace(con_, label_ + " BEG");
        const std::optional<Refusal> refusal = execute();
        worker_.close_own_handle();
        Db_Trace(con_, label_ + " END");
        if (refusal) return worker_.refuse(*refusal);
        worker_.answer(unsent_);
    }

private:
    const TTABLECOLUMNS& columns() const { return rows_.columns(); }

    std::optional<Refusal> execute() {
        if (auto refusal = rows_.open(TRESULTCODE::INVALID_ACCESS)) return refusal;
        worker_.at(U_DATABASECONTROL(request_.bDbsOperation ? 1 : Is_Not_Open(worker_.con) ? 5 : 2));
        if (auto refusal = rows_.make_ready()) return refusal;
        const TWHERE where = rows_.condition(key_record());
        return rows_.is_reading() ? read(where) : write(where);
    }

    const global::TUNIVAL& key_record() const {
        return request_.dataValue.kind() == global::TUNIVALKIND::REC ? request_.dataValue : request_.conditionValue;
    }

    // --- reading

    std::optional<Refusal> read(const TWHERE& where) {
        std::int32_t sent = 0;
        const TREADING reading{.table = columns(),
                               .where = where,
                               .rows = request_.MaxRows,
                               .row_limit = con_.parameters().MR,
                               .send_block = [&](const global::TUNIVAL& block) {
                                   send_or_keep({rows_answer(block, sent++), priority_});
                               }};
        worker_.at(U_DATABASECONTROL(9));
        const TREADROWS result = EventRead(reading, con_, worker_.caller());
        worker_.at(U_DATABASECONTROL(10));
        if (!result.success) return worker_.failure(AfterRepair::broken_connection);
        if (result.rows.kind() != global::TUNIVALKIND::REC) return After_SQL_Error(TRESULTCODE::TOO_MANY_ROWS_IN_SELECT);
        auto answer = rows_answer(result.rows, m::db::CDB_ANSREADMSG::last_block);
        if (result.has_more) answer->status.result = TRESULTCODE::TOO_MANY_ROWS_IN_SELECT;
        unsent_.push_back({std::move(answer), priority_});
        return std::nullopt;
    }

    // The statement that reads the rows can lock the table, so it must not wait for the network.
    void send_or_keep(Answer block) {
        if (!unsent_.empty() || !Send_If_There_Is_Room(block)) unsent_.push_back(std::move(block));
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
        if (where.keys.key_mode) {
            const std::int32_t count = request_.operation == TDBOPERATION::DB_DELETE ? 1 : global::Rec_Rows(key_record());
            if (auto refusal = rows_.check_keys(where, key_record(), count)) return refusal;
        }
        if (!write_rows(where)) {
            Refusal failure = worker_.failure(AfterRepair::broken_connection);
            undo_changes(con_); // this also undoes the inserts of an insert-or-update
            return failure;
        }
        if (!con_.auto_commit) {
            con_.changed_tables.insert(rows_.table().id); // the commit refreshes them
        } else if (request_.bDbsOperation) {
            rows_.handle().Det->refresh_pending = true; // the refresh follows when the handle is closed, which also commits
        } else {
            refresh_others();
        }
        unsent_.push_back(
            {Status_Answer<m::CTRANSSTATUS>(request_.TransactId, {.result = TRESULTCODE::OK}, TTRANSSTATUS::TR_SUCCESS),
             priority_});
        return std::nullopt;
    }

    std::optional<Refusal> check_value() const {
        const char* const consequence = request_.operation == TDBOPERATION::DB_INSERT   ? "value cannot be inserted!"
                                        : request_.operation == TDBOPERATION::DB_UPDATE ? "value cannot be updated!"
                                                                                        : "value cannot be insupdated!";
        const global::TUNIVAL& value = request_.dataValue;
        const std::size_t width = columns().structure ? columns().structure->columns.size() : 0;
        if (value.kind() != global::TUNIVALKIND::REC || !rows_.has_structure(value, consequence) ||
            !rows_.agree(" Columns number", global::Rec_Columns(value), static_cast<std::int32_t>(width), consequence))
            return After_SQL_Error(TRESULTCODE::QLN_SEQUENCE_ERROR);
        if (Check_Not_Null_Constraints(con_, label_, columns(), value)) return std::nullopt;
        worker_.trace(threadvalue_errormsg::SQLERROR_ATTRIBUTE);
        return After_SQL_Error(TRESULTCODE::ODBC_ERROR);
    }

    // Makes the call between two position codes. `first` is the first of them.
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
        const std::int32_t refreshes =
            Refresh_Table({.table_id = rows_.table().id, .Comment = "Triggered by " + label_ + " " + rows_.handle().Det->name});
        if (refreshes > 0) Db_Trace(con_, label_ + " triggered" + number::image(refreshes) + " refresh(s)");
    }

    Worker& worker_;
    TCONDETAIL& con_;
    const m::db::TDBCTRLREC& request_;
    const std::uint32_t priority_;
    TableRequest rows_;
    const std::string& label_;
    std::vector<Answer> unsent_; // the blocks that have to wait; after success, also the last part of the answer
};

} // namespace

void Exec_Db_Ctrl(Worker& worker, const m::db::CDB_CTRLMSG& request, TMSGQUEUEEL& element) {
    TableControl(worker, request, element.table).run();
}

} // namespace utility
