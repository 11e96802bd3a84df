// Where new connections go: the dispatcher that runs the stream header, and the services that it hands them on to.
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
