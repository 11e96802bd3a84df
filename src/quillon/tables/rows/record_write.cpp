#include "quillon/tables/rows/record_write.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/nrstruct_sql/select_text.h"
#include "quillon/tables/rows/column_parameter.h"
#include "quillon/tables/rows/record_read.h"
#include "quillon/tables/rows/row_arrays.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using utility::TTABLECOLUMNS;

// The columns as positions in the structure, from 1.
using Columns = std::vector<std::int32_t>;

Columns found_columns(const TTABLECOLUMNS& table) {
    Columns found;
    for (std::int32_t column = 1; std::cmp_less_equal(column, table.descriptions.size()); ++column) {
        if (Has_Column(table, column)) found.push_back(column);
    }
    return found;
}

std::string quoted_name(const TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection) {
    return QuoteIdentifier(connection, table.structure->columns[static_cast<std::size_t>(column - 1)].column_name);
}

// --- executing

// Executes the statement. Returns the number of rows that it has changed, or -1 if the driver does not know the number. Returns
// no value after a failure. `counting` is the first of two position codes, before and after the driver is asked for the number.
template <class ErrorText>
std::optional<SQLLEN> execute(const Operation& operation, const Statement& statement, Position position,
                              const ErrorText& error_text, TRETURNEDTEXT* returned_text = nullptr,
                              Position counting = Position::D_NONE) {
    SQLLEN affected = -1;
    const auto look = [&](std::int32_t result, SQLRETURN returned) {
        if (result > 1) {
            qln_trace::Trace_Data(operation.connection.log,
                                  [&] { return "SQLMoreResults returned" + number::image(returned); });
            return true;
        }
        if (returned == SQL_SUCCESS_WITH_INFO) {
            operation.connection.last_error = error_text(" (Succ_With_Info)");
            Handle_Remark(operation.connection, statement, operation.caller);
        }
        if (counting != Position::D_NONE) operation.connection.position = counting;
        SQLRowCount(statement.handle(), &affected);
        if (counting != Position::D_NONE) operation.connection.position = counting + 1;
        if (returned_text && SQL_SUCCEEDED(SQLFetch(statement.handle())))
            returned_text->text = Get_Text(operation.connection, statement, 1).value_or("");
        return true;
    };
    if (!operation.execute_whole(statement,
                                 {.position = position, .error_text = std::cref(error_text), .look = std::cref(look)}))
        return std::nullopt;
    return affected;
}

// For a statement that is executed only once. If it contains a client's condition, it is always prepared. Otherwise, the
// server's remarks about the text of the condition would appear in the log.
Executions executions_of(const TTABLECOLUMNS& table, const TWHERE& where) {
    return where.keys.key_mode ? Single_Execution(table, where) : Executions::any;
}

// --- the values of rows

// Writes the values of one row after the other into the first parameters of a statement.
class RowParameters {
public:
    RowParameters(std::string_view operation_name, const TWRITTENROWS& written, Columns columns, const Operation& operation)
        : operation_name_(operation_name), written_(written), columns_(std::move(columns)), operation_(operation),
          connection_(operation.connection), parameters_(columns_.size()) {}

    const Columns& columns() const { return columns_; }

    // Writes the values of a row into the parameters, and binds them if necessary. `position` is the first of the position
    // codes for the binding. Returns false after a failure, which is reported.
    template <class ErrorText>
    bool put(std::int32_t row, const Statement& statement, Position position, const ErrorText& error_text) {
        const std::int32_t width = global::Rec_Columns(written_.rows);
        literals_.clear();
        SQLUSMALLINT number = 0;
        for (const std::int32_t column : columns_) {
            const global::TUNIVALELEM& value = written_.rows.record().elements.Constant_Element((row - 1) * width + column);
            note(value);
            DINFO& buffer = parameters_[number++];
            if (!put_value({written_.table, column, number, position}, row, value, statement, buffer, error_text)) return false;
        }
        return true;
    }

