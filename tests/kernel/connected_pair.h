// Both ends of one connection over any transport, with their stream filters but without a kernel. For programs that link the
// libraries `kernel` and `credentials` and have created a `TestSettings`.
#pragma once

#include <future>
#include <memory>
#include <stdexcept>
#include <utility>

#include "streams/core/input_filters.h"
#include "streams/core/thread_pools.h"
#include "streams/tls/tls_streams.h"
#include "tests/kernel/ways/ways.h"
#include "tests/support/credentials.h"

namespace stand_in {

// A test may move `client` and `kernel` out of the pair. The destructor cuts the connection if it still exists.
class ConnectedPair final : dcsd_stream::CDCSD_STREAM {
public:
    using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;

    // A connection without TLS is scrambled.
    ConnectedPair(Way way, bool tls, bool packed = false) : tls_(tls), packed_(packed) {
        taskpool_pools::Create_Pools();
        if (!t3iostream_tls::TLS_Available) t3iostream_tls::Library_Startup();
        way_in_ = open_way(way, {*this, sockets_});
        client = with_filters(ipc::open_transport(way_in_->address()), credentials::client());
        kernel = accepted_.get_future().get();
    }
    ~ConnectedPair() { sockets_.close(); }

    Chain client;
    Chain kernel;

private:
    void Dispatch_Stream(Chain chain) override { accepted_.set_value(with_filters(std::move(chain), credentials::server())); }

    Chain with_filters(Chain chain, const tls_params::TTLSPARAMS& params) const {
        if (!chain) throw std::runtime_error("no connection");
        if (tls_) {
            auto result = t3iostream_tls::Create(chain->Top().input, chain->Top().output, params);
            if (result.Error) throw std::runtime_error(result.Error->Message());
            chain->Push(std::move(result.Input), std::move(result.Output));
        } else {
            t3streamchain::push_scrambler(*chain);
        }
        if (packed_) t3streamchain::push_compressor(*chain);
        return chain;
    }

    const bool tls_;
    const bool packed_;
    std::promise<Chain> accepted_;
    Sockets sockets_{"127.0.0.1", 0};
    std::unique_ptr<WayIn> way_in_;
};

} // namespace stand_in
