// The executors of the requests that begin a database transaction, close a handle, free a statement, switch a browser's
// automatic refresh on or off, or close the connection of a standby process.
#pragma once

namespace utility {

// At start: enters the executors in the request table.
void Set_Worker_Executors();

} // namespace utility
