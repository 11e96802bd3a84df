// Binds the values of a table's columns to the parameters of statements.
#pragma once

#include <cstdint>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/state/definitions.h"

namespace nrstruct_sql {

// Whether both the structure and the database have the column at this position, which counts from 1.
bool Has_Column(const utility::TTABLECOLUMNS& table, std::int32_t column);

// The SQL type, size and digits with which a value of the column is declared to the driver.
ParameterType Column_Parameter_Type(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection);
ParameterType Column_Parameter_Type(global::TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description,
                                    const TDBCONNECTION& connection);

// How a value for the column is written as a text; `none` if it is sent in its own form.
Spelling Column_Spelling(global::TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description, const DriverFacts& driver);

// `Column_Marker` is the SQL text for a value of the column. `Column_Condition` is the condition that the column has a certain
// value. Each contains one parameter marker.
std::string Column_Marker(const utility::TTABLECOLUMNS& table, std::int32_t column);
std::string Column_Condition(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection);
// Returns the SQL text for a value in the form in which it can be compared with the column.
std::string Comparable_Value(std::string value, const TCOLUMNDESCRIPT& description);

// Throws an exception for a value that would replace a BLOB by something else. Call this for each value that is written.
void Check_Written_Value(const utility::TTABLECOLUMNS& table, std::int32_t column, const global::TUNIVALELEM& value,
                         const DriverFacts& driver);

// Whether the table's values need a prepared statement, in which the server determines their types. Otherwise the driver does,
// and is wrong for a column of an unusual type, and for an absolute time in a column of another type, such as a text.
bool Needs_Preparation(const utility::TTABLECOLUMNS& table);

// Writes the binding of a column's value to the data trace.
void Trace_Column_Binding(const TDBCONNECTION& connection, global::TCOLUMNKIND kind, const ParameterType& type);

struct ColumnParameter {
    const utility::TTABLECOLUMNS& table;
    std::int32_t column; // one that `Has_Column`
    SQLUSMALLINT number; // of the parameter, as the statement counts
    Position position;   // before its binding
};

// Puts a value into the parameter's buffer, and binds the buffer if the driver does not know it yet. Throws an exception for a
// value that a column of its kind cannot hold.
template <class Value, class ErrorText>
Outcome Put_Column_Value(const Operation& operation, const Statement& statement, const ColumnParameter& parameter,
                         const Value& value, DINFO& buffer, ErrorText&& error_text) {
    const auto place = static_cast<std::size_t>(parameter.column - 1);
    const global::TCOLUMNKIND kind = parameter.table.structure->columns[place].kind;
    buffer.spell_values(Column_Spelling(kind, parameter.table.descriptions[place], operation.connection.driver));
    Value_To_Param_Buffer(kind, value, buffer, operation.connection);
    if (!buffer.needs_binding(kind)) return Outcome::done;
    const ParameterType type = Column_Parameter_Type(parameter.table, parameter.column, operation.connection);
    Trace_Column_Binding(operation.connection, kind, type);
    return operation.step(
        {.position = parameter.position}, statement,
        [&] { return buffer.bind(statement, kind, parameter.number, SQL_PARAM_INPUT, type); }, error_text);
}

} // namespace nrstruct_sql
