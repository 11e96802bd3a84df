// What becomes of the work on databases when this process stops or starts being the one that does it.
#pragma once

#include "messages/m/connection.h"

namespace utility {

// The kernel's two orders. One that says what holds already changes nothing.
void Handle_Change_RD_Status(const m::CCHANGERDSTATUS& message);
void Handle_Client_Mode(const m::CCLIENTMODE& message);

// After `Redundancy_State` or `Client_Mode` has changed, on the message-processing thread. A process that is not hot and active
// any more aborts all that clients have open, refuses what waits for a connection and, with the start option /DBSH, closes its
// connections.
void ChangeRDStatus();

// The console's title and the header of every log file say what the process is.
void Update_Title_Banner();

} // namespace utility
