// What becomes of the work on databases when this process stops or starts being the one that does it.
#pragma once

namespace utility {

// After `Redundancy_State` or `Client_Mode` has changed, on the message-processing thread. A process that is not hot and active
// any more aborts all that clients have open and, with the start option /DBSH, closes its connections.
void ChangeRDStatus();

// The console's title and the header of every log file say what the process is.
void Update_Title_Banner();

} // namespace utility
