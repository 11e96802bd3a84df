// Receives every message for this process first, and decides who handles it.
//
// Database requests go to the worker of a connection, or are refused at once. Nothing here uses a database or waits. All other
// messages go on to the client's own processing. Requests are served only while the process is hot and active, except for the
// request that closes a browser.
#pragma once

#include "client/dispatch/channel.h"

namespace utility {

// Called for each message, on the message-processing thread. This is the client's process hook (client/dispatch/hooks.h).
void Dispatch_Db_Request(unicom::Channel_Message& element);

} // namespace utility
