// A thread's own change of its niceness. The system would hand it down to the threads that it starts; `Thread` does not.
#pragma once

#include <optional>

namespace platform {

// Of the calling thread; none takes the change back.
bool change_own_niceness(std::optional<int> niceness);

} // namespace platform
