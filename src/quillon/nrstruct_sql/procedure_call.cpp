#include "quillon/nrstruct_sql/procedure_call.h"

#include <limits>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "console/qln_trace.h"
#include "foundation/text/image.h"
#include "foundation/text/sfutf8_search.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/literal.h"
#include "quillon/nrstruct_sql/procparameters.h"
#include "quillon/nrstruct_sql/row_values.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TCOLUMNKIND;
using global::TUNIVALELEM;
using procparameters::TDIRECTION;

SQLSMALLINT odbc_direction(TDIRECTION direction) {
    switch (direction) {
    case TDIRECTION::INPUT: return SQL_PARAM_INPUT;
    case TDIRECTION::OUTPUT: return SQL_PARAM_OUTPUT;
    default: return SQL_PARAM_INPUT_OUTPUT;
    }
}

// What lies in a buffer, to see whether an execution has changed it; none for NULL.
std::optional<std::string> content_of(const BufferElement& element) {
    if (element.is_null()) return std::nullopt;
    const bool is_text = element.kind == TCOLUMNKIND::TEXT;
    const std::size_t size =
        is_text ? element.text().size() * sizeof(SQLWCHAR) : static_cast<std::size_t>(element.form.element_size);
    return std::string(static_cast<const char*>(element.value), size);
}

struct Parameter {
    TDIRECTION direction = TDIRECTION::INPUT_OUTPUT;
    TCOLUMNKIND kind = TCOLUMNKIND::HOBJ_TYPE; // of its first value of a kind that columns have
    DINFO buffer;
    std::optional<std::string> content; // of an output, before the execution
};

// One parameter for each column of the record.
std::vector<Parameter> parameters_for(const global::TUNIVAL& values) {
    std::vector<Parameter> parameters(static_cast<std::size_t>(global::Rec_Columns(values)));
    const std::span<const TUNIVALELEM> elements = values.record().elements.elements();
    for (std::size_t place = 0; place < parameters.size(); ++place) {
        TCOLUMNKIND& kind = parameters[place].kind;
        for (std::size_t at = place; at < elements.size() && kind == TCOLUMNKIND::HOBJ_TYPE; at += parameters.size())
            kind = Column_Kind_Of(elements[at].kind());
    }
    return parameters;
}

// The text for the driver, without the direction words.
std::string parse(std::string_view text, std::vector<Parameter>& parameters) {
    std::string prepared(text);
    std::vector<TDIRECTION> directions(parameters.size(), TDIRECTION::INPUT_OUTPUT);
    procparameters::Parse(U'?', prepared, directions);
    for (std::size_t place = 0; place < directions.size(); ++place) parameters[place].direction = directions[place];
    return prepared;
}

class Call {
public:
    Call(std::string_view text, global::TUNIVAL& values, const Operation& operation)
        : operation_(operation), connection_(operation.connection), shown_text_(text), values_(values),
          parameters_(parameters_for(values)), text_(parse(text, parameters_)) {}

    Statement& statement() { return statement_; }

    Outcome prepare() {
        const Outcome allocated = operation_.allocate(statement_, "ExecProc", D_EXECPROC(0));
        if (allocated != Outcome::done) return allocated;
        qln_trace::Trace_Sql(connection_.log, connection_.debug, [&] { return "ExecProc: " + shown_text_; });
        return operation_.step(
            {.position = D_EXECPROC(6), .repair = true}, statement_,
            [&] { return SQLPrepareW(statement_.handle(), text_.data(), SQL_NTS); },
            [&] { return "[ExecProc] SqlPrepare: " + shown_text_; });
    }

    // After a failure, which is reported, the statement is gone and what it did is taken back.
    bool execute_rows() try {
        const std::int32_t rows = global::Rec_Rows(values_);
        for (row_ = 1; row_ <= rows; ++row_) {
            if (execute_row()) continue;
            operation_.give_up(statement_, D_EXECPROC(2));
            return false;
        }
        return true;
    } catch (const std::exception& failure) { // a value that the database or the system cannot hold, or no memory
        refuse(connection_,
               "[ExecProc] row" + number::image(row_) + ", parameter" + number::image(place_ + 1) + ": " + failure.what(),
               operation_.caller);
        statement_.free();
        undo_changes(connection_);
        return false;
    }

private:
    bool execute_row() {
        literals_.clear();
        for (place_ = 0; place_ < parameters_.size(); ++place_) {
            if (!put_value()) return false;
        }
        const nrcalendar::TTIME time = nrcalendar::Clock();
        if (connection_.debug && row_ == 1 && has_time_) Time_Display_Note(connection_, "ExecProc");
        trace_data("ExecProc in  ");

        if (!execute()) return false;
        for (place_ = 0; place_ < parameters_.size(); ++place_) {
            if (parameters_[place_].direction != TDIRECTION::INPUT) take_output(time);
        }
        trace_data(literals_.empty() ? "ExecProc no out data" : "ExecProc out ");
        return true;
    }

