#include "quillon/tables/column_check.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

#include "process/threads/last_sql_error.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/state/db_log.h"

namespace utility {

using namespace nrstruct_sql;
using global::TCOLUMNKIND;

namespace {

// Searches a list of positions while the caller goes through the columns. It only works for a list in ascending order: a
// position after a larger one is not found.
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
    const TCOLUMNDIFFERENCES found =
        Compare_Table_Columns(definition, columns.structure->columns, columns.descriptions, connection.driver);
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

// Reads the table's columns from the database. Returns null if this fails.
std::shared_ptr<const TTABLECOLUMNS> read_columns(const TTABLEDEFINITIONS& definitions, TDBCONNECTION& connection,
                                                  const Caller& caller) {
    const auto& name = definitions.table->table.table_name;
    TTABLECOLUMNS columns{.table = definitions.table,
                          .structure = definitions.structure,
                          .qualified_name = Qualified_Table_Name(connection, connection.user, name),
                          .descriptions = {},
                          .data_source = connection.data_source,
                          .user = connection.user};
    if (columns.structure) {
        auto catalogue = GetColumnDescript(connection, connection.user, name, columns.structure->columns, false, caller);
        // Having read the catalogue, the transaction would lock others out.
        if (connection.driver.refuses_to_write_after_reading) end_empty_transaction(connection);
        if (!catalogue) {
            if (threadvalue_errormsg::SQLERROR_ATTRIBUTE.empty())
                threadvalue_errormsg::Set_SQL_Error(0,
                                                    "no columns of table " + columns.qualified_name + " found in the database");
            return nullptr;
        }
        columns.descriptions = std::move(catalogue->descriptions);
        log_differences(connection, columns);
    }
    return std::make_shared<const TTABLECOLUMNS>(std::move(columns));
}

} // namespace

std::shared_ptr<const TTABLECOLUMNS> Test_Table_Columns(TTABLEDETAIL& table, const TDBDETAIL& database,
                                                        TDBCONNECTION& connection, const Caller& caller, AskDatabase ask) {
    const auto known = [&]() -> std::shared_ptr<const TTABLECOLUMNS> {
        auto columns = ask == AskDatabase::always ? nullptr : table.current_columns();
        return columns && columns->table->database_id() == database.id && columns->are_of(connection) ? columns : nullptr;
    };
    if (auto columns = known()) return columns;
    const synchro::Guard guard(table.catalogue_lock);
    if (auto columns = known()) return columns; // another thread has read them in the meantime
    const TTABLEDEFINITIONS definitions = table.definitions();
    if (definitions.table->database_id() != database.id) {
        Db_Log(connection, "Table " + std::string(definitions.table->name()) + " has moved to another database");
        return nullptr;
    }
    auto columns = read_columns(definitions, connection, caller);
    if (columns) table.columns.set(columns);
    return columns;
}

bool Renew_Columns(WorkerConnection& worker, TOPENHANDLE& handle) {
    if (handle.columns->are_of(worker.con)) return true;
    auto columns = read_columns(handle.columns->definitions(), worker.con, worker.caller());
    if (!columns) return false;
    handle.columns = std::move(columns);
    return true;
}

bool Has_Moved(const TTABLEDETAIL& table, const TDBDETAIL& database) {
    return table.definition.get()->database_id() != database.id;
}

Refusal After_Failed_Check(const Worker& worker, const TTABLEDETAIL& table) {
    using enum mess32::TRESULTCODE;
    const bool is_lost = worker.is_repaired() || Is_Not_Open(worker.con);
    const bool has_moved = Has_Moved(table, *worker.con.database);
    return {.result = has_moved ? STRUCT_CHANGE
                      : is_lost ? QLN_CONNECTION_BROKEN_ERROR
                                : FATAL_ERROR,
            .object_id = table.id,
            .object_name = std::string(table.definition.get()->name())};
}

TCOLUMNDIFFERENCES Compare_Table_Columns(const TTABLEDEFINITION& definition,
                                         std::span<const sqlrec32::TSTRUCTITEMDATA> structure,
                                         std::span<const TCOLUMNDESCRIPT> descriptions, const DriverFacts& driver) {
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
        } else if (driver.has_loose_types) {
            // the declared type does not matter
        } else if (kind != TCOLUMNKIND::TEXT && is_any_text_type(column.sql_type)) {
            result.text += name;
        } else if (is_number && Is_Not_Numeric_Type(column.sql_type)) {
            result.number += name;
        }
        if (column.not_null && !not_null.has(position)) result.not_null += name;
    }
    return result;
}

} // namespace utility
