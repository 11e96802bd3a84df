// When the program runs in a terminal, the main thread waits here until the operator enters "Q".
#pragma once

namespace coni {

// Returns when a line begins with "Q", and writes a message the first time. If there is no input, or when the input ends, it
// waits for ever.
void Wait_For_Quit();

} // namespace coni
