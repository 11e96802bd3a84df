// The interface of everything that takes over new connections: the dispatcher that runs the stream header, and the services to
// which it passes the connections.
#pragma once

#include <memory>

#include "streams/core/stream_chain.h"

namespace dcsd_stream {

// Takes over new connections.
class CDCSD_STREAM {
public:
    virtual ~CDCSD_STREAM() = default;
    virtual void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) = 0;
};

} // namespace dcsd_stream
