// The ports on which the process listens because it was asked to: one listener for each, however often it is asked.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>

#include "streams/connection/listener.h"

namespace dicosite {

// Where other processes reach a listener.
struct Site {
    std::string Address; // the first one of this computer; empty when it has none
    std::int32_t Port = 0;
};

// For one thread.
class TDCSITE {
public:
    static constexpr std::int32_t any_port = 0;

    // None for a port that cannot be had or does not exist; the next call tries again. A listener that runs already keeps its
    // dispatcher.
    std::optional<Site> Start_Site(std::int32_t port, dcsd_sockaccept::CDCSD_SOCKACCEPT& dispatcher);

private:
    struct Site_Entry {
        std::int32_t Bound_Port;
        std::unique_ptr<ipc::server::TLISTENER> Listener;
    };
    std::map<std::int32_t, Site_Entry> Servers_; // by the port that was asked for
};

// That of the process. Its listeners never end.
TDCSITE& Site_Table();

} // namespace dicosite
