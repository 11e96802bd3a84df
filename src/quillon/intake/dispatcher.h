// Every message that reaches the process comes here first.
//
// Database requests go to the worker of a connection, or are refused at once: nothing here touches a database or waits. All
// other messages go on to the client's own processing. A request is served only while the process is hot and active; the close
// of a browser is the exception.
#pragma once

#include "client/dispatch/channel.h"

namespace utility {

// The client's process hook (client/dispatch/hooks.h), on the message-processing thread.
void Dispatch_Db_Request(unicom::Channel_Message& element);

} // namespace utility
