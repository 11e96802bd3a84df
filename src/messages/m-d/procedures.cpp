#include "messages/m-d/procedures.h"

#include "messages/core/class_registry.h"

namespace m::d {

void register_procedures() {
    using namespace messages;
    register_class(entry<CQRLRPCPROCEDURES>("M.D.CQRLRPCPROCEDURES"));
    register_class(entry<CQRLINTERFACEIMPLEMENTATION>("M.D.CQRLINTERFACEIMPLEMENTATION"));
    register_class(entry<CGETQRLRPCPROC_BASE>("M.D.CGETQRLRPCPROC_BASE"));
    register_class(entry<CGETQRLRPCPROC_FPS>("M.D.CGETQRLRPCPROC_FPS"));
    register_class(entry<CGETQRLRPCPROC>("M.D.CGETQRLRPCPROC"));
    register_class(entry<CGETQRLRPCPROC_CACHE>("M.D.CGETQRLRPCPROC_CACHE"));
    register_class(entry<CGETQRLRPCPROC_BATCHEND>("M.D.CGETQRLRPCPROC_BATCHEND"));
}

} // namespace m::d
