// Functions that examine the text of SQL statements.
#pragma once

#include <string>
#include <string_view>

#include "foundation/text/sql_text.h"

namespace auxutil {

// Removes the ORDER BY clause, for statements that only count rows. Everything from the white space before ORDER BY to the end
// of the text is removed. ORDER BY inside quotes, comments or parentheses does not count, because there it belongs to a value,
// a name or a subselect. Without such a clause, the text is returned unchanged.
std::string Remove_Order_By(std::string_view sql, sql_text::Dialect dialect);

// Whether there may be a second statement: anything except comments after a ";" that is outside quotes and comments. The driver
// of a database can interpret some texts in another way than the database, for example a backslash before a quote, or a "$".
// After such a text, every ";" counts.
bool May_Have_Second_Statement(std::string_view sql, sql_text::Dialect dialect);

} // namespace auxutil
