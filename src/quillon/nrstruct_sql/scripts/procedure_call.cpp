#include "quillon/nrstruct_sql/scripts/procedure_call.h"

#include <algorithm>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "console/monitors/database_trace.h"
#include "foundation/text/letters/utf8_search.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/row_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/scripts/parameter_directions.h"
#include "quillon/nrstruct_sql/scripts/procedure_outputs.h"
#include "quillon/nrstruct_sql/special_statements.h"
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

// Returns the content of a buffer; no value for NULL. With it, the caller checks whether an execution has changed the buffer.
std::optional<std::string> content_of(const BufferElement& element) {
    if (element.is_null()) return std::nullopt;
    if (element.kind == TCOLUMNKIND::TEXT) return element.text();
    const SQLLEN size = element.room > 0 ? std::clamp<SQLLEN>(*element.indicator, 0, spelled_size) : element.form.element_size;
    return std::string(static_cast<const char*>(element.value), static_cast<std::size_t>(size));
}

struct Parameter {
    TDIRECTION direction = TDIRECTION::INPUT_OUTPUT;
    TCOLUMNKIND kind = TCOLUMNKIND::HOBJ_TYPE; // of its first value with a kind that a column can have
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

// Returns the text for the driver, without the direction words.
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
          parameters_(parameters_for(values)), text_(parse(text, parameters_)) {
        std::vector<TCOLUMNKIND> kinds;
        for (Parameter& parameter : parameters_) {
            kinds.push_back(parameter.kind);
            if (connection_.driver.guesses_at_outputs && parameter.direction != TDIRECTION::INPUT)
                parameter.buffer.spell_values();
        }
        if (connection_.driver.misplaces_outputs) outputs_.emplace(text, std::move(kinds));
    }

    Statement& statement() { return statement_; }

    Outcome prepare() {
        const Outcome allocated = operation_.allocate(statement_, "ExecProc", D_EXECPROC(0));
        if (allocated != Outcome::done) return allocated;
        trace_sql(connection_, [&] { return "ExecProc: " + shown_text_; });
        return operation_.step(
            {.position = D_EXECPROC(6), .repair = true}, statement_, [&] { return statement_.prepare(text_, Executions::any); },
            [&] { return "[ExecProc] SqlPrepare: " + shown_text_; });
    }

    // Executes the call for each row. A failure is reported; then the statement is freed and its changes are rolled back.
    bool execute_rows() try {
        const std::int32_t rows = parameters_.empty() && !has_markers() ? 1 : global::Rec_Rows(values_);
        for (row_ = 1; row_ <= rows; ++row_) {
            if (execute_row()) continue;
            operation_.give_up(statement_, D_EXECPROC(2));
            return false;
        }
        return true;
    } catch (const std::exception& failure) { // the database or the system cannot store a value, or there is no memory
        const std::string parameter = place_ < parameters_.size() ? ", parameter" + number::image(place_ + 1) : "";
        refuse(connection_, "[ExecProc] row" + number::image(row_) + parameter + ": " + failure.what(), operation_.caller);
        statement_.free();
        undo_changes(connection_);
        return false;
    }

private:
    // Whether the prepared text has parameters. The driver cannot tell it for a text that it gets only with the execution.
    bool has_markers() const {
        SQLSMALLINT count = 0;
        if (SQL_SUCCEEDED(SQLNumParams(statement_.handle(), &count))) return count > 0;
        return has_word(text_.text(), connection_.driver.dialect, {"?"});
    }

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
            replace_foreign_cell(time);
        }
        trace_data(literals_.empty() ? "ExecProc no out data" : "ExecProc out ");
        return true;
    }

    // Writes the row's value into the parameter's buffer. The buffer stays bound for the next rows.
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
                   {.position = Parameter_Position(D_EXECPROC(8), parameter.kind)}, statement_,
                   [&] {
                       return parameter.buffer.bind(statement_, parameter.kind, number,
                                                    odbc_direction(outputs_ ? TDIRECTION::INPUT : parameter.direction),
                                                    Parameter_Type_Of(parameter.kind));
                   },
                   [&] {
                       return "[ExecProc] SQLBindParameter row #" + number::image(row_) + ",par#" + number::image(number) +
                              ": " + shown_text_;
                   }) == Outcome::done;
    }

    bool execute() {
        const auto error_text = [&](const char*) {
            return "[ExecProc] SQLExecDirect: row #" + number::image(row_) + " " + shown_text_;
        };
        const auto look = [&](std::int32_t, SQLRETURN) {
            return !outputs_ ||
                   operation_.step(
                       {.accept = Accept::with_info}, statement_, [&] { return outputs_->look_at(connection_, statement_); },
                       [&] { return error_text(""); }) == Outcome::done;
        };
        if (!operation_.execute_whole(
                statement_, {.position = D_EXECPROC(16), .error_text = error_text, .look = look, .is_one_of_many = true}))
            return false;
        if (!outputs_) return true;
        place_ = parameters_.size();
        for (const auto& [place, value] : outputs_->take(connection_))
            Value_To_Param_Buffer(parameters_[place].kind, value, parameters_[place].buffer, connection_);
        return true;
    }

    // Replaces a value of a kind that an answer cannot contain. Sending the answer would fail after the commit, which is too
    // late.
    void replace_foreign_cell(nrcalendar::TTIME time) {
        global::TARR& elements = values_.record().elements;
        if (Column_Kind_Of(elements.Constant_Element(element_index()).kind()) != TCOLUMNKIND::HOBJ_TYPE) return;
        DINFO null;
        elements.Set_Element(element_index(), Param_Buffer_To_Value(parameters_[place_].kind, null, time, connection_));
    }

    // Copies an output into the record if the execution has changed it.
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
    const SqlText text_;
    std::optional<OutputResult> outputs_; // only for drivers that do not write outputs into the buffers
    Statement statement_;                 // after the buffers, so that it is destroyed first

    std::int32_t row_ = 0;
    std::size_t place_ = 0;
    std::string literals_;
    bool has_time_ = false;
};

} // namespace

bool ExecProc(std::string_view text, global::TUNIVAL& values, TDBCONNECTION& connection, const Caller& caller) {
    const bool is_left_out = values.kind() == global::TUNIVALKIND::NAN_;
    if (is_left_out && text.find('?') == std::string_view::npos) values = global::TUNIVAL(global::TUNIVALKIND::REC);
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
    const bool is_executed = call.execute_rows();
    if (connection.transaction.before_call) void_if_lost(connection);
    const bool success = is_executed && operation.free_and_commit(call.statement(), D_EXECPROC(18), D_EXECPROC(20));
    trace_sql(connection, "ExecProc end");
    return success;
}

} // namespace nrstruct_sql
