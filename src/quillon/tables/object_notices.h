// The kernel takes definitions back. Requests under way, and open handles, finish with the definitions that they have.
//
// On the message-processing thread. An id that nobody has is logged, and nothing is answered.
#pragma once

#include "messages/m-o/notices.h"

namespace utility {

// A withdrawn structure is forgotten, and closed towards the kernel. Its tables stay, but have no columns until it is defined
// again. No other status means anything here.
void Handle_New_Status(const m::o::CNEWSTATUS& notice);

// A deleted table is forgotten, and its triggers are told. A deleted database stays known, but keeps no connection for good.
void Handle_Object_Delete(const m::o::COBJECTDELETE& notice);

} // namespace utility
