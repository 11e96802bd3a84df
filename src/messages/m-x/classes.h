// The class table of the package M.X.
#pragma once

namespace m::x {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::x
