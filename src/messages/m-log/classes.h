// The class table of the package M.LOG.
#pragma once

namespace m::log {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::log
