// Pieces of reports about the columns and rows of tables.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace utility {

// " LABEL: 3, 5", or " LABEL: (none)".
std::string Number_List_Text(std::string_view label, std::span<const std::int32_t> numbers);

// Lists where a column that must not be NULL is: "A" [row # 3 4], "B" [row # 1. The caller closes the last bracket. Of each
// column, ten rows are named.
class NotNullRowList {
public:
    // All rows of one column come one after the other. False when the row is not named any more.
    bool add(std::int32_t row, std::string_view column_name);

    const std::string& text() const { return text_; }

private:
    std::string text_, column_;
    std::int32_t rows_ = 0;
};

} // namespace utility
