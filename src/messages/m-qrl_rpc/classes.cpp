#include "messages/m-qrl_rpc/classes.h"

#include "messages/core/class_registry.h"
#include "messages/m-qrl_rpc/remote_calls.h"

namespace m::qrl_rpc {

void register_classes() {
    using namespace messages;
    register_class(entry<CDOREMOTEPROC>("M.QRL_RPC.CDOREMOTEPROC"));
    register_class(entry<CENDREMOTEPROC>("M.QRL_RPC.CENDREMOTEPROC"));
    register_class(entry<CCHECKRPCPRESENCE_RQ>("M.QRL_RPC.CCHECKRPCPRESENCE_RQ"));
    register_class(entry<CCHECKSBAPRESENCE_RQ>("M.QRL_RPC.CCHECKSBAPRESENCE_RQ"));
    register_class(entry<CCHECKRPCPRESENCE_ANS>("M.QRL_RPC.CCHECKRPCPRESENCE_ANS"));
    register_class(entry<CQRLRPCINFO>("M.QRL_RPC.CQRLRPCINFO"));
    register_class(entry<CGETPROFILERDATA>("M.QRL_RPC.CGETPROFILERDATA"));
    register_class(entry<CGETPROFILERDATA_ANS>("M.QRL_RPC.CGETPROFILERDATA_ANS"));
    register_class(entry<CJAVARPC_SENDBYTEARRAYREQ>("M.QRL_RPC.CJAVARPC_SENDBYTEARRAYREQ"));
    register_class(entry<CJAVARPC_SENDBYTEARRAYANS>("M.QRL_RPC.CJAVARPC_SENDBYTEARRAYANS"));
}

} // namespace m::qrl_rpc
