#include "streams/dualtcpip/watchdog.h"

#include <gtest/gtest.h>

namespace t3iostream_dualtcpip {

TEST(DualWatchdog, Verdicts) {
    using namespace std::chrono_literals;
    using enum TCHANNELID;
    constexpr auto up = TCHANNELSTATE::CHSCONNECTED, silent = TCHANNELSTATE::CHSTIMEOUT, lost = TCHANNELSTATE::CHSDISCONNECTED,
                   never = TCHANNELSTATE::CHSINITIAL;
    const struct {
        const char* what;
        Watched stream;
        Verdict verdict;
    } cases[] = {
        {"at the limit", {{up, up}, {5000ms, 0ms}}, {{up, up}}},
        {"beyond it", {{up, up}, {5001ms, 0ms}}, {{silent, up}, "timeout"}},
        {"the spare channel is silent", {{up, up}, {0ms, 5001ms}, CHANNEL_A, CHANNEL_B}, {{up, silent}}},
        {"both are", {{up, up}, {60000ms, 60001ms}}, {{silent, silent}, "", {false, true}}},
        {"one speaks again", {{silent, silent}, {10ms, 9s}, CHANNEL_B}, {{up, silent}, "timeout"}},
        {"the preferred one does", {{silent, up}, {10ms, 0ms}, CHANNEL_B, CHANNEL_A}, {{up, up}, "preferred channel"}},
        {"none is preferred", {{silent, up}, {10ms, 0ms}, CHANNEL_B, CHANNEL_ANY}, {{up, up}}},
        {"no other channel", {{up, never}, {6s, 1h}, CHANNEL_A, CHANNEL_B}, {{silent, never}}},
        {"a lost one is left alone", {{lost, up}, {1h, 0ms}, CHANNEL_B, CHANNEL_A}, {{lost, up}}},
        {"closing", {{up, up}, {61s, 0ms}, CHANNEL_A, CHANNEL_B, true}, {{up, up}, "", {true, false}}},
    };
    for (const auto& [what, stream, verdict] : cases) EXPECT_EQ(judge(stream, Times{}), verdict) << what;
}

} // namespace t3iostream_dualtcpip
