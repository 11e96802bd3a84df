// SQL texts without their ORDER BY clause, for statements that only count rows.
#pragma once

#include <string>
#include <string_view>

namespace auxutil {

// The text before the first white space that is followed by ORDER, white space and BY, in any letter case; everything behind
// goes, too. The words inside quotes, comments or parentheses do not count: they belong to a value, a name, a remark or a
// subselect. Without such a clause, the whole text.
std::string Remove_Order_By(std::string_view sql);

// Whether anything but comments follows a ";" outside quotes and comments. Behind something that databases read differently,
// as a backslash before a quote or a "$", every ";" counts.
bool May_Have_Second_Statement(std::string_view sql);

} // namespace auxutil
