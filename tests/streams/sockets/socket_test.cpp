#include "streams/sockets/socket.h"

#include <gtest/gtest.h>

#include <array>
#include <atomic>
#include <fstream>
#include <functional>
#include <thread>

#include "foundation/text/task_name.h"
#include "platform/thread.h"
#include "tests/streams/sockets/local_connection.h"
#include "tests/streams/sockets/socket_reports.h"

using namespace commsocket;
using namespace std::chrono_literals;

namespace {

using Lines = std::vector<std::string>;

// An invalid host name, for which the system does not ask a name server.
const std::string impossible_host(64, 'x');

std::span<const std::uint8_t> bytes_of(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

TSOCKET udp_socket() {
    TSOCKET socket{.Kind = TSOCKETKIND::ST_UDP};
    EXPECT_TRUE(OpenSocketCon(socket) && BindSocketCon(socket, "127.0.0.1", 0, false));
    return socket;
}

// Runs a call that would wait forever, ends it by closing the socket, and returns the result of the call.
bool result_when_closed(const TSOCKET& socket, const std::function<bool()>& call) {
    std::atomic<std::uint32_t> number = 0;
    bool result = true;
    std::thread waiting([&] {
        number = platform::thread_number();
        result = call();
    });
    const auto is_asleep = [&] {
        std::ifstream stat("/proc/self/task/" + std::to_string(number) + "/stat");
        std::string id, name, state;
        return number != 0 && stat >> id >> name >> state && state == "S";
    };
    while (!is_asleep()) std::this_thread::yield();
    EXPECT_TRUE(CloseSocketCon(socket));
    waiting.join();
    return result;
}

} // namespace

TEST(Commsocket, Reports) {
    struct Case {
        bool hook;
        std::uint32_t ObjId;
        int code;
        std::string expected;
    };
    for (const Case& c : {
             Case{true, 7, 10054, "recv error 'x' - WSA_ECONNRESET [ 10054]"},
             Case{true, 7, 0, "recv error 'x' - "},
             Case{true, 7, 12345, "recv error 'x' -  [ 12345]"},
             Case{true, unreported, 10054, ""},
             Case{false, 7, 10054, ""},
         }) {
        SCOPED_TRACE(c.expected);
        const SocketReports reports;
        if (!c.hook) Error_Hook = nullptr;
        std::string sunk;
        Report_Error("recv error 'x' - ", c.code, c.ObjId, [&](std::string_view text) { sunk = text; });
        EXPECT_EQ(sunk, c.expected);
        EXPECT_EQ(SocketReports::take(), Lines{}) << "the sink takes the hook's place";
        Report_Error("recv error 'x' - ", c.code, c.ObjId);
        EXPECT_EQ(SocketReports::take(), c.expected.empty() ? Lines{} : Lines{"7 " + c.expected});
        EXPECT_THROW(Report_Error("recv error 'x' - ", 10038, c.ObjId), common::E_WSA_ENOTSOCK);
    }

    static std::string whole;
    Error_Hook = [](std::uint32_t, std::string_view text) { whole = text; };
    Report_Error("recv - disconnect 'x' - ", 0, 7);
    Error_Hook = nullptr;
    EXPECT_EQ(whole, "recv - disconnect 'x' -  Task: " + taskname::Get());
}

TEST(Commsocket, Connection) {
    const SocketReports reports;
    LocalConnection connection(7);
    EXPECT_EQ(connection.accepted.Host, std::string_view("127.0.0.1"));
    EXPECT_EQ(connection.accepted.Port, Local_Port(connection.connecting.Handle));
    EXPECT_EQ(connection.accepted.ObjId, 7u);
    EXPECT_EQ(Peer_Address_Image(connection.accepted), "127.0.0.1");
    EXPECT_EQ(Local_Name_Image(connection.accepted), "127.0.0.1");

    std::array<std::uint8_t, 16> buffer;
    const Selected nothing = Select_Socket(connection.accepted, TSELECTMODE::CHECKREAD, 0ms);
    EXPECT_TRUE(nothing.Success && !nothing.Ready);
    ASSERT_TRUE(
        Set_Socket_Option(connection.accepted, TSOCKETLEVEL::SOCKET_LEVEL, {.Name = TOPTIONNAME::RECEIVTIMEOUT, .Timeout = 1}));
    EXPECT_EQ(Receive(connection.accepted, buffer), (TTRANSFER{0, false, true})) << "its time is over";

    EXPECT_EQ(Send(connection.connecting, bytes_of("hello")), (TTRANSFER{5, false, true}));
    EXPECT_TRUE(Select_Socket(connection.accepted, TSELECTMODE::CHECKREAD, 10s).Ready);
    EXPECT_EQ(Receive(connection.accepted, buffer), (TTRANSFER{5, false, true}));
    EXPECT_EQ(SocketReports::take(), Lines{});

    EXPECT_TRUE(CloseSocketCon(connection.connecting));
    EXPECT_EQ(Receive(connection.accepted, buffer), (TTRANSFER{0, true, true}));
    EXPECT_EQ(SocketReports::take(), Lines{"7 recv - disconnect '" + Socket_Image(connection.accepted) + "' - "});

    // The first send after the peer has gone still succeeds. Only the next one fails.
    EXPECT_TRUE(Send(connection.accepted, bytes_of("lost")).Success);
    EXPECT_TRUE(Select_Socket(connection.accepted, TSELECTMODE::CHECKEXCEPTION, 10s).Ready);
    EXPECT_EQ(Send(connection.accepted, bytes_of("lost")), TTRANSFER{});
    EXPECT_EQ(SocketReports::take(),
              Lines{"7 send error '" + Socket_Image(connection.accepted) + "' - WSA_ECONNRESET [ 10054]"});
}

TEST(Commsocket, RefusedConnection) {
    const SocketReports reports;
    TSOCKET unused;
    ASSERT_TRUE(OpenSocketCon(unused) && BindSocketCon(unused, "127.0.0.1", 0, false)); // has a port, but does not listen
    TSOCKET socket{.Host = "localhost", .Port = Local_Port(unused.Handle), .ObjId = 3};
    ASSERT_TRUE(OpenSocketCon(socket));
    EXPECT_FALSE(Connect(socket));
    const std::string image =
        "localhost:" + std::to_string(socket.Port) + " (handle: " + std::to_string(socket.Handle.number()) + ", objId: 3)";
    EXPECT_EQ(SocketReports::take(), Lines{"3 connect error '" + image + "' - WSA_ECONNREFUSED [ 10061]"});

    socket.Host = krvu::sbutf8::BOUNDED_200(impossible_host);
    EXPECT_FALSE(Connect(socket));
    const Lines lines = SocketReports::take();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_TRUE(lines[0].starts_with("3 connect (gethostbyname) host name error - '" + impossible_host + "' - WSA_"))
        << lines[0];

    socket.Host = "127.0.0.1";
    socket.Port = 65536;
    EXPECT_THROW(Connect(socket), errors::RANGE_ERROR);
    EXPECT_THROW(BindSocketCon(socket, std::string(201, 'x'), 0, false), errors::LENGTH_ERROR);
}

TEST(Commsocket, ClosedSocketIsNobodyElses) {
    TSOCKET closed;
    EXPECT_EQ(Socket_Image(closed), "*:0 (handle: 4294967295, objId: 0)");
    EXPECT_THROW(CloseSocketCon(closed), common::E_WSA_ENOTSOCK) << "never opened";
    ASSERT_TRUE(OpenSocketCon(closed));
    const TSOCKET copy = closed;
    ASSERT_TRUE(CloseSocketCon(closed));

    const TSOCKET next = udp_socket();
    ASSERT_EQ(next.Handle.number(), copy.Handle.number()) << "the system has given the number to the next socket";
    std::array<std::uint8_t, 4> buffer;
    EXPECT_THROW(CloseSocketCon(copy), common::E_WSA_ENOTSOCK);
    EXPECT_THROW(Send(copy, buffer), common::E_WSA_ENOTSOCK);
    EXPECT_THROW(Select_Socket(copy, TSELECTMODE::CHECKREAD, 0ms), common::E_WSA_ENOTSOCK);
    EXPECT_NE(Local_Port(next.Handle), 0);
}

TEST(Commsocket, ClosingWakesWhoWaits) {
    const LocalConnection connection;
    const TSOCKET datagrams = udp_socket();
    TSOCKET client;
    TDGRAMSOURCE source;
    std::array<std::uint8_t, 16> buffer;
    EXPECT_FALSE(result_when_closed(connection.listener, [&] { return WaitForClient(connection.listener, client); }));
    EXPECT_FALSE(result_when_closed(datagrams, [&] { return RecvFromSocketCon(datagrams, buffer, source).Success; }));
    EXPECT_FALSE(result_when_closed(connection.accepted, [&] { return Receive(connection.accepted, buffer).Count > 0; }));
    EXPECT_EQ(Receive(connection.connecting, buffer), (TTRANSFER{0, true, true})) << "the peer knows, too";
}

TEST(Commsocket, Datagrams) {
    const TSOCKET one = udp_socket();
    const TSOCKET other = udp_socket();
    std::array<std::uint8_t, 16> buffer;
    TDGRAMSOURCE source;

    ASSERT_TRUE(Send_To_Host(one, bytes_of("question"), "localhost", Local_Port(other.Handle)));
    EXPECT_EQ(RecvFromSocketCon(other, buffer, source).Count, 8u);
    EXPECT_EQ(source.Host, std::string_view("127.0.0.1"));
    EXPECT_EQ(source.Port, Local_Port(one.Handle));

    ASSERT_TRUE(Send_To(other, {}, source.Address));
    const Datagram empty = RecvFromSocketCon(one, buffer, source);
    EXPECT_TRUE(empty.Success);
    EXPECT_EQ(empty.Count, 0u);
    EXPECT_EQ(source.Port, Local_Port(other.Handle));
}

TEST(Commsocket, Options) {
    const SocketReports reports;
    const TSOCKET datagrams = udp_socket();
    TSOCKET stream{.ObjId = 5};
    ASSERT_TRUE(OpenSocketCon(stream));
    struct Case {
        const TSOCKET& socket;
        TSOCKETLEVEL level;
        TOPTION option;
    };
    const auto socket_level = TSOCKETLEVEL::SOCKET_LEVEL;
    const auto ip = TSOCKETLEVEL::IP_PROTOCOL_FOR_IP_LEVEL;
    for (const Case& c : {
             Case{stream, socket_level, {.Name = TOPTIONNAME::KEEP_ALIVE, .Enabled = true}},
             Case{stream, socket_level, {.Name = TOPTIONNAME::REUSE_ADDRESS, .Enabled = true}},
             Case{datagrams, socket_level, {.Name = TOPTIONNAME::BROADCAST, .Enabled = true}},
             Case{stream, socket_level, {.Name = TOPTIONNAME::SEND_BUFFER, .Size = 50'000}},
             Case{stream, socket_level, {.Name = TOPTIONNAME::RECEIVE_BUFFER, .Size = 60'000}},
             Case{stream, socket_level, {.Name = TOPTIONNAME::LINGER, .Enabled = true, .Seconds = 3}},
             Case{stream, TSOCKETLEVEL::IP_PROTOCOL_FOR_TCP_LEVEL, {.Name = TOPTIONNAME::NO_DELAY, .Enabled = true}},
             Case{datagrams, ip, {.Name = TOPTIONNAME::MULTICAST_IF, .Outgoing_If = "127.0.0.1"}},
             Case{datagrams, ip, {.Name = TOPTIONNAME::MULTICAST_TTL, .Time_To_Live = 64}},
             Case{datagrams, ip, {.Name = TOPTIONNAME::MULTICAST_LOOP, .Enabled = false}},
             Case{stream, socket_level, {.Name = TOPTIONNAME::SENDTIMEOUT, .Timeout = 2'000}},
         }) {
        SCOPED_TRACE(enumeration::image(c.option.Name));
        EXPECT_TRUE(Set_Socket_Option(c.socket, c.level, c.option));
        TOPTION read{.Name = c.option.Name};
        EXPECT_TRUE(Get_Socket_Option(c.socket, c.level, read));
        EXPECT_TRUE(read == c.option);
    }
    EXPECT_FALSE(Set_Socket_Option(stream, socket_level, {.Name = TOPTIONNAME::KEEP_INIT, .Enabled = true}));
    EXPECT_EQ(SocketReports::take(), Lines{});

    EXPECT_FALSE(Set_Socket_Option(stream, ip, {.Name = TOPTIONNAME::MULTICAST_IF, .Outgoing_If = "192.0.2.255"}));
    const Lines lines = SocketReports::take();
    ASSERT_EQ(lines.size(), 1u);
    EXPECT_TRUE(lines[0].starts_with("5 Setsockopt error (MULTICAST_IF) '" + Socket_Image(stream) + "' - WSA_")) << lines[0];
    EXPECT_THROW(Set_Socket_Option(datagrams, ip, {.Name = TOPTIONNAME::MULTICAST_TTL, .Time_To_Live = 256}),
                 errors::RANGE_ERROR);
}

TEST(Commsocket, MulticastMembership) {
    const TSOCKET sender = udp_socket();
    TSOCKET member{.Kind = TSOCKETKIND::ST_UDP};
    ASSERT_TRUE(OpenSocketCon(member) && BindSocketCon(member, "", 0, true));
    const auto ip = TSOCKETLEVEL::IP_PROTOCOL_FOR_IP_LEVEL;
    const std::string group = "224.0.2.55";
    const std::string loopback = "127.0.0.1";
    ASSERT_TRUE(Set_Socket_Option(
        member, ip, {.Name = TOPTIONNAME::ADD_MEMBERSHIP, .Multicast_Address = group, .Local_Interface = loopback}));
    ASSERT_TRUE(Set_Socket_Option(sender, ip, {.Name = TOPTIONNAME::MULTICAST_IF, .Outgoing_If = loopback}));
    ASSERT_TRUE(Set_Socket_Option(sender, ip, {.Name = TOPTIONNAME::MULTICAST_TTL, .Time_To_Live = 0})); // stays on this host
    ASSERT_TRUE(Send_To_Host(sender, bytes_of("all"), group, Local_Port(member.Handle)));
    EXPECT_TRUE(Select_Socket(member, TSELECTMODE::CHECKREAD, 10s).Ready);
    EXPECT_TRUE(Set_Socket_Option(
        member, ip, {.Name = TOPTIONNAME::DROP_MEMBERSHIP, .Multicast_Address = group, .Local_Interface = loopback}));
}

TEST(Commsocket, Addresses) {
    const SocketReports reports;
    for (const auto& [host, image] : std::initializer_list<std::pair<std::string, std::string>>{
             {"192.0.2.7", "192.0.2.7"},
             {"localhost", "127.0.0.1"},
             {"", "0.0.0.0"},
             {"255.255.255.255", "0.0.0.0"},
             {impossible_host, "0.0.0.0"},
         }) {
        EXPECT_EQ(Address_Image(Resolve_Address(host)), image) << host;
    }
    EXPECT_EQ(SocketReports::take(), Lines{});

    const std::size_t count = Local_Address_Count();
    ASSERT_GE(count, 1u);
    for (std::size_t i = 1; i <= count; ++i) {
        EXPECT_EQ(Local_Address_Image(i).starts_with("127."), Local_Address_Image(1).starts_with("127."))
            << "the loopback address is none where there are others";
    }
    EXPECT_EQ(Local_Address_Image(count + 1), "");
}
