// Requests that end what others have opened, and the beginning of a database transaction.
#pragma once

namespace utility {

// At start: enters the executors in the request table.
void Set_Worker_Executors();

} // namespace utility
