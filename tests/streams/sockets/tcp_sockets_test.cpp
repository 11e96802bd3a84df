#include "streams/sockets/tcp_sockets.h"

#include <gtest/gtest.h>

#include <array>
#include <numeric>
#include <thread>

#include "tests/streams/sockets/local_connection.h"
#include "tests/streams/sockets/socket_reports.h"
#include "tests/support/written_lines.h"

using namespace commsocket;
using namespace dico_commsock;

TEST(DicoCommsock, Listening) {
    const SocketReports reports;
    LocalConnection connection;
    const std::int32_t port = Local_Port(connection.listener.Handle);
    EXPECT_EQ(connection.listener.Port, 0);

    TSOCKET second;
    EXPECT_FALSE(CreateListenSocket(second, port)) << "one listener at a time";
    EXPECT_THROW(CloseSocketCon(second), common::E_WSA_ENOTSOCK) << "nothing stays open";
    const auto lines = SocketReports::take();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_TRUE(lines[0].ends_with("WSA_EADDRINUSE [ 10048]")) << lines[0];

    ASSERT_TRUE(CloseSocketCon(connection.listener));
    EXPECT_EQ(CreateListenSocket(second, port), port) << "while a connection of the old listener lives";
}

TEST(DicoCommsock, ConnectingNeedsAPort) {
    const WrittenLines lines;
    TSOCKET socket;
    EXPECT_FALSE(OpenAndConnectSocket("127.0.0.1", socket, 0));
    EXPECT_THROW(CloseSocketCon(socket), common::E_WSA_ENOTSOCK);
    EXPECT_EQ(WrittenLines::take(), std::vector<std::string>{"E OpenAndConnectSocket INTERNAL ERROR "
                                                             "05ee8ea3-851e-4b4e-8f7d-75182d13415b"});
}

TEST(DicoCommsock, WholeBuffers) {
    LocalConnection connection;
    ASSERT_TRUE(Set_No_Delay(connection.connecting, true));
    ASSERT_TRUE(
        Set_Socket_Option(connection.accepted, TSOCKETLEVEL::SOCKET_LEVEL, {.Name = TOPTIONNAME::RECEIVTIMEOUT, .Timeout = 1}));
    // The data arrive in many pieces, and the first calls to receive find none.
    std::vector<std::uint8_t> sent(3'000'000);
    std::iota(sent.begin(), sent.end(), std::uint8_t{0});
    std::vector<std::uint8_t> received(sent.size());
    const std::atomic<bool> stop = false;
    std::thread receiver([&] {
        const std::span all(received);
        EXPECT_TRUE(Receive_Exact(connection.accepted, all.first(all.size() / 2)));
        EXPECT_TRUE(Receive_Exact_Abortable(connection.accepted, stop, all.last(all.size() / 2)));
    });
    EXPECT_TRUE(Send_All(connection.connecting, sent));
    receiver.join();
    EXPECT_EQ(received, sent);

    EXPECT_TRUE(Send_All(connection.connecting, std::span(sent).first(10)));
    CloseSocketCon(connection.connecting);
    EXPECT_FALSE(Receive_Exact(connection.accepted, std::span(received).first(16))) << "the peer has closed too early";
}

TEST(DicoCommsock, FewBytesWaitInTheSocket) {
    const LocalConnection connection;
    ASSERT_EQ(platform::set_option(connection.accepted.Handle, platform::SocketLevel::SOCKET_LEVEL,
                                   {.Name = TOPTIONNAME::RECEIVE_BUFFER, .Size = 64 * 1024}),
              0);
    keep_unsent_bytes_few(connection.connecting, 128 * 1024);
    const std::vector<std::uint8_t> bytes(16 * 1024);
    std::size_t taken = 0;
    while (const std::size_t count = connection.connecting.Handle.send_at_once(bytes).count) taken += count;
    EXPECT_LT(taken, 1'500'000U);
}

TEST(DicoCommsock, StopWinsOverData) {
    LocalConnection connection;
    std::array<std::uint8_t, 4> buffer{};
    ASSERT_TRUE(Send_All(connection.connecting, buffer));
    const std::atomic<bool> stop = true;
    EXPECT_FALSE(Receive_Exact_Abortable(connection.accepted, stop, buffer));
}
