#include "streams/connection/sites.h"

#include <utility>

#include "streams/sockets/own_addresses.h"
#include "streams/tls/tls_settings.h"

namespace dicosite {

std::optional<Site> TDCSITE::Start_Site(std::int32_t port, dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher) {
    if (!std::in_range<std::uint16_t>(port)) return std::nullopt;
    auto entry = Servers_.find(port);
    if (entry == Servers_.end()) {
        if (Servers_.empty()) tls_params::Hold_Level(tls_params::TTLSROLE::TLS_SERVER_ACCEPT);
        auto listener = std::make_unique<ipc::server::TLISTENER>(dispatcher);
        const auto bound = listener->Start_Listener(port);
        if (!bound) return std::nullopt;
        entry = Servers_.emplace(port, Site_Entry{*bound, std::move(listener)}).first;
    }
    return Site{commsockinfo::Address_Image(1), entry->second.Bound_Port};
}

TDCSITE& Site_Table() {
    static auto& table = *new TDCSITE;
    return table;
}

} // namespace dicosite
