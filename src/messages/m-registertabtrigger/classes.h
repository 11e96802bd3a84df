// The class table of the package M.REGISTERTABTRIGGER.
#pragma once

namespace m::registertabtrigger {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::registertabtrigger
