// The ports on which the process listens on request. A port gets only one listener, however often it is requested.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "streams/connection/listener.h"

namespace dicosite {

// The address and the port where other processes reach a listener.
struct Site {
    std::string Address; // the first one of this computer; empty when it has none
    std::int32_t Port = 0;
};

// Only one thread may use it.
class TDCSITE {
public:
    static constexpr std::int32_t any_port = 0;

    // Returns nothing when the port is not available or does not exist; the next call tries again. If the port already has a
    // listener, that listener keeps its dispatcher.
    std::optional<Site> Start_Site(std::int32_t port, dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher);

private:
    struct Site_Entry {
        std::int32_t Bound_Port;
        std::unique_ptr<ipc::server::TLISTENER> Listener;
    };
    std::map<std::int32_t, Site_Entry> Servers_; // by the requested port
};

// The table of the process. Its listeners never end.
TDCSITE& Site_Table();

} // namespace dicosite
