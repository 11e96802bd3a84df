// The class table of the package M.OPI.
#pragma once

namespace m::opi {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::opi
