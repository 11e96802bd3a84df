// The watchdog of a dual stream: once a second it looks how long each channel has been silent.
//
// An idle channel still carries a frame every second, so silence means a stalled or broken path.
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
    std::string_view switch_reason{}; // why the other channel becomes the write channel; empty: it does not
    PerChannel<bool> shut_down{};

    bool operator==(const Verdict&) const = default;
};

// A closing stream is only rid of connections that have been silent for too long.
Verdict judge(const Watched& stream, const Times& times);

// Adds the periodic action, which holds the stream until it is closing and has no connection left.
void start_watchdog(std::shared_ptr<TSTREAM> stream);

} // namespace t3iostream_dualtcpip
