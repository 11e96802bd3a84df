#include "process/arguments/help.h"

#include <algorithm>
#include <cstddef>

#include "base/checked.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/letters/utf8_search.h"
#include "process/arguments/help_table.h"

namespace cmdhelp {

namespace {

std::u32string option_text(const THELPENTRY& entry) {
    using krvu::sfutf8::Trim;
    return krvu::sfutf8::To_UTF32(Trim(entry.Option) + Trim(entry.Argument));
}

// Breaks the text at blanks into lines that are shorter than `width`. The blank stays at the end of its line, and the next line
// begins with `indentation` blanks and one more. After a line feed in the text come an empty line and a line with `indentation`
// blanks.
std::u32string wrapped(std::u32string_view text, std::size_t indentation, std::size_t width) {
    constexpr std::size_t none = 0; // no line is broken at its first character
    std::u32string result;
    std::u32string line;
    std::size_t last_blank = none;
    for (const char32_t character : text) {
        if (character == U'\n') {
            result += line + U"\n\n";
            line.assign(indentation, U' ');
            last_blank = none;
            continue;
        }
        if (character <= U' ') last_blank = line.size();
        line += character;
        if (line.size() + 1 < width) continue;
        // A word that is too long for a line is broken at the end of the line.
        const std::u32string carried = last_blank == none ? U" " : line.substr(last_blank);
        result += (last_blank == none ? line : line.substr(0, last_blank + 1)) + U'\n';
        line.assign(indentation, U' ').append(carried);
        last_blank = none;
    }
    return result + line + U'\n';
}

std::u32string Print_Entries(const Entry_List& list, std::size_t width) {
    std::size_t column = 0;
    for (const std::uint8_t row : list) column = std::max(column, option_text(Help_Table[row]).size());

    std::u32string text;
    for (const std::uint8_t row : list) {
        std::u32string line = option_text(Help_Table[row]);
        line.resize(column + 1, U' ');
        line += U"- ";
        const std::size_t indentation = line.size() < width ? line.size() - 1 : line.size();
        text += wrapped(line + krvu::sfutf8::To_UTF32(Help_Table[row].Description), indentation, width) + U'\n';
    }
    return text;
}

} // namespace

std::string Show_Help(prockind::TPROCESSKIND Kind, std::int32_t Width) {
    if (static_cast<int>(Kind) >= prockind::kind_count) throw errors::RANGE_ERROR("unknown kind of process");
    std::u32string text = U"Help Parameter : \n";
    for (const Entry_List& list : lists_of(Kind)) text += Print_Entries(list, checked::to<std::size_t>(Width));
    return krvu::sfutf8::From_UTF32(text + U'\n');
}

} // namespace cmdhelp
