// The texts for a set of codes. Each code has a built-in text. If the text container has a section for the set, the texts of
// that section are used instead. They are read from the container only once.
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
    // Like the function above, but first reads all texts again, in this language.
    std::string text(std::size_t row, LANGUAGE language);
    // The next call of `text` reads all texts again.
    void reset();

private:
    void fill(std::optional<LANGUAGE> language);

    std::string_view section_;
    std::vector<Row> rows_;
    bool filled_ = false;
};

} // namespace textcontainer
