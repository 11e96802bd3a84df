// The header of every stream: both sides describe themselves and agree on the filters, and the connecting side names a service.
//
//     accepting side -> connecting side   description 0           a text of at most 256 bytes
//     connecting     -> accepting         description 0
//     connecting     -> accepting         TLS:i8 compression:i8   1: wanted
//     accepting      -> connecting        answer:i8               only if TLS is wanted; 1: the handshake follows, 0: refused
//     connecting     -> accepting         service:16 bytes        through TLS or the scrambler, and the compressor
//
// Both sides add what they learn to the chain's description: " (peer's description)", "|TLS", "|PACKED".
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "process/identity/service_ids.h"
#include "streams/core/stream_chain.h"
#include "streams/core/stream_dispatcher.h"
#include "streams/tls/tls_settings.h"

namespace stream_header {

struct Request {
    std::string_view own_description;
    const tls_params::TTLSPARAMS& tls; // its level says whether TLS is wanted
    bool compression;
    const dico_serviceid::TSERVICEID& service;
};

// The connecting side's part. The service's identifier is written, but not flushed. Throws END_ERROR when the peer disconnects
// or the two sides do not agree. Only a disagreement is reported.
void connect(t3streamchain::Stream_Chain& chain, const Request& request);

} // namespace stream_header

namespace dcsd_stream_imp {

// Runs the accepting side's part and passes each connection to the receiver of its service.
class CDCSD_STREAM_IMP final : public dcsd_stream::CDCSD_STREAM {
public:
    // Call it at start, before the first connection. The receiver must live longer than the dispatcher. A second receiver for
    // the same service throws PROGRAM_ERROR.
    void Register(const dico_serviceid::TSERVICEID& service, dcsd_stream::CDCSD_STREAM& receiver);
    // The description that this side sends to its peers. It is empty at first.
    void Set_Description(std::string text) { description_ = std::move(text); }

    // Runs on the thread that accepted the connection, and on several threads at the same time. If the peer disconnects during
    // the header, the connection is dropped without a message.
    void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) override;

private:
    struct Resolver {
        dico_serviceid::TSERVICEID service;
        dcsd_stream::CDCSD_STREAM* receiver;
    };
    dcsd_stream::CDCSD_STREAM* receiver_of(const dico_serviceid::TSERVICEID& service) const;

    std::string description_;
    std::vector<Resolver> resolvers_;
};

// The dispatcher that the listeners of this process use.
CDCSD_STREAM_IMP& Process_Dispatcher();

} // namespace dcsd_stream_imp
