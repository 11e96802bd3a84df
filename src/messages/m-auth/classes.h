// The class table of the package M.AUTH.
#pragma once

namespace m::auth {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::auth
