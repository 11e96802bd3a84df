#include "messages/m_j/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m_j/java_scripts.h"

namespace m_j {

void register_classes() {
    using namespace messages;
    register_class(entry<CJAVACFGINFO>("M_J.CJAVACFGINFO"));
    register_class(entry<CJAVABYTECODE>("M_J.CJAVABYTECODE"));
    register_class(entry<CJAVASTRUCTDEFBYTECODENAMED>("M_J.CJAVASTRUCTDEFBYTECODENAMED"));
    register_class(entry<CJAVASTRUCTDEFBYTECODECACHE>("M_J.CJAVASTRUCTDEFBYTECODECACHE"));
    register_class(entry<CJAVAGETRENAMEDSOURCE>("M_J.CJAVAGETRENAMEDSOURCE"));
    register_class(entry<CJAVASOURCE>("M_J.CJAVASOURCE"));
    register_class(entry<CJAVACLIENTCOMPILEINFO>("M_J.CJAVACLIENTCOMPILEINFO"));
    register_class(entry<CJAVARUNTIMEERROR>("M_J.CJAVARUNTIMEERROR"));
    register_class(entry<CJAVACOMPILERESULTMSG>("M_J.CJAVACOMPILERESULTMSG"));
}

} // namespace m_j
