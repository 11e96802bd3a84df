// The values of a table's columns as parameters of statements.
#pragma once

#include <cstdint>

#include "quillon/nrstruct_sql/buffers/parameter_buffer.h"
#include "quillon/nrstruct_sql/statement.h"
#include "quillon/state/definitions.h"

namespace nrstruct_sql {

// Whether the structure has a column at this position, from 1 on, and the database has it, too.
bool Has_Column(const utility::TTABLECOLUMNS& table, std::int32_t column);

// As what the database gets a value of the column.
ParameterType Column_Parameter_Type(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection);
ParameterType Column_Parameter_Type(global::TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description,
                                    const TDBCONNECTION& connection);

// How such a value is spelled; `none` where its own form serves.
Spelling Column_Spelling(global::TCOLUMNKIND kind, const TCOLUMNDESCRIPT& description, const DriverFacts& driver);

// What stands for a value of the column in an SQL text, and the condition that the column has it. Each has one parameter
// marker.
std::string Column_Marker(const utility::TTABLECOLUMNS& table, std::int32_t column);
std::string Column_Condition(const utility::TTABLECOLUMNS& table, std::int32_t column, const TDBCONNECTION& connection);

// Whether the table's values mean the same only in prepared statements, where the server names their types. Elsewhere the
// driver does, wrongly for a column of an odd type, and for an absolute time that is kept as something else, as a text for
// example.
bool Needs_Preparation(const utility::TTABLECOLUMNS& table);

// Into the data trace.
void Trace_Column_Binding(const TDBCONNECTION& connection, global::TCOLUMNKIND kind, const ParameterType& type);

struct ColumnParameter {
    const utility::TTABLECOLUMNS& table;
    std::int32_t column; // one that `Has_Column`
    SQLUSMALLINT number; // of the parameter, as the statement counts
    Position position;   // before its binding
};

// Puts a value into the parameter's buffer, and binds that when the driver does not know it yet. Raises a failure for a value
// that a column of its kind cannot hold.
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
