#include "quillon/nrstruct_sql/scripts/parameter_directions.h"

#include <string_view>

#include "foundation/text/letters/utf8.h"

namespace procparameters {

namespace {

struct Word {
    std::string_view text; // with the blank before the marker
    TDIRECTION direction;
};
constexpr Word words[] = {{"in ", TDIRECTION::INPUT}, {"out ", TDIRECTION::OUTPUT}, {"inout ", TDIRECTION::INPUT_OUTPUT}};

// Removes the direction word from the end of a text, and returns its direction.
TDIRECTION take_direction(std::string& text) {
    for (const Word& word : words) {
        if (text.size() <= word.text.size() || !text.ends_with(word.text)) continue;
        const char before = text[text.size() - word.text.size() - 1];
        if (before != ' ' && before != '(' && before != ',') continue;
        text.resize(text.size() - word.text.size() - (before == ' ' ? 1 : 0));
        return word.direction;
    }
    return TDIRECTION::INPUT_OUTPUT;
}

} // namespace

void Parse(char32_t marker, std::string& text, std::span<TDIRECTION> directions) {
    const std::string mark = krvu::sfutf8::From_UTF32_Char(marker);
    std::string result;
    std::size_t begin = 0, count = 0;
    for (std::size_t at = 0; (at = text.find(mark, begin)) != std::string::npos; begin = at + mark.size(), ++count) {
        result.append(text, begin, at - begin);
        const TDIRECTION direction = take_direction(result);
        if (count < directions.size()) directions[count] = direction;
        result += mark;
    }
    text = result.append(text, begin);
}

} // namespace procparameters
