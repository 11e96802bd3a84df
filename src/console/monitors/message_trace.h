// Writes the messages that the process sends and receives to the console. The start option "/DP" switches this on.
#pragma once

#include <string_view>

namespace debugpipe {

// This function is for `arguments::Message_Trace_Callback`. It writes a debug line: "OUT:" for a sent message or "IN:" for a
// received one, the text of the message, a blank and the extra text. Messages with single values are very frequent, so each of
// them is only a "-", and these follow each other in one line.
void Trace(std::string_view Info, bool Outgoing, std::string_view Extra);

} // namespace debugpipe
