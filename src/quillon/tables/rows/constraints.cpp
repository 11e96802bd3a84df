#include "quillon/tables/rows/constraints.h"

#include <string>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/diagnostics.h"
#include "quillon/reports/report_texts.h"
#include "values/global/record.h"

namespace utility {

bool Check_Not_Null_Constraints(const nrstruct_sql::TDBCONNECTION& connection, std::string_view operation,
                                const TTABLECOLUMNS& table, const global::TUNIVAL& rows, std::int32_t only_column) {
    const std::int32_t row_count = global::Rec_Rows(rows), width = global::Rec_Columns(rows);
    NotNullRowList missing;
    for (const std::int32_t column : table.table->not_null_columns) {
        if (column > width) continue; // the structure has fewer columns now
        if (only_column != 0 && column != only_column) continue;
        const std::string_view name = table.structure->columns[static_cast<std::size_t>(column - 1)].column_name;
        for (std::int32_t row = 1; row <= row_count; ++row) {
            const auto& value = rows.record().elements.Constant_Element((row - 1) * width + column);
            if (!value.status.has(global::TSTATUSBIT::VALID) && !missing.add(row, name)) break;
        }
    }
    if (missing.text().empty()) return true;
    const std::string message = std::string(operation) + ": Column " + missing.text() + "] in table " + table.qualified_name +
                                " cannot be NULL! User defined constraint on Norda table object was violated.";
    threadvalue_errormsg::Set_SQL_Error(1, message);
    Report_Without_Operation(connection, " " + message);
    return false;
}

} // namespace utility
