// All streams of one connection: the transport's pair of streams, and the pairs of filters on top of it.
//
//     auto chain = std::make_unique<t3streamchain::Stream_Chain>(std::move(input), std::move(output), "TCP/IP {...}");
//     const auto [input, output] = chain->Top();
//     chain->Push(std::make_unique<InputFilter>(input), std::make_unique<OutputFilter>(output));
//
// A protocol uses only the top pair, and asks for it again after each push. A chain has one owner at a time, who passes it on
// or destroys it. Destroying the chain closes the connection. One thread builds the chain. After that, one thread may read
// while another one writes.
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
    // Takes the transport's pair. Log lines and diagnostics call the connection by its `description`.
    Stream_Chain(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input, std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output,
                 std::string description);
    ~Stream_Chain() { Close(); }
    Stream_Chain(const Stream_Chain&) = delete;
    Stream_Chain& operator=(const Stream_Chain&) = delete;

    // The new pair becomes the top pair.
    void Push(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input, std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output);
    void Push_Input(std::unique_ptr<t3inputstream::CT3INPUTSTREAM> input);
    void Push_Output(std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> output);

    struct Pair {
        t3inputstream::CT3INPUTSTREAM& input;
        t3outputstream::CT3OUTPUTSTREAM& output;
    };
    // Both functions throw a range error when the chain is closed.
    Pair Top() const;
    t3inputstream::CT3INPUTSTREAM& Transport_Input() const;

    // Ends a read and a write that are waiting, if the transport can do that. Any thread may call it while the chain is open,
    // also while another thread builds the chain.
    void Abort() const;

    const std::string& Description() const { return description_; }
    void Set_Description(std::string text) { description_ = std::move(text); }

    // Set by the TLS layer, if there is one: the level, and when this side's own certificate expires (0: never).
    tls_params::TTLSLEVEL TLS_Level() const { return tls_level_; }
    void Set_TLS_Level(tls_params::TTLSLEVEL level) { tls_level_ = level; }
    nrcalendar::TTIME Certificate_Expiry() const { return certificate_expiry_; }
    void Set_Certificate_Expiry(nrcalendar::TTIME time) { certificate_expiry_ = time; }

    // Closes the transport and destroys all streams. Data that a filter still holds is lost. To send it, a protocol closes its
    // top output stream first. The description and the TLS facts remain. A second call does nothing.
    void Close();

private:
    t3inputstream::CT3INPUTSTREAM* transport_; // the first element of `inputs_`; null when the chain is closed
    std::vector<std::unique_ptr<t3inputstream::CT3INPUTSTREAM>> inputs_;
    std::vector<std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM>> outputs_;
    std::string description_;
    tls_params::TTLSLEVEL tls_level_ = tls_params::TTLSLEVEL::TLSL_NONE;
    nrcalendar::TTIME certificate_expiry_ = 0.0;
};

} // namespace t3streamchain
