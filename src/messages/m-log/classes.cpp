#include "messages/m-log/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-log/log.h"

namespace m::log {

void register_classes() {
    using namespace messages;
    register_class(entry<CLOGWRITEMSG>("M.LOG.CLOGWRITEMSG"));
    register_class(entry<CSYSTEMERROR>("M.LOG.CSYSTEMERROR"));
    register_class(entry<CSYSTEMWARNING>("M.LOG.CSYSTEMWARNING"));
    register_class(entry<CDATAEXPORTLOGWRITEMSG>("M.LOG.CDATAEXPORTLOGWRITEMSG"));
    register_class(entry<CLOGREC>("M.LOG.CLOGREC"));
    register_class(entry<CLOGDATA>("M.LOG.CLOGDATA"));
    register_class(entry<CGETLOG>("M.LOG.CGETLOG"));
}

} // namespace m::log
