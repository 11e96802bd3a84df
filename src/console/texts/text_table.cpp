#include "console/texts/text_table.h"

#include "console/texts/text_container_data.h"

namespace textcontainer {

void TextTable::fill(std::optional<LANGUAGE> language) {
    const bool has_section = Select_Section(section_);
    for (Row& row : rows_) {
        row.current = !has_section ? row.built_in : language ? Get_Text_In_Language(row.key, {}, *language) : Get_Text(row.key);
    }
    filled_ = true;
}

std::string TextTable::text(std::size_t row) {
    const synchro::Guard guard(contents().lock);
    if (!filled_) fill({});
    return rows_.at(row).current;
}

std::string TextTable::text(std::size_t row, LANGUAGE language) {
    const synchro::Guard guard(contents().lock);
    fill(language);
    return rows_.at(row).current;
}

void TextTable::reset() {
    const synchro::Guard guard(contents().lock);
    filled_ = false;
}

} // namespace textcontainer
