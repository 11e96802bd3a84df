// The trace of messages on the console, which the start option "/DP" switches on.
#pragma once

#include <string_view>

namespace debugpipe {

// Fits into `arguments::Message_Trace_Callback`. Writes a debug line: "OUT:" for a sent message and "IN:" for one that came,
// the message's own text, a blank and the extra text. Single values, of which there are many, are a "-" each in one row.
void Trace(std::string_view Info, bool Outgoing, std::string_view Extra);

} // namespace debugpipe