    // Writes the values of the row to the trace, after `label`.
    void trace_row(const std::string& label) {
        if (!connection_.debug) return;
        if (has_time_ && !std::exchange(is_time_explained_, true)) Time_Display_Note(connection_, operation_name_);
        qln_trace::Trace_Data(connection_.log,
                              [&] { return std::string(operation_name_) + " data" + label + ":" + literals_; });
    }

private:
    template <class ErrorText>
    bool put_value(ColumnParameter parameter, std::int32_t row, const global::TUNIVALELEM& value, const Statement& statement,
                   DINFO& buffer, const ErrorText& error_text) try {
        const global::TCOLUMNKIND kind = kind_of(parameter.column);
        const bool is_inserted_text = kind == global::TCOLUMNKIND::TEXT && parameter.position == D_INSERTRECORD(8);
        // Inserted texts have the position codes 16 and 17, because 14 and 15 are not used.
        parameter.position = is_inserted_text ? D_INSERTRECORD(16) : Parameter_Position(parameter.position, kind);
        const auto text = [&] {
            return "[" + std::string(operation_name_) + "] SQLBindParameter row #" + number::image(row) + ",col.#" +
                   number::image(parameter.column) + ": " + error_text();
        };
        Check_Written_Value(written_.table, parameter.column, value, connection_.driver);
        if (Put_Column_Value(operation_, statement, parameter, value, buffer, text) == Outcome::done) return true;
        operation_.report(statement);
        return false;
    } catch (const errors::Failure& failure) { // the column cannot store the value
        qln_trace::Trace_Data(connection_.log, [&] { return std::string(operation_name_) + " data so far: " + literals_; });
        refuse(connection_,
               "[" + std::string(operation_name_) + "] row" + number::image(row) + ", column" +
                   number::image(parameter.column) + ": " + std::string(failure.message()),
               operation_.caller);
        return false;
    }

    global::TCOLUMNKIND kind_of(std::int32_t column) const {
        return written_.table.structure->columns[static_cast<std::size_t>(column - 1)].kind;
    }

    void note(const global::TUNIVALELEM& value) {
        if (!connection_.debug) return;
        Value_To_Sql_Literal(literals_, value, connection_.utc);
        has_time_ = has_time_ || value.kind() == global::TUNIVALKIND::TMA;
    }

    const std::string_view operation_name_;
    const TWRITTENROWS& written_;
    const Columns columns_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    Parameters parameters_;

    // --- the data trace
    std::string literals_;
    bool has_time_ = false, is_time_explained_ = false;
};

// Undoes the changes after a failure that was already reported. `position` is the first of two position codes, before and after
// the rollback.
bool take_back(TDBCONNECTION& connection, Statement& statement, Position position = Position::D_NONE) {
    statement.free();
    undo_changes(connection, position);
    return false;
}

// --- inserting

std::string insert_text(const TTABLECOLUMNS& table, const Columns& columns, const TDBCONNECTION& connection) {
    std::string names, markers;
    for (const std::int32_t column : columns) {
        const char* const comma = names.empty() ? "" : ",";
        names += comma + quoted_name(table, column, connection);
        markers += comma + Column_Marker(table, column);
    }
    return "INSERT INTO " + table.qualified_name + " (" + names + ") VALUES (" + markers + ")";
}

class Insertion {
public:
    Insertion(const TWRITTENROWS& written, const Columns& columns, const Operation& operation, TROWERRORS* errors)
        : written_(written), operation_(operation), connection_(operation.connection), rows_(global::Rec_Rows(written.rows)),
          errors_(errors), text_(insert_text(written.table, columns, connection_)), sql_(text_),
          parameters_("InsertRecord", written, columns, operation) {}

