// The class table of the package M.DB.
#pragma once

namespace m::db {

// Registers all classes of the package; called once at start.
void register_classes();

} // namespace m::db
