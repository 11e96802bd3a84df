// The connecting side of a dual stream.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "streams/dualtcpip/dual_streams.h"

namespace t3iostream_dualtcpip {

struct ChannelAddress {
    std::string host;
    std::int32_t port = 0;
};

// The pair of streams, or the error: "Not enough resources." or "No channel connected."
struct Started {
    std::unique_ptr<CT3INPUTSTREAM_DTCPIP> input{};
    std::unique_ptr<CT3OUTPUTSTREAM_DTCPIP> output{};
    std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> error{};
};

// Waits until one channel has connected, or both have failed once. Until the stream is closed, a channel without a connection
// tries again. Both sides write on the preferred channel while it works.
Started Start(const ChannelAddress& a, const ChannelAddress& b, TCHANNELID preferred, const Times& times = {});

} // namespace t3iostream_dualtcpip
