// The client's console lines.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/lines.h"

namespace client {

// "DBG.CLIENT", registered when the client starts.
inline std::int32_t Category = 0;

// Debug lines only while the client's category is on.
void Put_Line(std::string_view text, cono::Line_Kind kind);

} // namespace client
