#include "messages/m-bcast/datagram.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "messages/core/class_registry.h"
#include "messages/m-bcast/classes.h"
#include "tests/support/byte_stream.h"
#include "tests/support/written_lines.h"

using namespace m::bcast;
using mess32::TRDSTATE;
using msgmarshal::UnmarshalMsg;
using Bytes = std::vector<std::uint8_t>;

namespace {

// Builds a datagram of zeros, with other bytes at given offsets.
struct Layout {
    Bytes bytes;

    Layout& at(std::size_t offset, const Bytes& content) {
        bytes.resize(std::max(bytes.size(), offset + content.size()));
        std::ranges::copy(content, bytes.begin() + static_cast<std::ptrdiff_t>(offset));
        return *this;
    }
    Layout& bounded(std::size_t offset, std::string_view text) {
        return at(offset, {static_cast<std::uint8_t>(text.size())}).at(offset + 4, Bytes(text.begin(), text.end()));
    }
    Layout& text(std::size_t offset, std::string_view content) { return at(offset, {1}).bounded(offset + 4, content); }
    Layout& record(std::size_t offset) {
        at(offset, {0x51, 0, 0, 0, 0x52}).text(offset + 8, "a").text(offset + 17, "bb");
        return at(offset + 33, {0x20, 0x40}).text(offset + 35, "ccc");
    }
    Bytes sized(std::size_t size) const {
        EXPECT_LE(bytes.size(), size);
        Bytes all = bytes;
        all.resize(size);
        return all;
    }
};

Layout base() { return Layout().at(0, {1}).bounded(4, "KERNEL_A").bounded(88, "pc1").at(172, {1}).at(179, {4, 0x40}); }
Layout kernel() {
    return base().at(181, {1}).bounded(185, "Sample").at(221, {0x11}).at(225, {0x12}).at(229, {0x13}).at(233, {0x14, 1});
}
Layout member() {
    Layout layout = kernel().at(237, {1}).bounded(241, "PLANT").bounded(277, "192.0.2.1").bounded(313, "198.51.100.1");
    return layout.at(355, {0x10, 0x40}).at(357, {3, 1, 0x21});
}

const TEXTRECORD record{0x51, 0x52, "a", "bb", 8.0, "ccc"};

template <class T>
std::unique_ptr<CBCMESSAGE> filled() {
    auto made = std::make_unique<T>();
    T& message = *made;
    message.Name = "KERNEL_A";
    message.HostName = "pc1";
    message.IsKernel = true;
    message.StartTime = 2.5;
    if constexpr (std::derived_from<T, CBCINFO_1_KRNL>) {
        message.InfoText = "Sample";
        std::tie(message.InfoNumber1, message.InfoNumber2, message.InfoNumber3) = std::tuple(0x11, 0x12, 0x13);
        message.InfoNumber4 = 0x114;
    }
    if constexpr (std::derived_from<T, CBCINFO_1_1_REDUNDKRNL>) {
        message.GroupName = "PLANT";
        message.IPAddr1 = "192.0.2.1";
        message.IPAddr2 = "198.51.100.1";
        message.StateTime = 4.0;
        message.State = TRDSTATE::RS_SS;
        message.NotReady = true;
        message.StateNumber = 0x21;
    }
    if constexpr (requires { message.ExtRecord; }) message.ExtRecord = record;
    if constexpr (requires { message.ExtText1; }) {
        message.ExtText1 = "one";
        message.ExtText2 = "two";
    }
    return made;
}

std::unique_ptr<CBCMESSAGE> table() {
    auto made = std::make_unique<CBCRDTABLE>();
    made->TableText = "all";
    made->Entries = {{"A", TRDSTATE::RS_SBS, 7}, {"BB", TRDSTATE::RS_CS, 8}};
    return made;
}

struct Form {
    std::unique_ptr<CBCMESSAGE> message;
    Bytes bytes;
    bool needs_its_end; // its last 0 is where the reader looks for a marker
};

std::vector<Form> forms() {
    std::vector<Form> all;
    all.push_back({filled<CBCINFO>(), base().sized(185), true});
    all.push_back({filled<CBCINFO_1_KRNL>(), kernel().sized(241), true});
    all.push_back({filled<CBCINFO_1_1_REDUNDKRNL>(), member().sized(367), true});
    all.push_back({filled<rd::CIGOTOHOT>(), member().at(363, {1}).sized(371), false});
    all.push_back({filled<rd::CIAMHOT>(), member().at(363, {2}).sized(371), false});
    all.push_back({filled<CBCINFO_1_1_1_REDUNDKRNL>(), member().at(363, {3}).record(367).sized(411 + 6), false});
    all.push_back({filled<CBCINFO_1_2_KRNL>(),
                   kernel().at(237, {2}).bounded(241, "one").bounded(277, "two").record(313).sized(357 + 6), false});
    all.push_back({std::make_unique<CBCREQINFO>(), {2, 0, 0, 0, 0, 0, 0, 0}, false});
    Layout entries = Layout().at(0, {3, 0, 0, 0, 2}).bounded(8, "all").bounded(44, "A").at(128, {1, 7});
    all.push_back({table(), entries.bounded(133, "BB").at(217, {2, 8}).sized(48 + 2 * 89), false});
    return all;
}

Bytes marshalled(const m::CMESSAGE& message) {
    ByteStream stream;
    msgmarshal::MarshalMsg(message, stream);
    return stream.bytes;
}

std::string class_of(const Bytes& datagram) {
    const auto message = UnmarshalMsg(datagram);
    return message ? std::string(messages::External_Name(*message)) : "none";
}

struct Datagrams : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.BCAST.CBCINFO")) register_classes();
    }
};

} // namespace