    Inserted run() {
        trace_sql(connection_, [&] { return "InsertRecord: " + text_; });
        if (repeat_after_repair([&] { return prepare(); }) != Outcome::done) return give_up();
        if (!(may_use_arrays() ? insert_by_arrays() : insert_singly(1, rows_))) return Inserted::failed;
        if (errors_ && !errors_->empty()) return Inserted::some;
        return operation_.free_and_commit(statement_, D_INSERTRECORD(24), D_INSERTRECORD(20)) ? Inserted::all
                                                                                              : Inserted::failed;
    }

private:
    Outcome prepare() {
        const Outcome allocated = operation_.allocate(statement_, "InsertRecord", D_INSERTRECORD(0));
        if (allocated != Outcome::done) return allocated;
        return operation_.step(
            {.position = D_INSERTRECORD(6), .repair = true}, statement_, [&] { return statement_.prepare(sql_); },
            [&] { return "[InsertRecord] SqlPrepare: " + text_; });
    }

    // Inserts these rows one by one. Returns false after a failure, which is reported; all changes are then rolled back.
    bool insert_singly(std::int32_t first, std::int32_t last) {
        for (std::int32_t row = first; row <= last; ++row) {
            if (!parameters_.put(row, statement_, D_INSERTRECORD(8), [&] { return text_; }))
                return take_back(connection_, statement_, D_INSERTRECORD(22));
            parameters_.trace_row(" row" + number::image(row));
            if (!insert(row)) {
                give_up();
                return false;
            }
        }
        return true;
    }

    // With arrays, the driver does not report which row has failed. So they are only used if a rollback undoes nothing but this
    // operation, and if no trace shows the rows. For a few rows, it is faster not to ask the server about the table first.
    bool may_use_arrays() const {
        constexpr std::int32_t fewest_rows = 20;
        return rows_ >= fewest_rows && connection_.driver.sends_arrays_at_once && connection_.auto_commit && !errors_ &&
               !connection_.debug && !qln_trace::Data_On() && !Needs_Preparation(written_.table);
    }

    // The first row is inserted alone. If the table is missing or locked, or the session has ended, this fails once, before the
    // arrays are tried. The lock of this insert also prevents changes to the table's definition. After a failure, this function
    // returns false, like `insert_singly`.
    bool insert_by_arrays() {
        if (!insert_singly(1, 1)) return false;
        if (has_remark_) return insert_singly(2, rows_);
        RowArrays arrays(written_, parameters_.columns(), connection_);
        const RowArrays::Result result = arrays.execute(sql_, 2, D_INSERTRECORD(18));
        if (result == RowArrays::Result::done) return true;
        if (result == RowArrays::Result::unsuitable) return insert_singly(2, rows_);
        if (arrays.statement().was_interrupted()) { // do not wait again, and do not repeat a cancelled insert
            connection_.last_error = error_text("", arrays.first_in_doubt());
            operation_.give_up(arrays.statement(), D_INSERTRECORD(2), D_INSERTRECORD(22));
            return false;
        }
        arrays.statement().free();
        connection_.position = D_INSERTRECORD(22);
        const bool is_undone = Try_Rollback(connection_);
        connection_.position = D_INSERTRECORD(23);
        return is_undone ? insert_singly(1, rows_) : take_back(connection_, statement_, D_INSERTRECORD(22));
    }

    std::string error_text(const char* remark, std::int32_t row) const {
        return "[InsertRecord] SqlExecute" + std::string(remark) + ", row #" + number::image(row) + ": " + text_;
    }

    // Whether a row with the same keys exists. SQLite does not notice this if the time in the key has another form: earlier
    // versions have written "03:04:05.000". Returns none after a failure, which is reported.
    std::optional<bool> is_there(std::int32_t row) const {
        const auto is_time = [&](std::int32_t column) {
            return Has_Column(written_.table, column) &&
                   written_.table.structure->columns[static_cast<std::size_t>(column - 1)].kind == global::TCOLUMNKIND::TIMA;
        };
        if (!connection_.driver.has_loose_types || std::ranges::none_of(written_.table.table->key_columns, is_time))
            return false;
        const TWHERE where = Where_Keys(written_.table, global::Rec_Get_Row(written_.rows, row), connection_);
        if (!where.keys.key_mode) return false;
        const std::optional<std::int64_t> count = Count_Rows_To_Write(written_.table, where, operation_);
        return count ? std::optional(*count > 0) : std::nullopt;
    }

