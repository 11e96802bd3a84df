#include "quillon/nrstruct_sql/buffers/parameter_binding.h"

#include <span>
#include <string>

#include "base/checked.h"
#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TCOLUMNKIND;
using global::TUNIVALELEM;

class Binder {
public:
    Binder(const InputParameters& input, const Operation& operation, const Statement& statement)
        : input_(input), operation_(operation), statement_(statement), label_("[" + std::string(input.operation_name) + "] ") {}

    bool prepare_buffers(Parameters& parameters) const {
        if (input_.values.kind() != global::TUNIVALKIND::REC) return refuse("the parameters are no record");
        const auto count = static_cast<std::size_t>(global::Rec_Columns(input_.values));
        if (count > 0 && global::Rec_Rows(input_.values) == 0) return refuse("the parameters have no values");
        if (parameters.empty()) {
            parameters = Parameters(count);
        } else if (parameters.size() != count) {
            return refuse("number of parameters must equal in SQL_BINDIN for the same statements (previously" +
                          number::image(parameters.size()) + " now" + number::image(count) + ")");
        }
        return true;
    }

    bool bind(Parameters& parameters) {
        TDBCONNECTION& connection = operation_.connection;
        connection.position = input_.position;
        const std::span<const TUNIVALELEM> values = input_.values.record().elements.elements();
        for (std::size_t place = 0; place < parameters.size(); ++place) {
            const TCOLUMNKIND kind = Column_Kind_Of(values[place].kind());
            if (connection.debug) Value_To_Sql_Literal(literals_, values[place], connection.utc);
            if (!put(kind, values[place], parameters[place], place + 1)) return false;
            if (parameters[place].needs_binding(kind) && !bind_buffer(kind, parameters[place], place + 1)) return false;
        }
        if (connection.debug) trace_data(std::string(input_.operation_name) + " condition data:" + literals_);
        return true;
    }

private:
    bool refuse(const std::string& text) const {
        nrstruct_sql::refuse(operation_.connection, label_ + text, operation_.caller);
        return false;
    }

    void trace_data(const std::string& text) const { qln_trace::Trace_Data(operation_.connection.log, text); }

    bool put(TCOLUMNKIND kind, const TUNIVALELEM& value, DINFO& buffer, std::size_t number) const try {
        Value_To_Param_Buffer(kind, value, buffer, operation_.connection);
        return true;
    } catch (const errors::Failure& failure) {
        trace_data(label_ + "data so far: " + literals_);
        return refuse("parameter #" + number::image(number) +
                      ": unexpected error in Uni_DynInfo: " + std::string(failure.message()));
    }

    bool bind_buffer(TCOLUMNKIND kind, DINFO& buffer, std::size_t number) const {
        ParameterType type = Parameter_Type_Of(kind);
        if (kind == TCOLUMNKIND::TEXT) type.sql_type = SQL_CHAR;
        const auto parameter = checked::to<SQLUSMALLINT>(input_.first_number + number - 1);
        const Position first_binding = input_.position + 1; // the first code is for preparing the values
        return operation_.step(
                   {.position = Parameter_Position(first_binding, kind), .report = true}, statement_,
                   [&] { return buffer.bind(statement_, kind, parameter, SQL_PARAM_INPUT, type); },
                   [&] {
                       return label_ + "SQLBindParameter, table column #" + number::image(number) +
                              ": error in SQLBindParameter";
                   }) == Outcome::done;
    }

    const InputParameters& input_;
    const Operation& operation_;
    const Statement& statement_;
    std::string label_;
    std::string literals_;
};

} // namespace

bool BindInParams(Parameters& parameters, const InputParameters& input, const Operation& operation,
                  const Statement& statement) {
    Binder binder(input, operation, statement);
    if (!binder.prepare_buffers(parameters)) return false;
    if (binder.bind(parameters)) return true;
    parameters.clear();
    trace_sql(operation.connection,
              [&] { return "[" + std::string(input.operation_name) + "] abort (error binding condition variables)"; });
    return false;
}

} // namespace nrstruct_sql
