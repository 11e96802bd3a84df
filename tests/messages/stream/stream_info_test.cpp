#include "messages/stream/stream_info.h"

#include <gtest/gtest.h>

#include "tests/messages/stream/side.h"
#include "tests/support/dual_site.h"

namespace t3iostream_dualtcpip {

TEST_F(DualStream, InfoTellsOfEachChannel) {
    Site site(patient);
    const Wire b(site, "\1\1\0"s);
    Chain chain = site.next_stream();
    ASSERT_TRUE(channels_become(chain, false, true));
    const dcsp_stream_queuedmsg::Side side(std::move(chain), "kernel");

    const auto info = Stream_Info(*side.stream);
    EXPECT_EQ(info.kind, 2);
    EXPECT_EQ(info.Description, "DUAL TCP/IP CHANNEL_B");
    EXPECT_EQ(info.channel_peer, (PerChannel<std::string>{"", "127.0.0.1"}));
    EXPECT_EQ(info.channel_up, (PerChannel<bool>{false, true}));
}

} // namespace t3iostream_dualtcpip
