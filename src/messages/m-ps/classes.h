// The class table of the package M.PS.
#pragma once

namespace m::ps {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::ps
