// SQL texts without their ORDER BY clause, for statements that only count rows.
#pragma once

#include <string>
#include <string_view>

namespace auxutil {

// The text before the first white space that is followed by ORDER, white space and BY, in any letter case; everything behind
// goes, too. The words inside quotes or parentheses do not count: they belong to a value, a name or a subselect. Without such a
// clause, the whole text.
std::string Remove_Order_By(std::string_view sql);

} // namespace auxutil
