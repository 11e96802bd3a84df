// The class table of the package M_J.
#pragma once

namespace m_j {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m_j