    // Puts the row's value into the parameter's buffer, which stays bound from row to row.
    bool put_value() {
        Parameter& parameter = parameters_[place_];
        const TUNIVALELEM& value = values_.record().elements.Constant_Element(element_index());
        Value_To_Param_Buffer(parameter.kind, value, parameter.buffer, connection_);
        note(value);
        if (parameter.buffer.needs_binding(parameter.kind) && !bind(parameter)) return false;
        if (parameter.direction != TDIRECTION::INPUT) parameter.content = content_of(parameter.buffer.element(parameter.kind));
        return true;
    }

    bool bind(Parameter& parameter) {
        const auto number = static_cast<SQLUSMALLINT>(place_ + 1);
        return operation_.step(
                   {.position = D_EXECPROC(8) + 2 * Binding_Place(parameter.kind)}, statement_,
                   [&] {
                       return parameter.buffer.bind(statement_, parameter.kind, number, odbc_direction(parameter.direction),
                                                    Parameter_Type_Of(parameter.kind));
                   },
                   [&] {
                       return "[ExecProc] SQLBindParameter row #" + number::image(row_) + ",par#" + number::image(number) +
                              ": " + shown_text_;
                   }) == Outcome::done;
    }

    bool execute() {
        // Outputs come behind the last result, and a result that is left open would stop the next execution.
        const auto run = [&]() -> SQLRETURN {
            const SQLRETURN result = SQLExecute(statement_.handle());
            if (!SQL_SUCCEEDED(result) && result != SQL_NO_DATA) return result;
            SQLRETURN next = SQL_SUCCESS;
            while (SQL_SUCCEEDED(next)) next = SQLMoreResults(statement_.handle());
            return next == SQL_NO_DATA ? result : next;
        };
        const Outcome outcome = operation_.step({.position = D_EXECPROC(16), .accept = Accept::no_data}, statement_, run, [&] {
            return "[ExecProc] SQLExecDirect: row #" + number::image(row_) + " " + shown_text_;
        });
        if (outcome == Outcome::failed) return false;
        SQLFreeStmt(statement_.handle(), SQL_CLOSE);
        return true;
    }

    // Puts the output into the record, if the execution has changed it.
    void take_output(nrcalendar::TTIME time) {
        Parameter& parameter = parameters_[place_];
        const bool has_changed = content_of(parameter.buffer.element(parameter.kind)) != parameter.content;
        if (!has_changed && !connection_.debug) return;
        TUNIVALELEM value = Param_Buffer_To_Value(parameter.kind, parameter.buffer, time, connection_);
        note(value);
        if (has_changed) values_.record().elements.Set_Element(element_index(), std::move(value));
    }

    std::int32_t element_index() const {
        return (row_ - 1) * static_cast<std::int32_t>(parameters_.size()) + static_cast<std::int32_t>(place_) + 1;
    }

    // --- the data trace

    void note(const TUNIVALELEM& value) {
        if (!connection_.debug) return;
        Value_To_Sql_Literal(literals_, value, connection_.utc);
        has_time_ = has_time_ || value.kind() == global::TUNIVALKIND::TMA;
    }

    void trace_data(const char* label) {
        if (connection_.debug) {
            qln_trace::Trace_Data(connection_.log, [&] { return label + krvu::sfutf8::Trim(literals_); });
        }
        literals_.clear();
    }

    const Operation& operation_;
    TDBCONNECTION& connection_;
    std::string shown_text_; // as the script wrote it
    global::TUNIVAL& values_;
    std::vector<Parameter> parameters_;
    WideText text_;
    Statement statement_; // behind the buffers, so that it goes first

    std::int32_t row_ = 0;
    std::size_t place_ = 0;
    std::string literals_;
    bool has_time_ = false;
};

} // namespace

bool ExecProc(std::string_view text, global::TUNIVAL& values, TDBCONNECTION& connection, const Caller& caller) {
    const bool is_record = values.kind() == global::TUNIVALKIND::REC;
    if (!is_record || global::Rec_Columns(values) > std::numeric_limits<SQLUSMALLINT>::max()) {
        refuse(connection, is_record ? "[ExecProc] too many parameters" : "[ExecProc] the parameters are no record", caller);
        return false;
    }

    const Operation operation{connection, caller};
    Call call(text, values, operation);
    commit_pending_changes(connection);
    if (repeat_after_repair([&] { return call.prepare(); }) != Outcome::done) {
        operation.give_up(call.statement(), D_EXECPROC(2));
        return false;
    }
    bool success = call.execute_rows();
    if (success) {
        connection.position = D_EXECPROC(18);
        call.statement().free();
        connection.position = D_EXECPROC(19);
        if (connection.auto_commit) connection.position = D_EXECPROC(20);
        success = commit_changes(connection);
        if (connection.auto_commit) connection.position = D_EXECPROC(21);
    }
    qln_trace::Trace_Sql(connection.log, connection.debug, "ExecProc end");
    return success;
}

} // namespace nrstruct_sql
