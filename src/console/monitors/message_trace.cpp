#include "console/monitors/message_trace.h"

#include <string>

#include "process/arguments/arguments.h"
#include "values/lines.h"

namespace debugpipe {

void Trace(std::string_view Info, bool Outgoing, std::string_view Extra) {
    if (!arguments::Message_Trace) return;
    if (Info == "M.O.NV") return cono::Put("-", cono::Line_Kind::D);
    cono::Put_Line(std::string(Outgoing ? "OUT:" : "IN:").append(Info).append(" ").append(Extra), cono::Line_Kind::D);
}

} // namespace debugpipe
