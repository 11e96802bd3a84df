#include "streams/tcpip/socket_acceptors.h"

#include <gtest/gtest.h>

#include <array>
#include <stdexcept>

#include "streams/sockets/tcp_sockets.h"
#include "tests/streams/sockets/local_connection.h"

using namespace commsocket;

namespace {

bool sees_end(const TSOCKET& socket) {
    std::uint8_t byte;
    return Receive(socket, {&byte, 1}).Disconnected;
}

} // namespace

TEST(SocketAcceptors, Single) {
    struct Dispatcher : dcsd_stream::CDCSD_STREAM {
        void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) override {
            if (refuses) throw std::runtime_error("refused");
            taken = std::move(chain);
        }
        bool refuses = false;
        std::unique_ptr<t3streamchain::Stream_Chain> taken;
    } dispatcher;
    dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE acceptor(dispatcher);

    const LocalConnection connection;
    acceptor.DispatchSockAccept(connection.accepted);
    EXPECT_EQ(dispatcher.taken->Description(),
              "TCP/IP {127.0.0.1:" + std::to_string(Local_Port(connection.connecting.Handle)) + "}");
    std::array<std::uint8_t, 3> bytes{1, 2, 3};
    dispatcher.taken->Top().output.Write(bytes);
    EXPECT_TRUE(dico_commsock::Receive_Exact(connection.connecting, bytes));
    EXPECT_TRUE(dico_commsock::Send_All(connection.connecting, bytes));
    EXPECT_EQ(dispatcher.taken->Top().input.Read().Data.size(), 3u);
    dispatcher.taken.reset();
    EXPECT_TRUE(sees_end(connection.connecting));

    const LocalConnection refused;
    dispatcher.refuses = true;
    EXPECT_THROW(acceptor.DispatchSockAccept(refused.accepted), std::runtime_error);
    EXPECT_TRUE(sees_end(refused.connecting)) << "the peer does not wait for ever";
}

TEST(SocketAcceptors, Raw) {
    struct Dispatcher : dcsd_rawstream::CDCSD_RAWSTREAM {
        void DispatchStream(std::unique_ptr<rawstream::CRAWSTREAM> stream) override { taken = std::move(stream); }
        std::unique_ptr<rawstream::CRAWSTREAM> taken;
    } dispatcher;
    const LocalConnection connection;
    dcsr_sockaccept_raw_single::CDCSR_SOCKACCEPT_RAW_SINGLE(dispatcher).DispatchSockAccept(connection.accepted);
    rawstream::CRAWSTREAM& stream = *dispatcher.taken;
    EXPECT_EQ(stream.Description(), "TCP/IP Client IP Address: 127.0.0.1");

    std::array<std::uint8_t, 16> bytes{};
    stream.Write(bytes);
    EXPECT_TRUE(dico_commsock::Receive_Exact(connection.connecting, bytes));
    ASSERT_TRUE(dico_commsock::Send_All(connection.connecting, std::span(bytes).first(10)));
    ASSERT_TRUE(ShutdownSocketCon(connection.connecting, TSHUTDOWNMODE::SH_OUT));
    EXPECT_THROW(stream.Read(bytes), errors::END_ERROR);
    EXPECT_TRUE(sees_end(connection.connecting)) << "the other direction has ended, too";
    stream.Close();
    EXPECT_EQ(stream.Description(), "TCP/IP Client IP Address: ");
}
