#include "client/connection/message_trace.h"

#include "process/arguments/arguments.h"

namespace client {

void Trace_Message(const m::CMESSAGE& message, TMSGDIRECTION direction, bool packed) {
    const arguments::TraceCallback trace = arguments::Message_Trace_Callback;
    if (!arguments::Message_Trace || !trace) return;
    constexpr std::int32_t on_receipt = 0, at_processing = 1;
    const std::int32_t mode = arguments::Message_Trace_Mode;
    if (direction == TMSGDIRECTION::INMESSKNL && mode == at_processing) return;
    if (direction == TMSGDIRECTION::INMESSDISP && mode == on_receipt) return;

    const std::string line = m::info::Trace_Line(message, direction, packed ? ">" : "");
    trace(packed ? "<" + line : line, direction == TMSGDIRECTION::OUTMESSKNL, "");
}

} // namespace client
