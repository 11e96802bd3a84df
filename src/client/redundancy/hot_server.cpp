#include "client/redundancy/hot_server.h"

#include <chrono>
#include <thread>

#include "foundation/text/numbers/image.h"
#include "process/settings/settings.h"
#include "streams/sockets/own_addresses.h"
#include "streams/sockets/socket.h"
#include "values/lines.h"

namespace client {

std::optional<ServerAddresses> FindHS(std::int32_t tries) {
    for (; tries > 0; --tries) {
        const auto hot = redundancy().Get_Hot_Addresses();
        if (hot && redundancy().Is_Hot_Ready()) return Choose_Server_Addresses(*hot);
        if (tries == 1) break;
        redundancy().Send_BCReqInfo();
        cono::Put_Line("FindHS waiting ... " + number::image(tries), cono::Line_Kind::I);
        std::this_thread::sleep_for(std::chrono::seconds(1));
    }
    return std::nullopt;
}

const LocalNetwork& Local_Network_Data() {
    static const auto& data = *new LocalNetwork{commsockinfo::Address_Image(1), commsockinfo::Address_Image(2),
                                                registrykey::Read_String(registrykey::Base_Key() + "IPMask", "")};
    return data;
}

ServerAddresses Choose_Server_Addresses(const ServerAddresses& kernel, const LocalNetwork& local) {
    if (kernel.first.empty()) return {kernel.second, ""};
    if (kernel.second.empty() || local.address1.empty() == local.address2.empty()) return kernel;
    const std::uint32_t mask = commsocket::Resolve_Address(local.mask);
    if (mask == 0) return kernel;

    const std::uint32_t own = commsocket::Resolve_Address(local.address1.empty() ? local.address2 : local.address1);
    const auto on_own_network = [&](const std::string& address) {
        return ((commsocket::Resolve_Address(address) ^ own) & mask) == 0;
    };
    if (on_own_network(kernel.first)) return {kernel.first, ""};
    if (on_own_network(kernel.second)) return {kernel.second, ""};
    return kernel;
}

} // namespace client
