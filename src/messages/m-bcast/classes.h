// The class table of the package M.BCAST.
#pragma once

namespace m::bcast {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::bcast
