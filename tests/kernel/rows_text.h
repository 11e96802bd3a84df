// Converts rows of values from and to text: (1, 'plug', 2.5, 2024-01-02 03:04:05.678, true, NULL), (2, ...)
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "values/global/value.h"

namespace stand_in {

// Removes the rows at the beginning of a text, and returns them as a record. `kinds` are the kinds of its columns; columns that
// are missing at the end of a row are NULL. Without `kinds`, the form of each value decides its kind. Throws std::runtime_error
// when the text does not begin with rows.
global::TUNIVAL next_rows(std::string& text, std::span<const global::TUNIVALKIND> kinds = {});

// The cells of a record as text, in the same form but without quotes.
std::vector<std::vector<std::string>> cells_of(const global::TUNIVAL& record);

} // namespace stand_in
