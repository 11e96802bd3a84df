// The class table of the package M.PING.
#pragma once

namespace m::ping {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::ping
