// The class table of the package M.D.
#pragma once

namespace m::d {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::d
