// Writes the console lines of the client.
#pragma once

#include <cstdint>
#include <string_view>

#include "values/lines.h"

namespace client {

// The debug category "DBG.CLIENT", which is registered when the client starts.
inline std::int32_t Category = 0;

// Debug lines are written only while the client's category is on.
void Put_Line(std::string_view text, cono::Line_Kind kind);

} // namespace client
