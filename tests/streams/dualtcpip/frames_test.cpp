#include "streams/dualtcpip/frames.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace t3iostream_dualtcpip {

using Kind = FirstFrame::Kind;

TEST(DualFrames, FourForms) {
    const Bytes payload{0xA1, 0xA2, 0xA3};
    const struct {
        Frame frame;
        Bytes bytes;
    } cases[] = {
        {{}, {0, 0}},
        {{0x04030201}, {1, 0, 1, 2, 3, 4}},
        {{std::nullopt, 0x88776655, payload}, {2, 0, 3, 0, 0, 0, 0x55, 0x66, 0x77, 0x88, 0xA1, 0xA2, 0xA3}},
        {{0xF4030201, 0x88776655, payload}, {3, 0, 1, 2, 3, 0xF4, 3, 0, 0, 0, 0x55, 0x66, 0x77, 0x88, 0xA1, 0xA2, 0xA3}},
    };
    for (const auto& [frame, bytes] : cases) {
        Bytes written;
        append_frame(written, frame);
        EXPECT_EQ(written, bytes);

        for (std::size_t size = 0; size < bytes.size(); ++size) {
            EXPECT_EQ(first_frame(std::span(bytes).first(size)).kind, Kind::incomplete) << size;
        }
        Bytes arrived = bytes;
        arrived[0] |= 0xFC; // unused bits
        arrived[1] = 0xFF;
        arrived.push_back(3); // belongs to the next frame
        const FirstFrame first = first_frame(arrived);
        EXPECT_EQ(first.kind, Kind::whole);
        EXPECT_EQ(first.size, bytes.size());
        EXPECT_EQ(first.frame.acknowledgement, frame.acknowledgement);
        EXPECT_EQ(first.frame.sequence, frame.sequence);
        EXPECT_TRUE(std::ranges::equal(first.frame.payload, frame.payload));
    }
}

TEST(DualFrames, LengthsOutsideTheBounds) {
    EXPECT_EQ(first_frame(Bytes{2, 0, 0, 0, 0, 0}).kind, Kind::bad);
    EXPECT_EQ(first_frame(Bytes{2, 0, 0, 0x80, 0, 0}).kind, Kind::incomplete);
    EXPECT_EQ(first_frame(Bytes{2, 0, 1, 0x80, 0, 0}).kind, Kind::bad);
    EXPECT_EQ(first_frame(Bytes{2, 0, 0xFF, 0xFF, 0xFF, 0xFF}).kind, Kind::bad);
}

TEST(DualFrames, Acknowledgements) {
    const struct {
        std::uint32_t acknowledgement, oldest;
        std::size_t waiting, settled;
    } cases[] = {
        {10, 10, 3, 1}, {12, 10, 3, 3},        {9, 10, 3, 0},         {13, 10, 3, 0},
        {10, 10, 0, 0}, {1, 0xFFFFFFFE, 5, 4}, {0xFFFFFFFF, 0, 5, 0},
    };
    for (const auto& [acknowledgement, oldest, waiting, settled] : cases) {
        EXPECT_EQ(acknowledged_count(acknowledgement, oldest, waiting), settled) << acknowledgement << " from " << oldest;
    }
}

} // namespace t3iostream_dualtcpip