    // Inserts one row. Returns false after a failure that ends the whole operation.
    bool insert(std::int32_t row) {
        const std::optional<bool> found = errors_ ? is_there(row) : false;
        if (!found) return false;
        if (*found) {
            return errors_->emplace(row, TROWERROR{threadvalue::first_own_error, "there are rows with the same keys"}).second;
        }
        const auto text = [&](const char* remark) {
            has_remark_ = true;
            return error_text(remark, row);
        };
        if (execute(operation_, statement_, D_INSERTRECORD(18), text)) return true;
        if (!errors_ || !Get_Diag_Text(connection_, statement_) || concerns_all_rows()) return false;
        errors_->emplace(row, TROWERROR{threadvalue::SQLERROR_ATTRIBUTE, threadvalue_errormsg::SQLERROR_ATTRIBUTE});
        return true;
    }

    // Whether the last error concerns not only this row. After a deadlock, a lost connection or a rollback in a trigger, the
    // rows before this one are lost, too. After a timeout, the next row could wait as long again.
    bool concerns_all_rows() const {
        return statement_.was_interrupted() ||
               std::ranges::count(connection_.driver.time_outs, threadvalue::SQLERROR_ATTRIBUTE) || void_if_lost(connection_);
    }

    Inserted give_up() {
        operation_.give_up(statement_, D_INSERTRECORD(2), D_INSERTRECORD(22));
        return Inserted::failed;
    }

    const TWRITTENROWS& written_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const std::int32_t rows_;
    TROWERRORS* const errors_;
    const std::string text_;
    const SqlText sql_;
    bool has_remark_ = false; // the database has made a remark about a row
    RowParameters parameters_;
    Statement statement_; // after the buffers, so that it is destroyed first
};

// --- updating

// Stores an error that this program has found itself. The answer contains its number: -70003 for the code 3.
void note_refusal(const TDBCONNECTION& connection, std::uint8_t code, const std::string& text) {
    threadvalue_errormsg::Set_SQL_Error(code, text);
    trace_sql(connection, text);
}

// Whether a statement for exactly one row has changed another number of rows. This happens if another client has changed the
// table since the row was checked.
bool has_missed(const TWHERE& where, std::int64_t affected, const TTABLECOLUMNS& table, const Operation& operation) {
    if (!where.is_one_row || affected == 1 || affected < 0) return false;
    operation.connection.last_error = "SqlExecute: " + where.text;
    refuse(operation.connection,
           "affected" + number::image(affected) + " rows in table " + table.qualified_name + " in place of one",
           operation.caller);
    return true;
}

bool passes_over_new_rows(const TDBCONNECTION& connection) {
    if (!connection.driver.passes_over_new_rows) return false;
    const SQLULEN level = number_of(connection, SQL_ATTR_TXN_ISOLATION, SQL_TXN_REPEATABLE_READ);
    return level == SQL_TXN_READ_COMMITTED || level == SQL_TXN_READ_UNCOMMITTED;
}

bool is_key(const TWHERE& where, std::int32_t column) {
    for (std::size_t place = 0; std::cmp_less(place, where.keys.count); ++place) {
        if (where.keys.is_used[place] && where.keys.columns[place] == column) return true;
    }
    return false;
}

// Whether the condition leaves out a key that the table has, because the row has no value for it. The condition then selects
// rows with any value in that key.
bool leaves_out_a_key(const TWHERE& where, const TTABLECOLUMNS& table) {
    for (std::size_t place = 0; std::cmp_less(place, where.keys.count); ++place) {
        if (!where.keys.is_used[place] && Has_Column(table, where.keys.columns[place])) return true;
    }
    return false;
}

std::string update_text(const TWRITTENROWS& written, const Columns& columns, const std::string& condition,
                        const TDBCONNECTION& connection) {
    std::string assignments;
    for (const std::int32_t column : columns) {
        assignments += (assignments.empty() ? "" : ",") + quoted_name(written.table, column, connection) + " = " +
                       Column_Marker(written.table, column) + " ";
    }
    return "UPDATE " + written.table.qualified_name + " SET " + assignments + " WHERE " + condition +
           (written.returned ? " RETURNING " + written.returned->expression : "");
}

