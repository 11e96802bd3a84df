// The class table of the package M.VCT.
#pragma once

namespace m::vct {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::vct
