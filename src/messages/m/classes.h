// The class table of the package M.
#pragma once

namespace m {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m
