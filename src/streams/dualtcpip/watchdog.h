// The watchdog of a dual stream: once a second, it checks how long each channel has been silent.
//
// Even an idle channel transfers a frame every second, so silence means that the connection is blocked or broken.
#pragma once

#include <chrono>
#include <memory>
#include <optional>
#include <string_view>

#include "streams/dualtcpip/channels.h"

namespace t3iostream_dualtcpip {

class TSTREAM;

struct Watched {
    PerChannel<TCHANNELSTATE> state;
    PerChannel<std::chrono::milliseconds> silence; // since the last frame, or since the connection was made
    TCHANNELID write_channel = TCHANNELID::CHANNEL_A;
    TCHANNELID preferred = TCHANNELID::CHANNEL_ANY;
    bool closing = false;
};

struct Verdict {
    PerChannel<TCHANNELSTATE> state;
    std::string_view switch_reason{}; // the reason why the other channel becomes the write channel; empty: no change
    PerChannel<bool> shut_down{};

    bool operator==(const Verdict&) const = default;
};

// If the stream is closing, the watchdog only shuts down connections that have been silent for too long.
Verdict judge(const Watched& stream, const Times& times);

// Adds the periodic action. It keeps the stream alive until the stream is closing and has no connection left.
void start_watchdog(std::shared_ptr<TSTREAM> stream);

} // namespace t3iostream_dualtcpip
