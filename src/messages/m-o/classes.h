// The class table of the package M.O.
#pragma once

namespace m::o {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::o
