#include "messages/m-o/tables.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_tables() {
    using namespace messages;
    register_class(entry<CGETNAMERULESTABLE>("M.O.CGETNAMERULESTABLE"));
    register_class(entry<CNAMERULESTABLE>("M.O.CNAMERULESTABLE"));
    register_class(entry<CNAMERULES_EDIT>("M.O.CNAMERULES_EDIT"));
    register_class(entry<CSETNAMERULES_EDIT>("M.O.CSETNAMERULES_EDIT"));
    register_class(entry<CGETSTATUSTEXTS>("M.O.CGETSTATUSTEXTS"));
    register_class(entry<CSTATUSTEXTDATA>("M.O.CSTATUSTEXTDATA"));
    register_class(entry<CSYSTEMSTTEXTDATA>("M.O.CSYSTEMSTTEXTDATA"));
    register_class(entry<CEDITSYSTEMSTTEXTDATA>("M.O.CEDITSYSTEMSTTEXTDATA"));
    register_class(entry<CTRANSPALDATA>("M.O.CTRANSPALDATA"));
    register_class(entry<CEDITTRANSPALDATA>("M.O.CEDITTRANSPALDATA"));
}

} // namespace m::o
