#include "quillon/tables/rows/key_condition.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "console/monitors/database_trace.h"
#include "foundation/text/numbers/image.h"
#include "quillon/nrstruct_sql/buffers/literal.h"
#include "quillon/nrstruct_sql/buffers/parameter_binding.h"
#include "quillon/nrstruct_sql/buffers/spelled_values.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/tables/rows/column_parameter.h"
#include "values/global/record.h"

namespace nrstruct_sql {

namespace {

using global::TUNIVAL;
using global::TUNIVALKIND;

bool is_valid(const TUNIVAL& value) { return value.status.has(global::TSTATUSBIT::VALID); }

// Whether the table may lack this column: a structure may have columns that only some of its tables have.
bool may_be_missing(const utility::TTABLECOLUMNS& table, std::int32_t column) {
    const auto& optional = table.table->optional_columns;
    return std::ranges::find(optional, column) != optional.end();
}

// Whether the server would find a row by this text although the column has another value there. See
// `DriverFacts::takes_texts_for_numbers`.
bool finds_another(std::string_view text, std::int32_t sql_type) {
    constexpr std::string_view white_space = " \t\n\v\f\r"; // the server ignores it
    text = text.substr(0, text.find_last_not_of(white_space) + 1);
    text.remove_prefix(std::min(text.find_first_not_of(white_space), text.size()));
    if (sql_type >= SQL_TYPE_DATE && sql_type <= SQL_TYPE_TIMESTAMP) return text.empty();
    if (sql_type == SQL_BIT && is_fetched_bit(text)) return false;
    if (sql_type != SQL_BIT && Is_Not_Numeric_Type(sql_type)) return false;
    try {
        return !std::isfinite(real_in(text));
    } catch (const errors::RANGE_ERROR&) {
        return true;
    }
}

class KeyBinder {
public:
    KeyBinder(const WhereBinding& binding, const Operation& operation, const Statement& statement)
        : binding_(binding), operation_(operation), connection_(operation.connection), statement_(statement),
          label_("[" + std::string(binding.operation_name) + "] ") {}

    bool bind(Parameters& parameters) {
        if (bind_keys(parameters)) return true;
        trace_sql(connection_,
                  [&] { return std::string(binding_.operation_name) + " abort (error composing condition from key)"; });
        return false;
    }

private:
    // The position codes of the binding. The first four belong to its `Preparation`.
    Position before_keys() const { return binding_.position + 4; }
    Position before_key_value() const { return binding_.position + 5; }
    Position first_binding() const { return binding_.position + 7; }

    bool bind_keys(Parameters& parameters) {
        const TCONDITION& keys = binding_.where.keys;
        connection_.position = before_keys();
        if (parameters.empty()) parameters = Parameters(static_cast<std::size_t>(keys.count));
        SQLUSMALLINT number = binding_.first_number;
        for (std::size_t place = 0; place < parameters.size(); ++place) {
            connection_.position = before_key_value();
            if (keys.is_used[place] && !bind_key(keys.columns[place], number++, keys.values[place], parameters[place]))
                return false;
        }
        if (connection_.debug)
            trace_data([&] { return std::string(binding_.operation_name) + " condition data:" + literals_; });
        return true;
    }

    template <class Text>
    void trace_data(const Text& text) const {
        qln_trace::Trace_Data(connection_.log, text);
    }

    bool bind_key(std::int32_t column, SQLUSMALLINT number, const TUNIVAL& value, DINFO& buffer) try {
        const sqlrec32::TSTRUCTITEMDATA& described = binding_.table.structure->columns[static_cast<std::size_t>(column - 1)];
        if (connection_.debug) Value_To_Sql_Literal(literals_, value, connection_.utc);
        const ColumnParameter parameter{binding_.table, column, number, Parameter_Position(first_binding(), described.kind)};
        const auto error_text = [&] {
            return label_ + "SQLBindParameter " + binding_.table.qualified_name + ", table column #" + number::image(column) +
                   "(" + std::string(std::string_view(described.column_name)) + "): error in SQLBindParameter";
        };
        const std::int32_t sql_type = binding_.table.descriptions[static_cast<std::size_t>(column - 1)].sql_type;
        // The row of a page may have been written with such a text, and is still found by it.
        const bool finds_nothing = connection_.driver.takes_texts_for_numbers && !binding_.where.is_one_row &&
                                   value.kind() == TUNIVALKIND::TXT && finds_another(value.text(), sql_type);
        const TUNIVAL null; // so that the value is not copied
        const Outcome outcome =
            Put_Column_Value(operation_, statement_, parameter, finds_nothing ? null : value, buffer, error_text);
        if (outcome != Outcome::done) operation_.report(statement_);
        return outcome == Outcome::done;
    } catch (const errors::Failure& failure) {
        trace_data([&] { return label_ + "data so far: " + literals_; });
        refuse(connection_,
               label_ + "PrepareAndBindWhere " + binding_.table.qualified_name + ", parameter #" + number::image(column) +
                   ": unexpected error in Uni_DynInfo: " + std::string(failure.message()),
               operation_.caller);
        return false;
    }

