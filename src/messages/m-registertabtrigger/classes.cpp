#include "messages/m-registertabtrigger/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-registertabtrigger/table_triggers.h"

namespace m::registertabtrigger {

void register_classes() {
    using namespace messages;
    register_class(entry<CREGISTERTABTRIGGER>("M.REGISTERTABTRIGGER.CREGISTERTABTRIGGER"));
    register_class(entry<CTABOPERATION>("M.REGISTERTABTRIGGER.CTABOPERATION"));
}

} // namespace m::registertabtrigger
