// Registers the database manager's handlers with the client, which receives the messages of the kernel.
#pragma once

namespace handlers {

// Call this at start, before messages are processed. It registers the handlers of the kernel's messages, and the dispatcher of
// database requests.
void Register_Process_Handlers();

} // namespace handlers