    const WhereBinding& binding_;
    const Operation& operation_;
    TDBCONNECTION& connection_;
    const Statement& statement_;
    const std::string label_;
    std::string literals_;
};

} // namespace

bool Is_Usable_Key_Value(const TUNIVAL& value) {
    if (!is_valid(value)) return false;
    switch (value.kind()) {
    case TUNIVALKIND::INT:
    case TUNIVALKIND::RE:
    case TUNIVALKIND::TMA:
    case TUNIVALKIND::TMR: return true;
    case TUNIVALKIND::TXT: return std::cmp_less(value.text().size(), Text_Length());
    case TUNIVALKIND::BO: return value.code() != 2; // 2 is neither true nor false
    default: return false;
    }
}

namespace {

// `values` are the values of a row, in the order of the structure.
TWHERE where_keys(const utility::TTABLECOLUMNS& table, const std::vector<TUNIVAL>& values, const TDBCONNECTION& connection) {
    TWHERE where;
    for (const std::int32_t column : table.table->key_columns) {
        const auto place = static_cast<std::size_t>(where.keys.count++);
        where.keys.columns[place] = column;
        if (!Has_Column(table, column) || std::cmp_greater(column, values.size())) continue;
        const TUNIVAL& value = values[static_cast<std::size_t>(column - 1)];
        if (!Is_Usable_Key_Value(value)) continue;
        where.keys.values[place] = value;
        where.keys.is_used[place] = true;
        if (!where.text.empty()) where.text += " AND ";
        where.text += Column_Condition(table, column, connection);
    }
    where.keys.key_mode = !where.text.empty();
    return where;
}

} // namespace

TWHERE Where_Keys(const utility::TTABLECOLUMNS& table, const TUNIVAL& record, const TDBCONNECTION& connection) {
    return where_keys(table, global::row_values(record, 1), connection);
}

TWHERE Where_Only_Key(const utility::TTABLECOLUMNS& table, const TUNIVAL& value, const TDBCONNECTION& connection) {
    const auto& keys = table.table->key_columns;
    if (keys.size() != 1 || !Has_Column(table, keys.front())) return {};
    std::vector<TUNIVAL> values(static_cast<std::size_t>(keys.front()));
    values.back() = value;
    return where_keys(table, values, connection);
}

bool Loses_A_Key(const utility::TTABLECOLUMNS& table, const TCONDITION& keys, const TUNIVAL& record, std::int32_t row) {
    const std::int32_t columns = global::Rec_Columns(record);
    for (std::size_t place = 0; std::cmp_less(place, keys.count); ++place) {
        const std::int32_t column = keys.columns[place];
        if (keys.is_used[place] || (!Has_Column(table, column) && may_be_missing(table, column))) continue;
        // The structure may have fewer columns now, so that a key column no longer exists.
        if (column > columns || is_valid(global::Rec_Get_Element(record, row, column))) return true;
    }
    return false;
}

Executions Single_Execution(const utility::TTABLECOLUMNS& table, const TWHERE& where) {
    const bool needs_types = where.keys.key_mode ? Needs_Preparation(table) : where.values.kind() == TUNIVALKIND::REC;
    return needs_types ? Executions::any : Executions::one;
}

bool PrepareAndBindWhere(const WhereBinding& binding, const Operation& operation, Statement& statement,
                         Parameters& parameters) {
    bool is_bound = true;
    if (binding.where.keys.key_mode) {
        is_bound = KeyBinder(binding, operation, statement).bind(parameters);
    } else if (binding.where.values.kind() == TUNIVALKIND::REC) {
        const InputParameters input{.operation_name = binding.operation_name,
                                    .values = binding.where.values,
                                    .position = D_PARAMETRIZESQL(1),
                                    .first_number = binding.first_number};
        is_bound = BindInParams(parameters, input, operation, statement);
    }
    if (!is_bound) {
        statement.free();
        parameters.clear();
    }
    return is_bound;
}

bool Bind_Where_Keys(const WhereBinding& binding, std::string_view text, std::int32_t rowset_size, const Operation& operation,
                     Statement& statement, Parameters& parameters, std::int32_t max_rows) {
    if (!binding.where.keys.key_mode && !operation.admits(binding.where.text)) return false;
    const Preparation preparation{.operation = binding.operation_name,
                                  .text = text,
                                  .key_mode = binding.where.keys.key_mode,
                                  .rowset_size = rowset_size,
                                  .values = binding.where.values,
                                  .position = binding.position,
                                  .max_rows = max_rows,
                                  .executions = binding.executions};
    if (!Alloc_And_Prepare(operation.connection, statement, preparation, operation.caller)) {
        statement.free();
        return false;
    }
    return PrepareAndBindWhere(binding, operation, statement, parameters);
}

} // namespace nrstruct_sql