class Update {
public:
    Update(const TWRITTENROWS& written, const Columns& columns, const TWHERE& where, const Operation& operation,
           const TROWERRORS* errors)
        : written_(written), where_(where), operation_(operation), connection_(operation.connection), errors_(errors),
          must_be_alone_(errors && leaves_out_a_key(where, written.table)),
          counts_itself_(must_be_alone_ && connection_.driver.dialect == sql_text::Dialect::postgresql),
          text_(update_text(written, columns, where.text + (counts_itself_ ? count_condition() : ""), connection_)),
          parameters_("UpdateRecord", written, columns, operation) {}

    bool run() {
        trace_sql(connection_, [&] { return "UpdateRecord: " + text_; });
        const std::int32_t rows = global::Rec_Rows(written_.rows);
        const Preparation preparation{.operation = "UpdateRecord",
                                      .text = text_,
                                      .key_mode = where_.keys.key_mode,
                                      .values = where_.values,
                                      .position = D_UPDATERECORD(31),
                                      .executions = rows == 1 ? executions_of(written_.table, where_) : Executions::any};
        if (!Alloc_And_Prepare(connection_, statement_, preparation, operation_.caller))
            return take_back(connection_, statement_, D_UPDATERECORD(19));
        for (std::int32_t row = 1; row <= rows; ++row) {
            if (errors_ && !errors_->contains(row)) continue;
            if (!update(row)) return false;
        }
        if (where_.keys.key_mode && !where_.is_one_row)
            trace_sql(connection_, [&] { return "UpdateRecord: affected" + number::image(affected_) + " rows"; });
        return operation_.free_and_commit(statement_, D_UPDATERECORD(1), D_UPDATERECORD(17));
    }

private:
    // Updates one row. Returns false after a failure, which is reported; all changes are then rolled back.
    bool update(std::int32_t row) {
        const bool has_keys = where_.keys.key_mode && !where_.is_one_row;
        if (has_keys) take_keys(row);
        const bool must_find = where_.is_one_row || has_keys || errors_; // a client's condition may find no row
        std::optional<std::int64_t> counted = -1;
        if (must_find) counted = Count_Before_Update(written_.table, where_, operation_);
        // The second count comes after the first one, which may have waited for another client that has added a row.
        if (!counted || (must_be_alone_ && !counts_itself_ && !is_alone(row)))
            return take_back(connection_, statement_, D_UPDATERECORD(19));
        if (!bind_condition() || !parameters_.put(row, statement_, D_UPDATERECORD(5), [&] { return text_; }))
            return take_back(connection_, statement_, D_UPDATERECORD(19));
        parameters_.trace_row("");

        const auto error_text = [&](const char* remark) {
            return "[UpdateRecord] SqlExecute" + std::string(remark) + ": " + text_;
        };
        const std::optional<SQLLEN> affected =
            execute(operation_, statement_, D_UPDATERECORD(13), error_text, written_.returned, D_UPDATERECORD(15));
        if (!affected) {
            operation_.give_up(statement_, D_UPDATERECORD(1), D_UPDATERECORD(19));
            return false;
        }
        if (!must_find) return true;
        const std::optional<std::int64_t> found = Rows_Found(written_.table, where_, *counted, *affected, operation_);
        if (!found) return take_back(connection_, statement_, D_UPDATERECORD(19));
        if (where_.is_one_row)
            return !has_missed(where_, *found, written_.table, operation_) ||
                   take_back(connection_, statement_, D_UPDATERECORD(19));
        if (*found <= 0 || (must_be_alone_ && *found > 1)) { // others may have added rows since the count
            report_unwritten_row(row);
            return take_back(connection_, statement_, D_UPDATERECORD(19));
        }
        affected_ += std::max<SQLLEN>(*affected, 0);
        return true;
    }

