// Makes parts of reports about the columns and rows of tables.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace utility {

// " LABEL: 3, 5", or " LABEL: (none)".
std::string Number_List_Text(std::string_view label, std::span<const std::int32_t> numbers);

// Lists the rows in which a column is NULL although it must not be: "A" [row # 3 4], "B" [row # 1. The caller closes the last
// bracket. At most ten rows are named for each column.
class NotNullRowList {
public:
    // Add all rows of one column one after the other. Returns false when the column has its ten rows already.
    bool add(std::int32_t row, std::string_view column_name);

    const std::string& text() const { return text_; }

private:
    std::string text_, column_;
    std::int32_t rows_ = 0;
};

} // namespace utility
