#include "console/hub/invalid_text.h"

#include <algorithm>
#include <string>
#include <type_traits>

#include "console/hub/line.h"
#include "foundation/text/letters/utf8.h"
#include "foundation/text/numbers/image.h"
#include "process/diagnostics/assertions.h"
#include "process/diagnostics/debug_categories.h"
#include "process/texts/text_fields.h"

namespace cono {

namespace {

// `first` is the position of the first code unit of the text.
template <class Unit>
void report(std::string_view encoding, std::basic_string_view<Unit> text, std::int64_t first, std::int64_t position) {
    if (!debuginfo::Is_On(categories.utf_exceptions) && !debuginfo::Is_On(categories.utf_errors)) return;
    const auto offset = [&](std::int64_t wanted) {
        return static_cast<std::size_t>(std::clamp<std::int64_t>(wanted - first, 0, static_cast<std::int64_t>(text.size())));
    };
    std::string found = "Index =" + number::image(position) + "  Data = ";
    for (std::size_t i = offset(position - 20); i < offset(position + 21); ++i) {
        const auto unit = static_cast<std::make_unsigned_t<Unit>>(text[i]);
        found += strutils::Hex_Image_Padded(unit, 2 * sizeof(Unit), '0') + ' ';
    }
    found += " TB = " + assertutils::Traceback_Image();
    if (debuginfo::Is_On(categories.utf_exceptions)) throw krvu::sfutf8::INVALID_UTFENCODING(found);
    Put_Line("ERROR: Invalid_" + std::string(encoding) + "Encoding: " + found, Line_Kind::E);
}

} // namespace

void Report_Invalid_UTF8(const krvu::sfutf8::Text& text, std::int64_t position) {
    report("UTF8", std::string_view(text), text.first(), position);
}

void Report_Invalid_UTF16(std::u16string_view text, std::int64_t position) { report("UTF16", text, 1, position); }

} // namespace cono
