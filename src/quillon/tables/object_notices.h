// Handles the kernel's notices that a definition is withdrawn or deleted. Requests that are being executed, and open handles,
// continue with the definitions that they have.
//
// Only the message-processing thread calls these functions. An unknown id is logged. There are no answers.
#pragma once

#include "messages/m-o/notices.h"

namespace utility {

// Takes a structure that is withdrawn out of use, and reports it to the kernel as closed. Its tables stay, but have no columns
// until it is defined again. A notice with any other status is ignored.
void Handle_New_Status(const m::o::CNEWSTATUS& notice);

// Removes a table that is deleted, and tells its triggers. A database that is deleted stays known, but no longer has permanent
// connections.
void Handle_Object_Delete(const m::o::COBJECTDELETE& notice);

} // namespace utility
