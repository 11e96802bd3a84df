// Changes the role of this process in its redundancy group. Only the process that is hot and active works on the databases.
#pragma once

#include <cstdint>

#include "messages/m/connection.h"

namespace utility {

// Handle the two messages by which the kernel sets the role. A message that repeats the current role changes nothing.
void Handle_Change_RD_Status(const m::CCHANGERDSTATUS& message);
void Handle_Client_Mode(const m::CCLIENTMODE& message);

// Call this after `Redundancy_State` or `Client_Mode` has changed, on the message-processing thread. A process that is no
// longer hot and active aborts all handles and transactions of its clients, and refuses the requests that wait for a
// connection. With the start option /DBSH, it also closes its connections.
void ChangeRDStatus();

// Aborts what the clients of earlier kernel connections have left open: all connections up to this number. A process that may
// be offline can lose its kernel without a change of its role. Call this when that happens, and again before the clients of the
// next kernel can send requests.
void Abort_Earlier_Clients(std::int32_t last_connection);

// Writes the role of the process into the console's title and into the header of every log file.
void Update_Title_Banner();

} // namespace utility
