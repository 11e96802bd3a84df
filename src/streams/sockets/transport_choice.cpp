#include "streams/sockets/transport_choice.h"

#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "process/settings/settings.h"
#include "streams/sockets/socket.h"
#include "values/lines.h"

namespace ipc {

namespace {

std::int32_t socket_category = 0;

} // namespace

TTRANSPORTFLAGS Transport_Flags() {
    const bool packed = arguments::Use_TCP_Packed;
    if (!packed && !arguments::Use_TCP && arguments::Server_Name.get().empty()) {
        return {TTRANSPORT_KIND::IPC_SHAREDMEMORY2, packed};
    }
    const bool dual = !arguments::Second_Server_Name.get().empty();
    return {dual ? TTRANSPORT_KIND::IPC_DUALTCPIP : TTRANSPORT_KIND::IPC_TCPIP, packed};
}

std::int32_t Load_Socket_Settings(const std::string& address1, const std::string& address2) {
    const std::string key = registrykey::Base_Key();
    const std::uint32_t number = registrykey::Read_DWORD(key + "PreferredNetNr", 0, true);
    const std::uint32_t mask = commsocket::Resolve_Address(registrykey::Read_String(key + "IPMask", ""));
    const std::uint32_t preferred = commsocket::Resolve_Address(registrykey::Read_String(key + "PreferredNetAddr", "", true));
    if (preferred != 0) {
        const auto matches = [&](const std::string& address) {
            return ((commsocket::Resolve_Address(address) ^ preferred) & mask) == 0;
        };
        const bool first = matches(address1);
        if (first != matches(address2)) return first ? 0 : 1;
    }
    return number == 1 ? 0 : number == 2 ? 1 : 2;
}

void Socket_Debug(std::uint32_t /*ObjId*/, std::string_view text) {
    if (debuginfo::Is_On(socket_category)) cono::Put_Line("SOCKET - " + std::string(text), cono::Line_Kind::I);
}

void Unit_Start() {
    socket_category = debuginfo::Register("DBG.SOCKET");
    commsocket::Error_Hook = &Socket_Debug;
    debuginfo::Set(socket_category, true, false);
}

} // namespace ipc
