// Rows of values as people write them: (1, 'plug', 2.5, 2024-01-02 03:04:05.678, true, NULL), (2, ...)
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "values/global/value.h"

namespace stand_in {

// Cuts off the rows with which a text begins, and gives them as a record. The kinds are those of its columns, and what a row
// leaves out at its end is NULL; without kinds each value has the one that it looks like. A std::runtime_error where there are
// no rows.
global::TUNIVAL next_rows(std::string& text, std::span<const global::TUNIVALKIND> kinds = {});

// The cells of a record, each as above but without quotes.
std::vector<std::vector<std::string>> cells_of(const global::TUNIVAL& record);

} // namespace stand_in
