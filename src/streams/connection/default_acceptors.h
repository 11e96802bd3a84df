// What the listeners of this process offer to those who call them.
#pragma once

#include "streams/connection/socket_dispatcher.h"

namespace default_dcsd_sockaccept {

// The socket dispatcher of the process. The first call gives it the acceptors of all kinds of connections, which hand them on
// to the process's dispatchers of streams and of raw streams.
dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP& Register_Acceptors();

} // namespace default_dcsd_sockaccept
