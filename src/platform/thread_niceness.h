// Changes the niceness of one thread. Linux would pass the change on to the threads that it starts. `Thread` prevents this.
#pragma once

#include <optional>

namespace platform {

// Changes the niceness of the calling thread. Without a value, the original niceness is restored.
bool change_own_niceness(std::optional<int> niceness);

} // namespace platform
