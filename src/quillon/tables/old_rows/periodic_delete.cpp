#include "quillon/tables/old_rows/periodic_delete.h"

#include <algorithm>
#include <cstdint>
#include <exception>
#include <string>
#include <string_view>
#include <thread>

#include "console/monitors/database_trace.h"
#include "foundation/clocks/elapsed_time.h"
#include "foundation/text/letters/case_map.h"
#include "foundation/text/numbers/image.h"
#include "platform/process_figures.h"
#include "platform/thread.h"
#include "quillon/nrstruct_sql/direct.h"
#include "quillon/reports/log.h"
#include "quillon/state/db_log.h"
#include "quillon/state/process_state.h"
#include "quillon/tables/column_check.h"
#include "quillon/tables/old_rows/delete_old_rows.h"
#include "quillon/tables/own_connection.h"

namespace utility {

namespace {

using namespace nrstruct_sql;

constexpr std::string_view session = "Periodic delete ";

bool is_still_wanted(const CCLEARTABLEOBJ& table) {
    const auto registered = periodic_deletes().Find(table.HOBJ);
    return registered && registered->definition == table.definition;
}

// Finds the column by its name, because the structure may have changed since the table was defined. Returns null if the
// structure or the database does not have this column.
const TCOLUMNDESCRIPT* find_column(const TTABLECOLUMNS& columns, std::string_view name) {
    const auto& all = columns.structure->columns;
    const auto found = std::ranges::find_if(
        all, [&](const auto& column) { return krvu::sfutf8::utils::Equal_Ignore_Case(column.column_name, name); });
    if (found == all.end()) return nullptr;
    const TCOLUMNDESCRIPT& description = columns.descriptions.at(static_cast<std::size_t>(found - all.begin()));
    return description.found ? &description : nullptr;
}

// Whether the structure now has another time in the place of the time column. The table may have been defined for this
// structure before it arrived. Then the name was looked up in the earlier structure, and is that of the wrong column.
bool has_other_time_in_place(const CCLEARTABLEOBJ& table, const CSTRUCTTYPDETAIL& structure) {
    const auto place = static_cast<std::size_t>(table.definition->table.DB_DeepCol - 1);
    if (place >= structure.columns.size()) return false;
    const auto& column = structure.columns[place];
    return column.kind == global::TCOLUMNKIND::TIMA &&
           !krvu::sfutf8::utils::Equal_Ignore_Case(column.column_name, table.time_column);
}

// Returns a condition for columns that can contain any text. Without it, values such as 17 or '01.01.2999' would count as less
// than every time. A time with a time zone ("Z", "+" or "-" after it) is also excluded, because it means another time than the
// text shows.
std::string only_plain_times(const std::string& column) {
    std::string condition = " AND " + column + " LIKE '____-__-__%'";
    for (const char* const zone : {"%Z%", "%+%", "____-__-__%-%"}) condition += " AND " + column + " NOT LIKE '" + zone + "'";
    return condition;
}

// Deletes the old rows. Returns a line for the log with the result.
std::string delete_rows(const CCLEARTABLEOBJ& table, OwnConnection& own, std::string statement) {
    const auto error = [](const std::string& reason) { return "Delete data error: " + reason; };
    // Ask the database again: the type of the column may have changed to a number since the last time.
    const auto columns = Test_Table_Columns(*table.Det, own.database, own.con, own.caller(), AskDatabase::always);
    if (!columns) return error("error querying column info");
    if (!columns->structure) return error("error querying structure definition information");

    const std::string name(table.time_column);
    if (has_other_time_in_place(table, *columns->structure))
        return error("column" + number::image(table.definition->table.DB_DeepCol) + " is no longer " + name +
                     ", correct its number and define the table again");
    const TCOLUMNDESCRIPT* const column = find_column(*columns, name);
    if (!column) return error("time column " + name + " not present in database");
    if (!Can_Hold_Time(*column)) return error("time column " + name + " holds no time in database");

    const std::string quoted_name = QuoteIdentifier(own.con, name);
    // There are no valid times before 1901-01-02. An earlier date, such as 0000-00-00 or 1900-01-01, means that the row has no
    // time. Databases with an unknown dialect may not understand a date in this form.
    if (own.con.driver.dialect != sql_text::Dialect::unknown) statement += " AND " + quoted_name + ">='1901-01-02'";
    if (own.con.driver.has_loose_types || is_any_text_type(column->sql_type)) statement += only_plain_times(quoted_name);

    // Check this as late as possible, because the login and the catalogue can take a long time.
    const bool is_done = is_still_wanted(table) &&
                         ExecPeriodicDelete(statement, own.con, table.definition->table.time_depth, *column, own.caller());
    return is_done ? "Delete data end" : error("rows were not deleted");
}

std::string statement_for(const CCLEARTABLEOBJ& table, const OwnConnection& own) {
    const std::string name =
        Qualified_Table_Name(own.con, own.definition->connection.user_name, table.definition->table.table_name);
    return "DELETE FROM " + name + " WHERE " + QuoteIdentifier(own.con, table.time_column) + "<" +
           std::string(Parameter_Marker());
}

void clear(const CCLEARTABLEOBJ& table) {
    OwnConnection own(*table.database, session, "<Periodic delete>");
    if (!own.open()) return;
    const std::string statement = statement_for(table, own);
    qln_trace::Warning(own.con.log, "Delete data start " + statement);
    qln_trace::Warning(own.con.log, delete_rows(table, own, statement));
}

void clear_for_ever() {
    platform::set_thread_priority(platform::Priority::high);
    for (;;) {
        for (const CCLEARTABLEOBJ& table : Due_Tables()) {
            Clear_Table(table);
            std::this_thread::sleep_for(pause_between_tables.load());
        }
        std::this_thread::sleep_for(pause_between_scans.load());
    }
}

} // namespace

std::vector<CCLEARTABLEOBJ> Due_Tables() {
    const std::int64_t now = rt_util::Now();
    const std::chrono::milliseconds interval = periodic_delete_interval;
    std::vector<CCLEARTABLEOBJ> due;
    periodic_deletes().Iterate([&](CCLEARTABLEOBJ& table) {
        if (std::chrono::nanoseconds(now - table.last_run) <= interval) return;
        table.last_run = now;
        due.push_back(table);
    });
    return due;
}

void Clear_Table(const CCLEARTABLEOBJ& table) {
    const auto database = table.database->definition.get();
    if (!May_Connect(database->parameters) || !is_still_wanted(table)) return;
    const auto trace = [&](const char* mark) {
        if (!database->parameters.DEBUG) return;
        Db_Log_Database(*table.database,
                        "table " + std::string(table.definition->table.table_name) + " periodic delete " + mark);
    };
    try {
        trace("BEG");
        clear(table);
        trace("END");
    } catch (const std::exception&) {
        Log_And_Alarm(no_database, "TBackExec_Task Task exception in " + std::string(session) +
                                       std::string(database->connection.data_source) + ":");
    }
}

void Start_Periodic_Delete() { platform::Thread("backexec", 640'000, clear_for_ever); }

} // namespace utility
