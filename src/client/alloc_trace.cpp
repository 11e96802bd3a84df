#include "client/alloc_trace.h"

#include <system_error>

#include "console/faults/fatal_report.h"
#include "foundation/memory/allocator.h"
#include "platform/process_figures.h"
#include "values/lines.h"

namespace client {

namespace {

std::string trace_path() { return platform::own_path() + ".alloctrace"; }

std::string trace_header() {
    std::string header;
    for (const char letter : errortolog::Process_Header()) {
        if (letter == '\n') header += '\r';
        header += letter;
    }
    return header;
}

std::string told(std::string answer) {
    cono::Put_Line(answer, cono::Line_Kind::I);
    return answer;
}

std::string failure(const std::string& reason) { return "AllocTrace failed: " + reason; }

std::string outcome(int error, const char* success) {
    return error == 0 ? success : failure("cannot create " + trace_path() + ": " + std::generic_category().message(error));
}

} // namespace

std::string CRTIP_ALLOCTRACE::Process_Command(std::string_view command) {
    if (command == "start") {
        return told(outcome(allocator::Start_Trace(trace_path().c_str(), trace_header()), "AllocTrace started."));
    }
    if (command == "stop") {
        allocator::Stop_Trace();
        return told("AllocTrace stopped.");
    }
    if (command == "reset") {
        std::string answer = told("reset called.");
        allocator::Debug_Heap().Mark();
        return answer;
    }
    if (command == "dump") {
        if (allocator::Tracing()) return told(failure("the file belongs to the running trace"));
        return told(outcome(allocator::Debug_Heap().Dump(trace_path().c_str(), trace_header()), "dump called."));
    }
    return "USAGE:\n  start\n  stop\n  reset\n  dump\n";
}

} // namespace client
