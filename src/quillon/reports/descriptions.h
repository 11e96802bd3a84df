// Requests in one line: "SQL_FETCH TransactId 7, dbTransId 40, Handle 40, MaxRows 100, Comment {Report 3}".
#pragma once

#include <memory>
#include <string>

#include "messages/core/message.h"
#include "quillon/state/queued_request.h"

namespace utility {

// The handle that a request works on, as it is before the execution, which may change or close it.
struct TREQUESTINFO {
    std::shared_ptr<const TTRANSDETAIL> handle; // null when there is none
    std::string condition = {};                 // these two of a browser or page connection
    std::string order_by = {};
};
// Texts that cannot be copied are left out, with a line in the log: the request is executed all the same.
TREQUESTINFO SaveRequestInfo(const TMSGQUEUEEL& request, TCONDETAIL& worker);

// A PROGRAM_ERROR for a class that is not counted in the statistics, and a range error for an operation that does not exist.
std::string Describe_Request(const m::CMESSAGE& request, const TREQUESTINFO& info);

// The dispatcher's trace, while DBG.MSG.IN is on.
void Trace_Processing(const m::CMESSAGE& request);

} // namespace utility
