// The class table of the package MESSDC.
#pragma once

namespace messdc {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace messdc
