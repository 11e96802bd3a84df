// Everything that one connection reads from and writes to: the transport's pair of streams, and the pairs of filters on it.
//
//     auto chain = std::make_unique<t3streamchain::Stream_Chain>(std::move(input), std::move(output), "TCP/IP {...}");
//     const auto [input, output] = chain->Top();
//     chain->Push(std::make_unique<InputFilter>(input), std::make_unique<OutputFilter>(output));
//
// Protocols use the top pair only, and ask for it again after each push. A chain has one holder at a time, who hands it on or
// drops it; dropping it closes the connection. One thread builds it; after that one may read while another one writes.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/core/tls_level.h"
#include "values/nrcalendar/clock.h"

namespace t3streamchain {

class Stream_Chain {
public:
    // The transport's pair, and what connection lines and diagnostics call the connection.
    Stream_Chain(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input, std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output,
                 std::string description);
    ~Stream_Chain() { Close(); }
    Stream_Chain(const Stream_Chain&) = delete;
    Stream_Chain& operator=(const Stream_Chain&) = delete;

    // The pair becomes the top.
    void Push(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input, std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output);
    void Push_Input(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input);
    void Push_Output(std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output);

    struct Pair {
        t3inputstream::CT3INPUTSTREAM& input;
        t3outputstream::CT3OUTPUTSTREAM& output;
    };
    // These two are a range error for a closed chain.
    Pair Top() const;
    t3inputstream::CT3INPUTSTREAM& Transport_Input() const;

    // From any thread, before the end of the chain: ends a read and a write that wait, where the transport can do that.
    void Abort() const;

    const std::string& Description() const { return description_; }
    void Set_Description(std::string text) { description_ = std::move(text); }

    // What the TLS layer has reported, if there is one: the level, and when this side's own certificate expires (0: never).
    tls_params::TTLSLEVEL TLS_Level() const { return tls_level_; }
    void Set_TLS_Level(tls_params::TTLSLEVEL level) { tls_level_ = level; }
    nrcalendar::TTIME Certificate_Expiry() const { return certificate_expiry_; }
    void Set_Certificate_Expiry(nrcalendar::TTIME time) { certificate_expiry_ = time; }

    // Gives up the transport and destroys all streams. What a filter still holds is lost: a protocol that ends in order closes
    // its top output stream before. Description and TLS facts stay; a second call does nothing.
    void Close();

private:
    std::vector<std::unique_ptr<t3inputstream::CT3INPUTSTREAM>> inputs_; // the transport's first
    std::vector<std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM>> outputs_;
    std::string description_;
    tls_params::TTLSLEVEL tls_level_ = tls_params::TTLSLEVEL::TLSL_NONE;
    nrcalendar::TTIME certificate_expiry_ = 0.0;
};

} // namespace t3streamchain