    // Sets the key values in the condition to those of this row.
    void take_keys(std::int32_t row) {
        for (std::size_t place = 0; std::cmp_less(place, where_.keys.count); ++place) {
            if (where_.keys.is_used[place])
                where_.keys.values[place] = global::Rec_Get_Element(written_.rows, row, where_.keys.columns[place]);
        }
    }

    // The end of a condition that selects no row in place of several. With a separate count, PostgreSQL would need half as much
    // time again, and others could add rows after it. The number of updated rows would come too late: these rows would then be
    // locked, and a client's transaction would keep their changes.
    //
    // A key is compared with itself for the sake of foreign tables. PostgreSQL only sends their updates to the other database
    // as they are if each part of the condition contains a column. Otherwise, it updates there by the positions of the rows,
    // which several tables behind the foreign one can have in common.
    std::string count_condition() const {
        const auto place = static_cast<std::size_t>(std::ranges::find(where_.keys.is_used, true) - where_.keys.is_used.begin());
        const std::string key = quoted_name(written_.table, where_.keys.columns[place], connection_);
        return " AND (" + key + " = " + key + ") = ((" + Count_Text(connection_, written_.table.qualified_name, where_.text) +
               ") = 1)";
    }

    // Binds the values of the condition, and again for the count.
    bool bind_condition() {
        const auto bind = [&](std::ptrdiff_t first_number, Parameters& parameters) {
            return PrepareAndBindWhere(
                {"UpdateRecord", written_.table, where_, D_UPDATERECORD(31), static_cast<SQLUSMALLINT>(first_number)},
                operation_, statement_, parameters);
        };
        const std::ptrdiff_t first_key = std::ssize(parameters_.columns()) + 1;
        return bind(first_key, key_parameters_) &&
               (!counts_itself_ || bind(first_key + std::ranges::count(where_.keys.is_used, true), count_parameters_));
    }

    // Whether the condition selects no more than one row. If it selects several, or if the count fails, this is reported. The
    // rows are counted before the update, because a client's transaction keeps the changes of a request that fails. Where an
    // update does not wait for locks on other rows, neither does the count.
    bool is_alone(std::int32_t row) {
        const std::optional<std::int64_t> count = passes_over_new_rows(connection_)
                                                      ? Count_Rows(written_.table, where_, operation_)
                                                      : Count_Rows_To_Write(written_.table, where_, operation_);
        if (count && *count > 1) report_unwritten_row(row);
        return count && *count <= 1;
    }

    // Reports a row that could be neither inserted nor updated, with the error of its insertion.
    void report_unwritten_row(std::int32_t row) {
        connection_.last_error = "[UpdateRecord] SqlExecute:" + number::image(row) + ". row affected no " +
                                 (must_be_alone_ ? "rows, or several," : "rows") +
                                 " in the table, aborting update and reporting prev. INSERT error";
        if (errors_) {
            const TROWERROR& error = errors_->at(row);
            threadvalue::SQLERROR_ATTRIBUTE = error.code;
            threadvalue_errormsg::SQLERROR_ATTRIBUTE = error.text;
            Report_Text_Error(connection_, error.text, operation_.caller);
        } else {
            note_refusal(connection_, 5,
                         "[UpdateRecord] SqlExecute: use keys and" + number::image(row) +
                             ". row affected no rows in the table, aborting operation.");
        }
    }

    const TWRITTENROWS& written_;
    TWHERE where_; // with the key values of the current row
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const TROWERRORS* const errors_;
    const bool must_be_alone_; // a key has no value, so only a single row with the same other keys may be updated
    const bool counts_itself_; // the statement checks this. MySQL cannot do so, and on SQLite a separate count is cheap
    const std::string text_;
    std::int64_t affected_ = 0;
    RowParameters parameters_;
    Parameters key_parameters_, count_parameters_;
    Statement statement_; // after the buffers, so that it is destroyed first
};

} // namespace

