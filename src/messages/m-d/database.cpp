#include "messages/m-d/database.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_database() {
    using namespace messages;
    register_class(entry<CDB_CONNECTDEFMSG>("M.D.CDB_CONNECTDEFMSG"));
    register_class(entry<CDB_TABLEMSG>("M.D.CDB_TABLEMSG"));
}

} // namespace m::d
