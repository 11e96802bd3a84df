// The services that the listeners of this process offer to their callers.
#pragma once

#include "streams/connection/socket_dispatcher.h"

namespace default_dcsd_sockaccept {

// Returns the socket dispatcher of the process. The first call registers the acceptors of all kinds of connections. They pass
// the connections on to the process's dispatchers of streams and of raw streams.
dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP& Register_Acceptors();

} // namespace default_dcsd_sockaccept
