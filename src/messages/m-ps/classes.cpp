#include "messages/m-ps/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-ps/palettes.h"

namespace m::ps {

void register_classes() {
    using namespace messages;
    register_class(entry<CCOLORTABLEACTION>("M.PS.CCOLORTABLEACTION"));
    register_class(entry<CCOLORTABLE>("M.PS.CCOLORTABLE"));
    register_class(entry<CGETCOLORPALETTE>("M.PS.CGETCOLORPALETTE"));
    register_class(entry<CCOLORPALETTE>("M.PS.CCOLORPALETTE"));
    register_class(entry<CPICBITMAPDATA>("M.PS.CPICBITMAPDATA"));
    register_class(entry<CBITMAPSYNCHRO>("M.PS.CBITMAPSYNCHRO"));
    register_class(entry<CAUTOCONFIGBMP>("M.PS.CAUTOCONFIGBMP"));
    register_class(entry<CGETSTYLEDEFDATA>("M.PS.CGETSTYLEDEFDATA"));
    register_class(entry<CSTYLEDEFDATA>("M.PS.CSTYLEDEFDATA"));
    register_class(entry<CGETALLPALDEFDATA>("M.PS.CGETALLPALDEFDATA"));
    register_class(entry<CPALETTE>("M.PS.CPALETTE"));
    register_class(entry<CBMPPAL>("M.PS.CBMPPAL"));
    register_class(entry<CEXTPAL>("M.PS.CEXTPAL"));
}

} // namespace m::ps
