// Describes a request in one line, for logs:
//
//     SQL_FETCH TransactId 7, dbTransId 40, Handle 40, MaxRows 100, Comment {Report 3}
#pragma once

#include <memory>
#include <string>

#include "messages/core/message.h"
#include "quillon/state/queued_request.h"

namespace utility {

// The handle that a request works on, as it is before the request is executed, which may change or close the handle.
struct TREQUESTINFO {
    std::shared_ptr<const TTRANSDETAIL> handle; // null when there is none
    std::string condition = {};                 // these two of a browser or page connection
    std::string order_by = {};
};
// Stores this information before the execution. If a text cannot be copied, it is left out, and a line is logged. The request
// is still executed.
TREQUESTINFO SaveRequestInfo(const TMSGQUEUEEL& request, TCONDETAIL& con);

// Makes the line. Throws a PROGRAM_ERROR for a class that is not counted in the statistics, and a range error for an operation
// that does not exist.
std::string Describe_Request(const m::CMESSAGE& request, const TREQUESTINFO& info);

// Writes the dispatcher's trace of a request, while the debug category DBG.MSG.IN is on.
void Trace_Processing(const m::CMESSAGE& request);

} // namespace utility
