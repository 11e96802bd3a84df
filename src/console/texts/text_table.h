// The texts of a code set: each code has a built-in one, in whose place the text container's stands when it has the set's
// section. They are looked up once.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "console/texts/text_container.h"

namespace textcontainer {

class TextTable {
public:
    struct Row {
        std::string key; // in the container's section
        std::string built_in;
        std::string current = {};
    };
    TextTable(std::string_view section, std::vector<Row> rows) : section_(section), rows_(std::move(rows)) {}

    std::string text(std::size_t row);
    // The same with all texts taken anew, in this language.
    std::string text(std::size_t row, LANGUAGE language);
    // The next look-up takes all texts anew.
    void reset();

private:
    void fill(std::optional<LANGUAGE> language);

    std::string_view section_;
    std::vector<Row> rows_;
    bool filled_ = false;
};

} // namespace textcontainer
