#include "messages/m-o/dictionary.h"

#include "messages/core/class_registry.h"

namespace m::o {

void register_dictionary() {
    using namespace messages;
    register_class(entry<CSINGLEDICTCOMMAND>("M.O.CSINGLEDICTCOMMAND"));
    register_class(entry<CINSERTUPDATEDICT>("M.O.CINSERTUPDATEDICT"));
    register_class(entry<CGETDICTUSEDKEYS>("M.O.CGETDICTUSEDKEYS"));
    register_class(entry<CDICTUSEDKEYS>("M.O.CDICTUSEDKEYS"));
    register_class(entry<CRENAMEDICTKEY>("M.O.CRENAMEDICTKEY"));
    register_class(entry<CDELETEALLDICTKEY>("M.O.CDELETEALLDICTKEY"));
    register_class(entry<CLANGUAGEDEFCOMMAND>("M.O.CLANGUAGEDEFCOMMAND"));
}

} // namespace m::o
