// The class table of the package M.AR.
#pragma once

namespace m::ar {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::ar
