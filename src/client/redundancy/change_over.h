// The process as a client of a redundancy group: it follows when the hot kernel hands over to another one.
//
// The kernel says that it is not hot any more, and the process leaves it. In a group that announces itself (start option "/RD")
// the process turns to the next hot kernel as soon as it hears of one; in a group of the settings ("/RF") to the one that was
// named, but not before it has handled all that waits in its queue. Where that leads nowhere, the watchdog goes on trying.
#pragma once

#include "messages/m-bcast/broadcasts.h"
#include "messages/m/connection.h"

namespace client {

// Before the connect; later calls do nothing. Starts the client's threads and, for "/RD", the broadcast. The group is that of
// the start arguments at this moment. Says whether there is one.
bool Init_Redundancy();

} // namespace client

namespace rd::client {

// These three run on the message-processing thread.
void On_Change_RD_Status(const m::CCHANGERDSTATUS& message);
void Receiv_BCInfo(const m::bcast::CBCINFO& message);
void Receiv_IamHot(const m::bcast::rd::CIAMHOT& message);

// While this is set they do not connect, and say so.
void Delay_RestoreConnect(bool delayed = true);

} // namespace rd::client
