#include "quillon/reports/report_texts.h"

#include "foundation/text/numbers/image.h"

namespace utility {

std::string Number_List_Text(std::string_view label, std::span<const std::int32_t> numbers) {
    std::string text = " " + std::string(label) + ":";
    if (numbers.empty()) return text + " (none)";
    for (const std::int32_t each : numbers) text += number::image(each) + ",";
    text.pop_back();
    return text;
}

bool NotNullRowList::add(std::int32_t row, std::string_view column_name) {
    constexpr std::int32_t most_rows = 10;
    if (text_.empty() || column_name != column_) {
        if (!text_.empty()) text_ += "], ";
        column_ = column_name;
        text_ += "\"" + column_ + "\" [row #";
        rows_ = 0;
    }
    ++rows_;
    if (rows_ <= most_rows) {
        text_ += number::image(row);
    } else if (rows_ == most_rows + 1) {
        text_ += " ...";
    }
    return rows_ <= most_rows;
}

} // namespace utility