Inserted InsertRecord(const TWRITTENROWS& written, TDBCONNECTION& connection, const Caller& caller, TROWERRORS* errors) {
    const Columns columns = found_columns(written.table);
    if (columns.empty()) {
        refuse(connection,
               "InsertRecord: table " + written.table.qualified_name +
                   ", no columns to insert in database, aborting operation.",
               caller);
        return Inserted::failed;
    }
    commit_pending_changes(connection);
    const Inserted result = Insertion(written, columns, {connection, caller}, errors).run();
    trace_sql(connection, "InsertRecord end");
    return result;
}

bool UpdateRecord(const TWRITTENROWS& written, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller,
                  const TROWERRORS* errors) {
    if (where.text.empty()) return false;
    const std::string label = "UpdateRecord: table " + written.table.qualified_name + ", ";
    connection.position = D_UPDATERECORD(0);
    if (global::Rec_Rows(written.rows) > 1 && !where.keys.key_mode) {
        note_refusal(connection, 3, label + "multirow update without keys, aborting operation.");
        return false;
    }
    Columns columns = found_columns(written.table);
    if (written.column != 0) std::erase_if(columns, [&](std::int32_t column) { return column != written.column; });
    if (!errors && !where.is_one_row) std::erase_if(columns, [&](std::int32_t column) { return is_key(where, column); });
    if (columns.empty()) {
        note_refusal(connection, 4, label + "no columns to update in database, aborting operation.");
        return true;
    }
    if (!errors) commit_pending_changes(connection);
    const bool is_updated = Update(written, columns, where, {connection, caller}, errors).run();
    trace_sql(connection, "UpdateRecord end");
    return is_updated;
}

std::optional<std::int64_t> Rows_Found(const TTABLECOLUMNS& table, const TWHERE& where, std::int64_t counted,
                                       std::int64_t affected, const Operation& operation) {
    const bool is_told = affected > 0 || (affected < 0 && where.is_one_row);
    if (is_told || !operation.connection.driver.counts_changed_rows_only) return affected;
    const std::optional<std::int64_t> found = counted < 0 ? Count_Rows_To_Write(table, where, operation) : counted;
    return found ? std::optional<std::int64_t>(*found > 0 ? 1 : affected) : std::nullopt;
}

// In a table without a fitting index, a count that waits for locked rows also waits for those that it does not look for. So it
// only waits if it has found nothing.
std::optional<std::int64_t> Count_Before_Update(const TTABLECOLUMNS& table, const TWHERE& where, const Operation& operation) {
    if (!passes_over_new_rows(operation.connection)) return -1;
    const std::optional<std::int64_t> free_rows = Count_Rows_To_Write(table, where, operation, LockedRows::skip);
    return free_rows == 0 ? Count_Rows_To_Write(table, where, operation) : free_rows;
}

bool DeleteRecord(const TTABLECOLUMNS& table, const TWHERE& where, TDBCONNECTION& connection, const Caller& caller) {
    if (where.text.empty()) return false;
    const Operation operation{connection, caller};
    const std::string text = "DELETE FROM " + table.qualified_name + " WHERE " + where.text;
    Parameters parameters;
    Statement statement; // destroyed before the values
    connection.position = D_DELETERECORD(0);
    trace_sql(connection, [&] { return "DeleteRecord: " + text; });
    commit_pending_changes(connection);

    if (!Bind_Where_Keys({"DeleteRecord", table, where, D_DELETERECORD(31), 1, executions_of(table, where)}, text, 1, operation,
                         statement, parameters))
        return take_back(connection, statement);
    const auto error_text = [&](const char* remark) { return "[DeleteRecord] SqlExecute" + std::string(remark) + ": " + text; };
    bool is_deleted = false;
    const std::optional<SQLLEN> affected = execute(operation, statement, D_DELETERECORD(8), error_text);
    if (!affected) {
        operation.give_up(statement, D_DELETERECORD(2));
    } else if (has_missed(where, *affected, table, operation)) {
        take_back(connection, statement);
    } else {
        is_deleted = operation.free_and_commit(statement, D_DELETERECORD(12), D_DELETERECORD(10));
    }
    trace_sql(connection, "DeleteRecord end");
    return is_deleted;
}

} // namespace nrstruct_sql