TEST_F(Datagrams, EachClassHasItsBytesAndNeedsThemAll) {
    for (const auto& [message, bytes, needs_its_end] : forms()) {
        const std::string name(messages::External_Name(*message));
        SCOPED_TRACE(name);
        EXPECT_EQ(marshalled(*message), bytes);
        ASSERT_EQ(class_of(bytes), name);
        EXPECT_EQ(marshalled(*UnmarshalMsg(bytes)), bytes);
        const std::size_t needed = bytes.size() - (needs_its_end ? 0 : 4);
        for (std::size_t size = 0; size < bytes.size(); ++size) {
            EXPECT_EQ(class_of(Bytes(bytes.data(), bytes.data() + size)), size < needed ? "none" : name) << size;
        }
    }
}

TEST_F(Datagrams, WhatIsNewerIsIgnoredAndWhatIsWrongRefused) {
    const Bytes most{0xFF, 0xFF, 0xFF, 0x7F}, minus_one{0xFF, 0xFF, 0xFF, 0xFF};
    const std::pair<Layout, std::string> cases[] = {
        {base().at(181, {7}), "M.BCAST.CBCINFO"},
        {kernel().at(237, {5}), "M.BCAST.CBCINFO_1_KRNL"},
        {member().at(363, {4}), "M.BCAST.CBCINFO_1_1_REDUNDKRNL"},
        {member().at(357, {200}), "M.BCAST.CBCINFO_1_1_REDUNDKRNL"},
        {Layout().at(0, {3}).at(4, minus_one), "M.BCAST.CBCRDTABLE"},
        {Layout().at(0, {3}).at(4, most), "none"},
        {Layout(), "none"},
        {Layout().at(0, {9}), "none"},
        {base().at(4, {81}), "none"},
        {member().at(241, minus_one), "none"},
        {member().at(363, {3}).record(367).at(379, most), "none"},
    };
    for (const auto& [layout, name] : cases) EXPECT_EQ(class_of(layout.sized(500)), name);

    const WrittenLines lines;
    EXPECT_EQ(marshalled(CBCMESSAGE{}), Bytes(4));
    EXPECT_EQ(lines.take(), std::vector<std::string>{"W MarshalMsg: Unknown class to marshall: M.BCAST.CBCMESSAGE"});
}

TEST_F(Datagrams, DamagedOnesRaiseNothing) {
    std::mt19937 random(1);
    for (const Form& form : forms()) {
        for (int round = 0; round < 300; ++round) {
            Bytes bytes = form.bytes;
            for (int i = 0; i <= round; i += 10) bytes[random() % bytes.size()] = static_cast<std::uint8_t>(random());
            EXPECT_NO_THROW(UnmarshalMsg(bytes));
        }
    }
}
