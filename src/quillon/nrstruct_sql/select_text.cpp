#include "quillon/nrstruct_sql/select_text.h"

#include <algorithm>

#include "foundation/text/order_by.h"

namespace nrstruct_sql {

namespace {

std::string clause(std::string_view keyword, std::string_view text) {
    return text.empty() ? std::string() : std::string(keyword) + std::string(text);
}

} // namespace

std::string Select_Text(const TDBCONNECTION& connection, std::string_view table,
                        std::span<const sqlrec32::TSTRUCTITEMDATA> structure, std::span<const TCOLUMNDESCRIPT> descriptions,
                        std::string_view condition, std::string_view order) {
    std::string columns;
    for (std::size_t place = 0; place < std::min(structure.size(), descriptions.size()); ++place) {
        if (!descriptions[place].found) continue;
        if (!columns.empty()) columns += ",";
        const std::string name = QuoteIdentifier(connection, structure[place].column_name);
        // The catalogue describes rounded real numbers as decimals.
        const bool may_crash = connection.driver.crashes_on_long_reals && descriptions[place].sql_type == SQL_DECIMAL &&
                               structure[place].kind == global::TCOLUMNKIND::TEXT;
        columns += may_crash ? "CONCAT(" + name + ")" : name;
    }
    // Begin a new line if the condition may contain a comment. Otherwise, ORDER BY could become a part of it.
    const bool may_have_comment = condition.find("--") != condition.npos || condition.find('#') != condition.npos;
    const char* const order_by = may_have_comment ? "\n ORDER BY " : " ORDER BY ";
    return "SELECT " + columns + " FROM " + std::string(table) + clause(" WHERE ", condition) + clause(order_by, order);
}

std::string Count_Text(const TDBCONNECTION& connection, std::string_view table, std::string_view condition) {
    return "SELECT COUNT(*) FROM " + std::string(table) +
           clause(" WHERE ", auxutil::Remove_Order_By(condition, connection.driver.dialect));
}

} // namespace nrstruct_sql
