// What all requests on the rows of a table begin and end with: the logical connect, the access right, the condition.
//
// A request works through a logical connect that its client has opened, or directly: then one is opened for it alone.
//
//     TableRequest rows(worker, message.ctrlData, element.table, TCONTEXTKIND::DB_UPDATE);
//     if (auto refusal = rows.open(TRESULTCODE::INVALID_ACCESS)) ...
//     if (auto refusal = rows.make_ready()) ...
//     const TWHERE where = rows.condition(record);
//     ...
//     rows.close(); // on every way out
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

// Before a request works on the rows of a handle's table: none when the definitions by which the handle was opened are still
// those that the request was sent under, and the handle has the right that it needs. Otherwise why it is refused, which is
// logged as that of this operation.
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
    // Closes the handle of a direct request, if there is one.
    void close();

    // --- after `open` has succeeded

    TOPENHANDLE& handle() const { return *handle_; }
    const TTABLEDETAIL& table() const { return *table_; }
    const TTABLECOLUMNS& columns() const { return *handle_->columns; }

    // The client's own or, without one, the keys in the first row of a record; none for any other value.
    nrstruct_sql::TWHERE condition(const global::TUNIVAL& record) const;

    // Both trace a difference, with what follows from it.
    bool has_structure(const global::TUNIVAL& record, const char* consequence) const;
    template <class Number>
    bool agree(const char* what, Number of_value, Number of_table, const char* consequence) const {
        if (of_value == of_table) return true;
        worker_.trace(label_ + what + " of condition value (" + number::image(of_value) + ") and table (" +
                      number::image(of_table) + ") differ, " + consequence);
        return false;
    }

    // Refuses a condition of keys that leaves out a key for which one of the record's first `rows` has a value.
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
