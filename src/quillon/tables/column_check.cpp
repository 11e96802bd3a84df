#include "quillon/tables/column_check.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/records/db_log.h"

namespace utility {

using namespace nrstruct_sql;
using global::TCOLUMNKIND;

namespace {

// Reads a list along with the positions of the columns: one that stands behind a larger position is not recognised.
class AscendingList {
public:
    explicit AscendingList(std::span<const std::int32_t> positions) : rest_(positions) {}

    bool has(std::int32_t position) {
        while (!rest_.empty() && rest_.front() < position) rest_ = rest_.subspan(1);
        return !rest_.empty() && rest_.front() == position;
    }

private:
    std::span<const std::int32_t> rest_;
};

void log_differences(const TDBCONNECTION& connection, const TTABLECOLUMNS& columns) {
    const TTABLEDEFINITION& definition = *columns.table;
    const TCOLUMNDIFFERENCES found = Compare_Table_Columns(definition, columns.structure->columns, columns.descriptions);
    std::string text;
    const auto add = [&](const char* label, const std::string& names) {
        if (!names.empty()) text += label + names;
    };
    add(" text data mapped to non-text columns:", found.text);
    add(" non-number data mapped to number columns:", found.number);
    add(" not null columns added to Norda table definition:", found.not_null);
    if (text.empty()) return;
    Db_Log(connection, "Table " + std::string(std::string_view(definition.table.table_name)) + " (" +
                           std::string(definition.name()) + ")" + text);
}

} // namespace

std::shared_ptr<const TTABLECOLUMNS> Test_Table_Columns(TTABLEDETAIL& table, const TDBDETAIL& database,
                                                        TDBCONNECTION& connection, const Caller& caller, AskDatabase ask) {
    const auto known = [&]() -> std::shared_ptr<const TTABLECOLUMNS> {
        auto columns = ask == AskDatabase::always ? nullptr : table.current_columns();
        return columns && columns->table->database_id() == database.id ? std::move(columns) : nullptr;
    };
    if (auto columns = known()) return columns;
    const synchro::Guard guard(table.catalogue_lock);
    if (auto columns = known()) return columns; // somebody has asked meanwhile

    TTABLECOLUMNS columns;
    columns.table = table.definition.get();
    columns.structure = Find_Structure(columns.table->table.structure_id);
    const auto schema = database.definition.get()->connection.user_name;
    const auto& name = columns.table->table.table_name;
    columns.qualified_name = Qualified_Table_Name(connection, schema, name);
    if (columns.structure) {
        auto catalogue = GetColumnDescript(connection, schema, name, columns.structure->columns, false, caller);
        if (!catalogue) {
            if (threadvalue_errormsg::SQLERROR_ATTRIBUTE.empty())
                threadvalue_errormsg::Set_SQL_Error(0,
                                                    "no columns of table " + columns.qualified_name + " found in the database");
            return nullptr;
        }
        columns.descriptions = std::move(catalogue->descriptions);
        log_differences(connection, columns);
    }
    auto result = std::make_shared<const TTABLECOLUMNS>(std::move(columns));
    if (result->table->database_id() == database.id) table.columns.set(result);
    return result;
}

Refusal After_Failed_Check(const Worker& worker, const TTABLEDETAIL& table) {
    using enum mess32::TRESULTCODE;
    const bool is_lost = worker.is_repaired() || Is_Not_Open(worker.con);
    return {.result = is_lost ? QLN_CONNECTION_BROKEN_ERROR : FATAL_ERROR,
            .object_id = table.id,
            .object_name = std::string(table.definition.get()->name())};
}

TCOLUMNDIFFERENCES Compare_Table_Columns(const TTABLEDEFINITION& definition,
                                         std::span<const sqlrec32::TSTRUCTITEMDATA> structure,
                                         std::span<const TCOLUMNDESCRIPT> descriptions) {
    TCOLUMNDIFFERENCES result;
    AscendingList optional(definition.optional_columns), not_null(definition.not_null_columns);
    for (std::size_t place = 0; place < std::min(structure.size(), descriptions.size()); ++place) {
        const auto position = static_cast<std::int32_t>(place + 1);
        const std::string name = std::string(std::string_view(structure[place].column_name)) + ",";
        const TCOLUMNKIND kind = structure[place].kind;
        const TCOLUMNDESCRIPT& column = descriptions[place];
        const bool is_number = kind == TCOLUMNKIND::INT || kind == TCOLUMNKIND::REAL || kind == TCOLUMNKIND::TIMR;
        if (!column.found) {
            if (!optional.has(position)) result.missing += name;
        } else if (kind != TCOLUMNKIND::TEXT && Is_Char_Type(column.sql_type)) {
            result.text += name;
        } else if (is_number && Is_Not_Numeric_Type(column.sql_type)) {
            result.number += name;
        }
        if (column.not_null && !not_null.has(position)) result.not_null += name;
    }
    return result;
}

} // namespace utility
