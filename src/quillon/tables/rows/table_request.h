// The steps that all requests on the rows of a table have in common: the logical connect, the check of the access right, and
// the condition.
//
// A request names a logical connect that its client has opened, or works directly on a table. For a direct request, a logical
// connect is opened, and the worker closes it again.
//
//     TableRequest rows(worker, message.ctrlData, element.table, TCONTEXTKIND::DB_UPDATE);
//     if (auto refusal = rows.open(TRESULTCODE::INVALID_ACCESS)) ...
//     if (auto refusal = rows.make_ready()) ...
//     const TWHERE where = rows.condition(record);
//     ...
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "foundation/text/numbers/image.h"
#include "quillon/reports/access.h"
#include "quillon/tables/rows/key_condition.h"
#include "quillon/worker/worker.h"

namespace utility {

// Checks a request on the rows of a handle's table. Returns none if the definitions have not changed since the handle was
// opened and the request was sent, and if the handle has the access right that the request needs. Otherwise it returns the
// refusal, and logs it with the name of this operation.
std::optional<Refusal> Check_Handle(const Worker& worker, const TOPENHANDLE& handle, std::string_view operation, Need need);

class TableRequest {
public:
    // The table is that of a direct request. The kind names the operation in traces and reports.
    TableRequest(Worker& worker, const m::db::TDBCTRLREC& request, std::shared_ptr<TTABLEDETAIL> table, TCONTEXTKIND kind);

    bool is_reading() const { return request_.operation == m::db::TDBOPERATION::DB_READ; }
    const std::string& label() const { return label_; } // the operation, at least 10 characters wide

    // Finds or opens the handle, and checks that it allows the operation. `without_right` is the result for a table that may
    // not even be read.
    std::optional<Refusal> open(mess32::TRESULTCODE without_right);
    // Repairs the connection of a client's handle where it must, and makes the session work for that client.
    std::optional<Refusal> make_ready();

    // --- after `open` has succeeded

    TOPENHANDLE& handle() const { return *handle_; }
    const TTABLEDETAIL& table() const { return *table_; }
    const TTABLECOLUMNS& columns() const { return *handle_->columns; }

    // The client's own condition or, if it has none, the keys in the first row of a record. There is no condition for a value
    // that is no record.
    nrstruct_sql::TWHERE condition(const global::TUNIVAL& record) const;

    // Both functions compare the value with the table, and trace a difference and its consequence.
    bool has_structure(const global::TUNIVAL& record, const char* consequence) const;
    template <class Number>
    bool agree(const char* what, Number of_value, Number of_table, const char* consequence) const {
        if (of_value == of_table) return true;
        worker_.trace(label_ + what + " of condition value (" + number::image(of_value) + ") and table (" +
                      number::image(of_table) + ") differ, " + consequence);
        return false;
    }

    // Refuses a condition that leaves out a key for which one of the record's first `rows` rows has a value.
    std::optional<Refusal> check_keys(const nrstruct_sql::TWHERE& where, const global::TUNIVAL& record,
                                      std::int32_t rows) const;

private:
    std::optional<Refusal> open_own_handle();
    TREFUSEDACCESS refused_access();

    Worker& worker_;
    TCONDETAIL& con_;
    const m::db::TDBCTRLREC& request_;
    std::shared_ptr<TTABLEDETAIL> table_;
    const TCONTEXTKIND kind_;
    std::string label_;
    std::string report_prefix_, report_name_;
    TOPENHANDLE* handle_ = nullptr;
};

} // namespace utility
