// The class table of the package M.L.
#pragma once

namespace m::l {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::l
