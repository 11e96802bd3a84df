// TLS 1.2 as a pair of filters on any transport.
//
//     auto result = t3iostream_tls::Create(chain.Top().input, chain.Top().output, params);
//     if (!result.Error) chain.Push(std::move(result.Input), std::move(result.Output));
//
// A peer is accepted when its certificate verifies against a trusted one. The name in the certificate is not checked.
//
// The input ends with the peer's close notification. If the transport ends without one, the read fails. If a record has been
// changed on its way, this read and all later ones fail. When the library refuses a write, the write reports it in one error
// line and throws PROGRAM_ERROR; later writes only throw. The output's `Close` sends the notification if the session still
// works, and always closes the lower output.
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

// Whether the library is available. This does not change after the start.
inline bool TLS_Available = false;

// Called at start, before the first connection. Without the library, the process continues, but cannot use TLS.
void Library_Startup();

class CT3INPUTSTREAMEXCEPTION_TLSERROR final : public t3inputstream::CT3INPUTSTREAMEXCEPTION {
public:
    explicit CT3INPUTSTREAMEXCEPTION_TLSERROR(std::string text) : CT3INPUTSTREAMEXCEPTION(std::move(text)) {}
};
using Error = std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION>;

inline constexpr std::string_view unexpected_end = "TLS connection closed unexpectedly.";

// The two streams, or an error.
struct TCREATERESULT {
    nrcalendar::TTIME Cert_Expiry = 0.0; // of this side's own certificate, in UTC; 0 without one
    std::unique_ptr<t3inputstream::CT3INPUTSTREAM> Input{};
    std::unique_ptr<t3outputstream::CT3OUTPUTSTREAM> Output{};
    t3iostream_tls::Error Error{};
};

// Runs the handshake on the calling thread, and waits as long as the peer takes. The parameters must have a level with TLS. The
// lower streams must live longer than the new ones. After a failure, they are still open.
TCREATERESULT Create(t3inputstream::CT3INPUTSTREAM& lower_input, t3outputstream::CT3OUTPUTSTREAM& lower_output,
                     const tls_params::TTLSPARAMS& params);

} // namespace t3iostream_tls
