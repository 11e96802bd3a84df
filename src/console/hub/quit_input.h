// What keeps the main thread in a console: it waits for the operator's "Q".
#pragma once

namespace coni {

// Returns at a line that begins with "Q", and reports the first such end. Without an input, or at its end, it waits for ever.
void Wait_For_Quit();

} // namespace coni
