#include "messages/stream/queued_message_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <future>
#include <thread>
#include <vector>

#include "foundation/clocks/elapsed_time.h"
#include "messages/core/class_registry.h"
#include "messages/m-o/classes.h"
#include "messages/m-o/values.h"
#include "messages/m/classes.h"
#include "messages/m/control.h"
#include "tests/messages/stream/side.h"
#include "tests/support/memory_pipe.h"
#include "tests/support/written_lines.h"

namespace dcsp_stream_queuedmsg {
namespace {

using Bytes = std::vector<std::uint8_t>;
using Lines = std::vector<std::string>;
using memory_pipe::Chain;

struct QueuedMessageStream : testing::Test {
    static void SetUpTestSuite() {
        if (!messages::find_class("M.CMESSAGE")) m::register_classes();
        if (!messages::find_class("M.O.NV")) m::o::register_classes();
        taskpool_pools::Create_Pools();
    }
    memory_pipe::Connection connection = memory_pipe::connection();
    Chain& peer = connection.second; // the other end, which has no message stream
    const WrittenLines written;

    Bytes read_all() const {
        Bytes all;
        for (auto block = peer->Top().input.Read(); !block.Data.empty(); block = peer->Top().input.Read()) {
            all.insert(all.end(), block.Data.begin(), block.Data.end());
        }
        return all;
    }
};

template <class... T>
Bytes bytes_of(const T&... values) {
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC stream;
    root_stream::Writer{stream}(values...);
    return {stream.Data().begin(), stream.Data().end()};
}

using Word = std::uint32_t;
const std::array<std::uint8_t, 10> message_name = {'M', '.', 'C', 'M', 'E', 'S', 'S', 'A', 'G', 'E'};

TEST_F(QueuedMessageStream, Frames) {
    Side side(std::move(connection.first), "peer");
    side.stream->Send(m::CMESSAGE{});

    m::o::NV value;
    value.header.clientId = 1;
    value.idClient = 2;
    value.id = 3;
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC once;
    messages::write_with_class(once, value);
    side.stream->Forward(once.Data(), 7, 9);
    side.stream->Send_End();
    side.stream->Send(m::CMESSAGE{}); // is never sent
    side.start();

    Bytes expected = bytes_of(Word{4}, Word{1}, Word{10}, message_name, mess32::THEADER{}, Word{5}, Word{7}, Word{9});
    ASSERT_EQ(expected.size(), 4U + 8U + 10U + 27U + 12U);
    expected.insert(expected.end(), once.Data().begin(), once.Data().end());
    const Bytes wire = read_all();
    EXPECT_EQ(wire, expected);

    // Sends the same bytes back.
    peer->Top().output.Write(wire);
    peer->Top().output.Close();
    EXPECT_EQ(side.end(), "Connection closed.");
    ASSERT_EQ(side.messages.size(), 2U);
    EXPECT_TRUE(messages::equal(*side.messages[0], m::CMESSAGE{}));
    value.header.clientId = 7;
    value.idClient = 9;
    EXPECT_TRUE(messages::equal(*side.messages[1], value));
    EXPECT_EQ(side.stream->Bytes_In(), std::ssize(wire));
    EXPECT_EQ(side.stream->Bytes_Out(), std::ssize(wire));
    EXPECT_EQ(side.stream->Messages_Received(), 2U);
    EXPECT_EQ(side.stream->Messages_Queued(), 3U);
}

TEST_F(QueuedMessageStream, FramesThatCannotBeReadEndTheConnection) {
    constexpr Protocol console{3, false, false};
    const std::array<std::uint8_t, 4> unknown_name = {'M', '.', 'X', 0xFC};
    struct Case {
        Bytes frame;
        std::string raw; // how the logged text of the frame ends
        Protocol protocol = kernel_client;
    };
    const std::vector<Case> cases = {
        {bytes_of(Word{6}), {"\x06\0\0\0", 4}},
        {bytes_of(Word{4}, Word{1}, Word{4}, unknown_name), "M.X\u00FC"},
        {bytes_of(Word{4}, Word{1}, Word{0x7FFFFFFF}, message_name), "\xC3\xBF\xC3\xBF\xC3\xBF\x7F"},
        {bytes_of(Word{5}, Word{7}, Word{9}, Word{1}, Word{10}, message_name, mess32::THEADER{}), "M.CMESSAGE"},
        {bytes_of(Word{4}, Word{1}, Word{10}, message_name, mess32::THEADER{}), {"\x04\0\0\0", 4}, console},
        {bytes_of(Word{5}), {"\x05\0\0\0", 4}, console},
    };
    for (const Case& unreadable : cases) {
        auto [here, there] = memory_pipe::connection();
        Side side(std::move(here), "peer", unreadable.protocol);
        side.start();
        there->Top().output.Write(unreadable.frame);
        EXPECT_EQ(side.end(), "none");
        EXPECT_TRUE(side.messages.empty());
        const Lines lines = written.take();
        ASSERT_EQ(lines.size(), 2U);
        EXPECT_TRUE(lines[0].starts_with("E ReceivMessage - Unknown Message. Task:IPC_ReceivFromClient_Tsk <peer>"))
            << lines[0];
        EXPECT_TRUE(lines[1].starts_with("E CMessage'Class'Input EXCEPTION. Raw data: ")) << lines[1];
        EXPECT_TRUE(lines[1].ends_with(unreadable.raw)) << lines[1];
        // The send job ends, too, without a call of the test.
        EXPECT_TRUE(there->Top().input.Read().Data.empty());
    }
}

TEST_F(QueuedMessageStream, LastHolderClosesTheConnection) {
    const auto entry = [] {
        const auto all = rti::executive::List_Registered();
        const auto found = std::ranges::find(all, "Stream_QueuedMsg::own", &rti::executive::TRTIPDESCR::name);
        return found == all.end() ? rti::executive::TRTIPDESCR{} : *found;
    };
    auto side = std::make_unique<Side>(std::move(connection.first), "own");
    EXPECT_EQ(rti::executive::Execute({entry().index, entry().serial}, "x"), "");
    EXPECT_EQ(written.take(), (Lines{"I Stream_QueuedMsg::own Unknown command.",
                                     "I Stream_QueuedMsg::own   Commands:", "I Stream_QueuedMsg::own"}));
    const std::weak_ptr<CDCSP_STREAM_QUEUEDMSG> stream = side->stream;
    side->start();
    side->stream->Send_End();
    EXPECT_TRUE(read_all().empty());
    peer->Top().output.Close();
    EXPECT_EQ(side->end(), "Connection closed.");
    side.reset();
    while (!stream.expired()) std::this_thread::yield(); // the jobs release the stream when they end
    while (!entry().name.empty()) std::this_thread::yield();

    auto [here, there] = memory_pipe::connection();
    Side without_jobs(std::move(here), "peer");
    without_jobs.stream->Stop();
    EXPECT_EQ(without_jobs.end(), "none");
    EXPECT_TRUE(there->Top().input.Read().Data.empty());
}

TEST_F(QueuedMessageStream, FailureToSendEndsTheConnectionOnly) {
    struct Broken final : t3outputstream::CT3OUTPUTSTREAM {
        void Write(std::span<const std::uint8_t>) override { throw errors::PROGRAM_ERROR("no more"); }
    };
    connection.first->Push_Output(std::make_unique<Broken>());
    Side side(std::move(connection.first), "peer");
    side.start();
    side.stream->Send(m::CMESSAGE{});
    EXPECT_EQ(side.end(), "Connection closed.");
    EXPECT_EQ(written.take(), Lines{"E Sending to <peer> has failed. Message = no more"});
}

// --- what was sent, and when

// A transport that takes over everything at once, as a dual stream does. The test decides when it is sent and acknowledged.
struct Holding final : t3outputstream::CT3OUTPUTSTREAM {
    std::atomic<std::size_t> unsent = 0, sent = 0;
    void Write(std::span<const std::uint8_t> data) override { unsent += data.size(); }
    t3outputstream::Held Bytes_Held() const override { return {unsent, sent}; }
};

struct WhatWasSent : QueuedMessageStream {
    using Time = std::chrono::milliseconds;
    static constexpr std::size_t MiB = 1 << 20;
    static constexpr Time soon{20}, long_enough{60'000};

    WhatWasSent() : side(chain(), "peer") {}
    ~WhatWasSent() override {
        peer.reset();
        side.end();
    }

    std::unique_ptr<t3streamchain::Stream_Chain> chain() {
        auto holding = std::make_unique<Holding>();
        transport = holding.get();
        connection.first->Push_Output(std::move(holding));
        return std::move(connection.first);
    }
    void send(std::size_t size) const {
        m::CUNIVERSALMESSAGE message;
        message.first_text.assign(size, 'x');
        side.stream->Send(message);
    }
    Room send_large(std::size_t size, Time time = {}) const {
        const Room room = side.stream->Wait_For_Room(size, time);
        if (room == Room::free) send(size);
        return room;
    }
    static void wait_for(const TimeToCome& time) {
        while (*time == not_yet) std::this_thread::yield();
    }

    Holding* transport = nullptr;
    Side side;
};

TEST_F(WhatWasSent, OnlyLargeMessagesWaitForEachOther) {
    send(3 * MiB); // nobody has asked for room
    EXPECT_EQ(send_large(MiB / 2), Room::free);
    EXPECT_EQ(side.stream->Wait_For_Room(9 * MiB, {}), Room::free);
    EXPECT_EQ(send_large(MiB / 2), Room::free) << "the message before was not sent";
    EXPECT_EQ(send_large(1, Time(1)), Room::full);
    EXPECT_GT(side.stream->Bytes_Waiting(), 4 * MiB);

    auto waiting = std::async(std::launch::async, [&] { return send_large(2 * MiB, long_enough); });
    side.start();
    while (transport->unsent < 3 * MiB) std::this_thread::yield();
    EXPECT_EQ(waiting.wait_for(soon), std::future_status::timeout);
    transport->unsent = 0; // the first message
    while (transport->unsent < MiB / 2) std::this_thread::yield();
    EXPECT_EQ(waiting.wait_for(soon), std::future_status::timeout);
    transport->unsent = 0; // the first large one
    EXPECT_EQ(waiting.get(), Room::free);

    while (side.stream->Bytes_Waiting() != 0) transport->unsent = 0;
    transport->sent = 8 * MiB;
    waiting = std::async(std::launch::async, [&] { return send_large(1, long_enough); });
    EXPECT_EQ(waiting.wait_for(soon), std::future_status::timeout) << "the transport has too much in memory";
    transport->sent = 0;
    EXPECT_EQ(waiting.get(), Room::free);
    transport->sent = 8 * MiB;
    waiting = std::async(std::launch::async, [&] { return send_large(1, long_enough); });
    peer.reset();
    EXPECT_EQ(waiting.get(), Room::ended);
}

TEST_F(WhatWasSent, TheTimeOfAMessageIsThatOfItsSending) {
    const auto before_all = side.stream->When_Written();
    EXPECT_LE(*before_all, rt_util::Now());
    send(MiB);
    const auto first = side.stream->When_Written();
    send(1);
    const auto second = side.stream->When_Written();
    EXPECT_EQ(*first, not_yet);
    side.start();
    while (transport->unsent < MiB) std::this_thread::yield();
    std::this_thread::sleep_for(soon); // nothing must happen
    EXPECT_EQ(*first, not_yet) << "the transport has taken it over, but not sent it";
    const std::int64_t now = rt_util::Now();
    transport->unsent = 0;
    wait_for(second);
    EXPECT_LE(now, *first);
    EXPECT_LE(*first, *second);
    EXPECT_LE(*second, rt_util::Now());

    // The end of the connection also ends the wait for such a transport.
    send(MiB);
    const auto last = side.stream->When_Written();
    peer.reset();
    wait_for(last);
}

TEST_F(QueuedMessageStream, Traces) {
    debuginfo::Set_By_Pattern("DBG.one.MSG.*", true, true);
    Side one(std::move(connection.first), "one");
    Side other(std::move(connection.second), "other");
    one.start();
    other.start();
    other.stream->Send(m::CMESSAGE{});
    other.stream->Send_End();
    EXPECT_EQ(one.end(), "Connection closed.");
    one.stream->Send(m::o::NV{});
    EXPECT_EQ(written.take(), (Lines{"I STREAM IN: M.CMESSAGE <one>", "I STREAM OUT: M.O.NV <one>"}));
    EXPECT_EQ(other.end(), "Connection closed.");
}

TEST_F(QueuedMessageStream, LongestSilence) {
    const Side side(std::move(connection.first), "peer");
    side.stream->Set_Last_Receive_Tick(1000);
    side.stream->Note_Receive(1500);
    side.stream->Note_Receive(1700);
    EXPECT_EQ(side.stream->Longest_Receive_Gap(2000), 500);
    EXPECT_EQ(side.stream->Longest_Receive_Gap(2600), 900);
}

} // namespace
} // namespace dcsp_stream_queuedmsg
