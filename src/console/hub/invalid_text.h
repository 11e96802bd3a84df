// The text library calls these functions for every fault in the encoding of a text. They write an error line that shows the
// bytes around the fault and the call chain. If the debug category RTM.UTFEXCEPTIONS is on, they instead throw this text as
// INVALID_UTFENCODING.
#pragma once

#include <cstdint>
#include <string_view>

#include "foundation/text/positioned_text.h"

namespace cono {

void Report_Invalid_UTF8(const krvu::sfutf8::Text& text, std::int64_t position);
void Report_Invalid_UTF16(std::u16string_view text, std::int64_t position);

} // namespace cono
