#include "quillon/state/column_list.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "console/monitors/text_log.h"
#include "process/texts/text_fields.h"

namespace utility {

namespace {

void log(const std::string& text) { textlog::Put_Line(textlog::Default_Log(), text, false, false); }

// Returns no value if the list is invalid.
std::optional<std::vector<std::int32_t>> positions(std::string_view list, std::size_t column_count, BelowFirst below_first) {
    std::vector<std::int32_t> result;
    for (std::size_t start = 0; start <= list.size();) {
        const std::size_t end = std::min(list.find(',', start), list.size());
        const std::optional<std::int32_t> position = strutils::Parse_Integer(list.substr(start, end - start));
        start = end + 1;
        if (!position || std::cmp_greater(*position, column_count)) return std::nullopt;
        if (*position >= 1) {
            result.push_back(*position);
        } else if (below_first == BelowFirst::refuse) {
            return std::nullopt;
        }
    }
    return result;
}

} // namespace

std::vector<std::int32_t> Parse_Column_List(std::string_view what, std::string_view table_name, std::size_t column_count,
                                            std::string_view list, BelowFirst below_first) {
    if (list.empty() || list == "0") return {};
    auto result = positions(list, column_count, below_first);
    if (result) return *std::move(result);
    log("Error: table " + std::string(table_name) + " has invalid " + std::string(what) + ":" + std::string(list));
    return {};
}

void Log_Columns_Updated(std::string_view what, std::string_view table_name) {
    log("Info: " + std::string(what) + " for " + std::string(table_name) + " have been updated");
}

} // namespace utility
