// The class table of the package M.P.
#pragma once

namespace m::p {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::p
