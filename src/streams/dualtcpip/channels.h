// The two channels of a dual stream, and the time limits of the stream.
#pragma once

#include <array>
#include <chrono>
#include <cstdint>

#include "base/enumeration.h"

namespace t3iostream_dualtcpip {

// CHANNEL_ANY is not a channel: it only says that neither channel is preferred.
ENUMERATION(TCHANNELID, std::uint8_t, CHANNEL_A, CHANNEL_B, CHANNEL_ANY)

inline constexpr std::array both_channels{TCHANNELID::CHANNEL_A, TCHANNELID::CHANNEL_B};

constexpr TCHANNELID other(TCHANNELID channel) {
    return channel == TCHANNELID::CHANNEL_A ? TCHANNELID::CHANNEL_B : TCHANNELID::CHANNEL_A;
}

template <class T>
struct PerChannel {
    T a{};
    T b{};

    T& operator[](TCHANNELID channel) { return channel == TCHANNELID::CHANNEL_A ? a : b; }
    const T& operator[](TCHANNELID channel) const { return channel == TCHANNELID::CHANNEL_A ? a : b; }
    bool operator==(const PerChannel&) const = default;
};

enum class TCHANNELSTATE : std::uint8_t {
    CHSINITIAL,      // never connected
    CHSDISCONNECTED, // lost, or the attempt to connect has failed
    CHSCONNECTED,
    CHSTIMEOUT, // connected, but silent
};

constexpr bool is_up(TCHANNELSTATE state) { return state == TCHANNELSTATE::CHSCONNECTED || state == TCHANNELSTATE::CHSTIMEOUT; }

// The first three times must be the same on both sides. Only tests change the defaults.
struct Times {
    using Duration = std::chrono::milliseconds;

    Duration keep_alive{1'000}; // a channel that has sent nothing for this time sends a frame without a payload
    Duration silence{5'000};    // if no frame has arrived for a longer time, the other channel takes over
    Duration shutdown{60'000};  // if no frame has arrived for a longer time, the connection is closed
    Duration retry{10'000};     // between two attempts to connect a channel
    Duration head_start{1'000}; // each attempt of the channel that is not preferred begins this much later
    Duration answer{5'000};     // the connecting side's time limit in a handshake
    Duration greeting{60'000};  // the accepting side's time limit in a handshake
    Duration stall{20'000};     // the duration of a simulated timeout
};

} // namespace t3iostream_dualtcpip
