#include "streams/tcpip/tcpip_streams.h"

#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include "tests/streams/sockets/local_connection.h"
#include "tests/streams/sockets/socket_reports.h"

using namespace commsocket;
using t3inputstream::TDATABLOCK;

namespace {

using Lines = std::vector<std::string>;

const std::vector<std::uint8_t> word{'w', 'o', 'r', 'd'};

// A connection whose accepted end has streams. The other end is a plain socket.
struct Streams : LocalConnection {
    Streams() : LocalConnection(7) {}

    t3sharedsocket::TSHAREDSOCKET shared{accepted};
    std::unique_ptr<t3inputstream_tcpip::CT3INPUTSTREAM_TCPIP> input =
        std::make_unique<t3inputstream_tcpip::CT3INPUTSTREAM_TCPIP>(shared);
    t3outputstream_tcpip::CT3OUTPUTSTREAM_TCPIP output{std::move(shared)};

    bool peer_sees_end() const {
        std::uint8_t byte;
        return Receive(connecting, {&byte, 1}).Disconnected;
    }
};

bool is_end(const TDATABLOCK& block) { return block.Data.empty() && !block.Error; }

} // namespace

TEST(TcpipStreams, Reading) {
    Streams streams;
    EXPECT_EQ(streams.input->Peer_Description(), "127.0.0.1");
    std::vector<std::uint8_t> sent(1'000'000);
    std::iota(sent.begin(), sent.end(), std::uint8_t{0});
    std::thread sender([&] {
        EXPECT_TRUE(dico_commsock::Send_All(streams.connecting, sent));
        EXPECT_TRUE(ShutdownSocketCon(streams.connecting, TSHUTDOWNMODE::SH_OUT));
    });
    std::vector<std::uint8_t> received;
    for (;;) {
        const TDATABLOCK block = streams.input->Read();
        if (block.Data.empty()) break;
        EXPECT_LE(block.Data.size(), 64'000u);
        // The next read returns the second half again, without waiting for more data.
        const std::size_t used = (block.Data.size() + 1) / 2;
        received.insert(received.end(), block.Data.begin(), block.Data.begin() + static_cast<std::ptrdiff_t>(used));
        streams.input->Give_Back(block.Data.subspan(used));
    }
    sender.join();
    EXPECT_EQ(received, sent);
    EXPECT_TRUE(is_end(streams.input->Read()));
}

TEST(TcpipStreams, SocketClosesWithTheSecondStream) {
    {
        Streams streams;
        streams.input->Close();
        EXPECT_THROW(streams.input->Read(), errors::PROGRAM_ERROR);
        streams.output.Write(word);
        std::vector<std::uint8_t> received(word.size());
        EXPECT_TRUE(dico_commsock::Receive_Exact(streams.connecting, received));
        EXPECT_EQ(received, word);
        streams.output.Release();
        EXPECT_TRUE(streams.peer_sees_end()) << "though the acceptor still has its descriptor";
    }
    {
        Streams streams;
        streams.output.Close();
        EXPECT_TRUE(streams.peer_sees_end());
        streams.output.Release();
        ASSERT_TRUE(dico_commsock::Send_All(streams.connecting, word));
        EXPECT_EQ(streams.input->Read().Data.size(), word.size()) << "the other direction is still open";
        streams.input->Close();
        EXPECT_THROW(CloseSocketCon(streams.accepted), common::E_WSA_ENOTSOCK);
    }
}

TEST(TcpipStreams, ResetConnection) {
    const SocketReports reports;
    Streams streams;
    streams.output.Write(word);
    ASSERT_TRUE(Select_Socket(streams.connecting, TSELECTMODE::CHECKREAD, std::chrono::seconds(10)).Ready);
    ASSERT_TRUE(CloseSocketCon(streams.connecting)); // closing without reading resets the connection

    const TDATABLOCK block = streams.input->Read();
    ASSERT_TRUE(block.Error);
    EXPECT_EQ(block.Error->Message(), "recv error '" + Socket_Image(streams.accepted) + "' - WSA_ECONNRESET [ 10054]");
    EXPECT_EQ(SocketReports::take(), Lines{}) << "whoever reads tells";

    streams.output.Write(word);
    streams.output.Write(word);
    EXPECT_EQ(SocketReports::take(), Lines{"7 send error '" + Socket_Image(streams.accepted) + "' - WSA_ECONNRESET [ 10054]"});
}

TEST(TcpipStreams, Abort) {
    Streams streams;
    ASSERT_TRUE(dico_commsock::Send_All(streams.connecting, word));
    ASSERT_TRUE(Select_Socket(streams.accepted, TSELECTMODE::CHECKREAD, std::chrono::seconds(10)).Ready);
    streams.input->Abort();
    EXPECT_EQ(streams.input->Read().Data.size(), word.size()) << "what is there already";
    EXPECT_TRUE(is_end(streams.input->Read()));
}

TEST(TcpipStreams, AbortEndsAWriteThatWaitsForThePeer) {
    Streams streams;
    SocketReports::take();
    EXPECT_TRUE(streams.output.Takes_At_Once(word.size()));
    std::thread writer([&] {
        streams.output.Write(std::vector<std::uint8_t>(64'000'000));
        streams.output.Write(word);
        streams.output.Close();
    });
    const auto deadline = std::chrono::steady_clock::now() + std::chrono::seconds(30);
    bool has_room = true;
    while (has_room && std::chrono::steady_clock::now() < deadline) has_room = streams.output.Takes_At_Once(word.size());
    EXPECT_FALSE(has_room);
    streams.input->Abort();
    writer.join();
    EXPECT_TRUE(is_end(streams.input->Read()));
    EXPECT_EQ(SocketReports::take(), Lines{});
}
