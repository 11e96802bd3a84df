#include "messages/m-d/classes.h"

#include "messages/m-d/database.h"
#include "messages/m-d/events.h"
#include "messages/m-d/modules.h"
#include "messages/m-d/points.h"
#include "messages/m-d/procedures.h"
#include "messages/m-d/structures.h"
#include "messages/m-d/system.h"
#include "messages/m-d/values.h"

namespace m::d {

void register_classes() {
    register_database();
    register_events();
    register_modules();
    register_points();
    register_procedures();
    register_structures();
    register_system();
    register_values();
}

} // namespace m::d
