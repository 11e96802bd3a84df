// Lets the process follow its redundancy group when another kernel becomes hot.
//
// When the kernel reports that it is no longer hot, the process disconnects from it. If the group uses multicast (start option
// "/RD"), the process connects to the next hot kernel as soon as that kernel has announced itself. If the kernels are listed in
// the settings ("/RF"), it connects to the kernel that the report has named. Before it connects, it handles all messages that
// wait in its queue. If the connection fails, the watchdog tries again.
#pragma once

#include "messages/m-bcast/broadcasts.h"
#include "messages/m/connection.h"

namespace client {

// Starts the client's threads and, with "/RD", the broadcast. The first call takes the group from the start arguments; later
// calls start nothing. Call it before `Connect`. Returns whether the process belongs to a group.
bool Init_Redundancy();

} // namespace client

namespace rd::client {

// These three functions run on the message-processing thread.
void On_Change_RD_Status(const m::CCHANGERDSTATUS& message);
void Receiv_BCInfo(const m::bcast::CBCINFO& message);
void Receiv_IamHot(const m::bcast::rd::CIAMHOT& message);

// While this is set, the process does not connect to another kernel, and writes a line instead.
void Delay_RestoreConnect(bool delayed = true);

} // namespace rd::client
