// Joins the database manager to the client's message processing.
#pragma once

namespace handlers {

// At start, before messages are processed: the handlers of the kernel's messages, and the way of database requests.
void Register_Process_Handlers();

} // namespace handlers
