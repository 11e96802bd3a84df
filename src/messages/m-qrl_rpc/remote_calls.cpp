#include "messages/m-qrl_rpc/remote_calls.h"

#include "foundation/text/numbers/image.h"

namespace m::qrl_rpc {

std::string TRPCCALLLINK::Image() const {
    const std::string_view id_name = ScriptType == TSCRIPTTYPE::SEQRL ? "idInstance" : "idInternal";
    return "(ScriptType => " + enumeration::image_or_number(ScriptType) + ", idProc => " + number::image(idProc) + ", " +
           std::string(id_name) + " => " + number::image(idInstance) + ")";
}

std::string CDOREMOTEPROC::Image() const {
    std::string text = CMESSAGE::Image();
    const auto add = [&](std::string_view name, std::string_view value) {
        text.append(" ").append(name).append("=").append(value);
    };
    add("bToJava", boolean::image(bToJava));
    add("bBroadcast", boolean::image(bBroadcast));
    add("callerProcess", number::image(callerProcess));
    add("callerObject", number::image(callerObject));
    add("callerIsJava", boolean::image(callerIsJava));
    add("callerUserName", callerUserName);
    add("toObj", number::image(toObj));
    add("instanceId", number::image(instanceId));
    add("caller_currLngIdx", number::image(caller_currLngIdx));
    add("procName", procName);
    add("qrlInterfaceHOBJ", number::image(qrlInterfaceHOBJ));
    add("paramsNr", number::image(parameters.size()));
    add("bSync", boolean::image(bSync));
    return text;
}

} // namespace m::qrl_rpc

m::qrl_rpc::CQRLRPCINFO qrl::identifier::proc::To_Info(std::span<const TPROC> procedures) {
    m::qrl_rpc::CQRLRPCINFO info;
    for (const TPROC& procedure : procedures)
        info.entries.push_back({procedure.id.name, procedure.id.object_id, procedure.flag});
    return info;
}
