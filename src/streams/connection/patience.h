// A time limit for the answers of the other side while a connection is being set up. Without it, a silent peer would hold a
// thread and a socket for ever.
//
//     ipc::Patience patience(*chain, limit);
//     stream_header::connect(*chain, request); // throws END_ERROR when the time limit has passed
//     if (patience.has_ended()) return nullptr;
//     return chain;
#pragma once

#include <chrono>
#include <memory>

#include "streams/core/stream_chain.h"

namespace ipc {

class Patience {
public:
    // When the limit has passed, aborts the connection and writes an error line. The chain may still be built meanwhile.
    Patience(const t3streamchain::Stream_Chain& chain, std::chrono::seconds limit);
    ~Patience() { has_ended(); }
    Patience(const Patience&) = delete;
    Patience& operator=(const Patience&) = delete;

    // Stops the watch. After that, the chain may be closed. Returns true if the time limit has ended the connection.
    bool has_ended();

private:
    struct Watch;
    struct Look;
    const std::shared_ptr<Watch> watch_;
};

} // namespace ipc
