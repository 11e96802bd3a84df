#include "process/arguments/arguments.h"

#include "process/diagnostics/debug_categories.h"

namespace arguments {

TraceCategories Trace{};

std::mutex& text_lock() {
    static std::mutex& lock = *new std::mutex; // threads may still read settings while the process ends
    return lock;
}

void Start_Up(TLANGUAGE os_language) {
    OS_Language = os_language;
    Language = os_language;
    Documentation_Link = "https://docs.norda.example/";
    // Lists of the categories show them in this order.
    Trace.nv_out = debuginfo::Register("DBG.NV.OUT");
    Trace.msg_out = debuginfo::Register("DBG.MSG.OUT");
    Trace.broadcast_out = debuginfo::Register("DBG.BROADCAST.OUT");
    Trace.nv_in = debuginfo::Register("DBG.NV.IN");
    Trace.msg_in = debuginfo::Register("DBG.MSG.IN");
    Trace.broadcast_in = debuginfo::Register("DBG.BROADCAST.IN");
}

} // namespace arguments
