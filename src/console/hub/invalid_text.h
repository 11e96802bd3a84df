// What the text library calls for every fault in a text: an error line that shows the bytes around it and who asked for them.
// With RTM.UTFEXCEPTIONS the same text is raised as INVALID_UTFENCODING in its place.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace cono {

void Report_Invalid_UTF8(const krvu::sfutf8::Text& text, std::int64_t position);
void Report_Invalid_UTF16(std::u16string_view text, std::int64_t position);

} // namespace cono
