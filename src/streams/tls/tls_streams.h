// TLS 1.2 as a pair of filters on any transport.
//
//     auto result = t3iostream_tls::Create(chain.Top().input, chain.Top().output, params);
//     if (!result.Error) chain.Push(std::move(result.Input), std::move(result.Output));
//
// A peer is accepted when its certificate verifies against a trusted one; the name in it is not looked at.
//
// The input ends with the peer's close notification. A transport that ends without one is a failure, and so is a record that
// has been tampered with, for this read and all later ones. A write that the library refuses gets one error line and raises
// PROGRAM_ERROR; later ones only raise. The output's `Close` sends the notification where the session is still sound, and
// always closes the lower output.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/streams/output_stream.h"
#include "streams/core/input_stream.h"
#include "streams/tls/tls_settings.h"
#include "values/nrcalendar/clock.h"

namespace t3iostream_tls {

// Whether the library is there. It does not change after the start.
inline bool TLS_Available = false;

// At start, before the first connection. Without the library the process goes on.
void Library_Startup();

class CT3INPUTSTREAMEXCEPTION_TLSERROR final : public t3inputstream::CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3INPUTSTREAMEXCEPTION_TLSERROR(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};
using Error = std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION>;

inline constexpr std::string_view unexpected_end = "TLS connection closed unexpectedly.";

// The two streams, or an error.
struct TCREATERESULT {
    nrcalendar::TTIME Cert_Expiry = 0.0; // of the own certificate, in UTC; 0 without one
    std::unique_ptr<t3inputstream::CT3INPUTSTREAM> Input{};
    std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> Output{};
    t3iostream_tls::Error Error{};
};

// Runs the handshake on the calling thread, for as long as the peer takes. The parameters are those of a level with TLS. The
// lower streams must outlive the new ones; after a failure they are still open.
TCREATERESULT Create(t3inputstream::CT3INPUTSTREAM& lower_input, t3outputstream::CT3OUTPUTSTREAM& lower_output,
                     const tls_params::TTLSPARAMS& params);

} // namespace t3iostream_tls
