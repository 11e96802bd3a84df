// The header of every stream: who talks to whom, which filters both sides put on the connection, and which service is wanted.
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

// The connecting side's half; the service's identifier is written, but not flushed. END_ERROR when the peer goes away or the
// two do not agree; the latter has then been reported.
void connect(t3streamchain::Stream_Chain& chain, const Request& request);

} // namespace stream_header

namespace dcsd_stream_imp {

// Runs the accepting side's half and hands each connection to the receiver of its service.
class CDCSD_STREAM_IMP final : public dcsd_stream::CDCSD_STREAM {
public:
    // At start, before the first connection. The receiver must outlive the dispatcher. A second one for the same service is a
    // PROGRAM_ERROR.
    void Register(const dico_serviceid::TSERVICEID& service, dcsd_stream::CDCSD_STREAM& receiver);
    // What this side tells of itself: nothing at first.
    void Set_Description(std::string text) { description_ = std::move(text); }

    // On the thread that accepted the connection, several at once. A connection that ends meanwhile is dropped without a word.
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

// The one behind the listeners of this process.
CDCSD_STREAM_IMP& Process_Dispatcher();

} // namespace dcsd_stream_imp
