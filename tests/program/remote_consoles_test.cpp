// Remote consoles and readers of the standard output, which get the lines of the program, and what slow or faulty ones can do
// to it.
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <regex>

#include <fcntl.h>

#include "messages/m-o/notices.h"
#include "platform/process_figures.h"
#include "tests/kernel/console.h"
#include "tests/kernel/remote_console.h"
#include "tests/program/database_run.h"
#include "tests/support/credentials.h"
#include "tests/support/eventually.h"
#include "tests/support/loopback.h"

using namespace stand_in;
using ipc::TTRANSPORT_KIND;
using messdc::TLISTENSTATUS;
using messdc::TPORTKIND;

namespace {

std::size_t count_of(const std::string& text, std::string_view part) {
    std::size_t count = 0;
    for (auto place = text.find(part); place != std::string::npos; place = text.find(part, place + 1)) ++count;
    return count;
}

struct RemoteConsoles : testing::Test {
    RemoteConsoles() {
        kernel.wait_for<m::CCONNECTMESS>();
        quillon.wait_for("Successfully Connected");
    }

    // Makes the process write a line, and checks that the console gets it.
    void expect_live(RemoteConsole& console) {
        const std::string size = std::to_string(++marks);
        command(kernel, find_object(kernel, "TaskPool::Task:StackBigDynamic"), "set_size " + size);
        EXPECT_EQ(console.read_until(" -> " + size).kind, cono::Line_Kind::I);
    }
    std::size_t sockets() const {
        std::size_t count = 0;
        std::error_code gone;
        for (const auto& entry : std::filesystem::directory_iterator("/proc/" + std::to_string(quillon.id()) + "/fd")) {
            count += std::filesystem::read_symlink(entry, gone).string().starts_with("socket:");
        }
        return count;
    }

    const TestSettings settings;
    const WrittenLines written;
    Kernel kernel;
    QuillonProcess quillon{kernel.options(), "IPAddr1=\"127.0.0.9\"\n"};
    int marks = 0;
};

} // namespace

TEST_F(RemoteConsoles, TheProcessListensWhereItIsAskedTo) {
    std::optional<Loopback> other(std::in_place);
    const std::int32_t fixed = other->port(), chosen = start_listener(kernel);
    const auto ask = [&](TPORTKIND kind, std::int32_t port) {
        messdc::CMSGDC_STARTLISTEN_REQUEST request;
        request.Port_Kind = kind;
        request.Requester = console_id;
        request.RequestId = 0x0A0B0C00u + static_cast<std::uint32_t>(++marks);
        request.Port = port;
        const auto answer = kernel.ask<messdc::CMSGDC_STARTLISTEN_RESPONSE>(request);
        EXPECT_EQ(answer->Port_Kind, kind);
        EXPECT_EQ(answer->RequestId, request.RequestId);
        if (answer->Status == TLISTENSTATUS::CSERROR) return std::to_string(answer->Error_Code) + answer->Error_Text;
        return answer->Address + ":" + std::to_string(answer->Port);
    };
    EXPECT_EQ(ask(TPORTKIND::CTAUTOPORT, 0), "127.0.0.9:" + std::to_string(chosen));
    EXPECT_EQ(ask(TPORTKIND::CTFIXEDPORT, 0), "127.0.0.9:0");
    for (const std::int32_t port : {fixed, -1, 70000}) EXPECT_EQ(ask(TPORTKIND::CTFIXEDPORT, port), "-1") << port;
    EXPECT_EQ(ask(TPORTKIND{2}, 0), "-1");
    other.reset();
    for (int round = 0; round < 2; ++round) EXPECT_EQ(ask(TPORTKIND::CTFIXEDPORT, fixed), "127.0.0.9:0");

    RemoteConsole console({.host1 = "127.0.0.1", .host2 = "", .port = fixed});
    console.start();
    console.read_until("Successfully Connected");
}

TEST_F(RemoteConsoles, GetEveryLineWhoeverCalls) {
    const ipc::KernelAddress listener{.host1 = "127.0.0.1", .host2 = "", .port = start_listener(kernel)};
    const auto objects = list_objects(kernel);
    const std::size_t sockets_before = sockets();
    {
        std::vector<RemoteConsole> consoles;
        for (const bool packed : {false, true}) {
            consoles.emplace_back(listener, packed);
            auto request = call_request();
            request.Use_Packed = packed;
            consoles.push_back(RemoteConsole::called(kernel, request));
        }
        EXPECT_TRUE(consoles.back().chain().Description().ends_with("} (Norda@QUILLON)|PACKED"));
        for (RemoteConsole& console : consoles) {
            console.start();
            EXPECT_EQ(console.next().value().sequence, 1);
            console.read_until("Successfully Connected");
        }
        find_object(kernel, "Stream_QueuedMsg::CONO TCP/IP (console)|PACKED");
        for (; !consoles.empty(); consoles.pop_back()) {
            for (RemoteConsole& console : consoles) expect_live(console);
        }
    }
    EXPECT_TRUE(eventually([&] { return list_objects(kernel) == objects && sockets() == sockets_before; }));
}

TEST_F(RemoteConsoles, GetEveryLineOverTwoChannels) {
    const ipc::KernelAddress listener{TTRANSPORT_KIND::IPC_DUALTCPIP, "127.0.0.1", "127.0.0.2", start_listener(kernel)};
    const auto objects = list_objects(kernel);
    const std::size_t sockets_before = sockets();
    {
        auto request = call_request(); // names different ports for the two networks
        request.Transport = TTRANSPORT_KIND::IPC_DUALTCPIP;
        RemoteConsole calling(listener, true), called = RemoteConsole::called(kernel, request);
        EXPECT_TRUE(eventually([&] { return sockets() == sockets_before + 4; }));
        for (RemoteConsole* const console : {&calling, &called}) {
            console->start();
            EXPECT_EQ(console->next().value().sequence, 1);
            expect_live(*console);
        }
        find_object(kernel, "Stream_QueuedMsg::CONO DualTCP/IP (console)");
    }
    EXPECT_TRUE(eventually([&] { return list_objects(kernel) == objects && sockets() == sockets_before; }));
}

TEST_F(RemoteConsoles, AStrangerEndsOnlyItsOwnConnection) {
    const ipc::KernelAddress listener{.host1 = "127.0.0.1", .host2 = "", .port = start_listener(kernel)};
    RemoteConsole friendly(listener);
    friendly.start();
    const auto objects = (friendly.next(), list_objects(kernel));
    const std::size_t sockets_before = sockets();

    using Bytes = std::vector<std::uint8_t>;
    const std::function<void(RemoteConsole&)> attempts[] = {
        [](RemoteConsole& console) { console.send(4, messdc::evv::CCONOSTART2{}); },
        [](RemoteConsole& console) { console.send(5, m::o::NV{}); },
        [](RemoteConsole& console) { console.send(3, m::o::CPROCESCTRLMSG{}); },
        [](RemoteConsole& console) { console.send(3, messdc::evv::CDMCONOENTRY{}); },
        [](RemoteConsole& console) {
            console.send_bytes(Bytes{3, 0, 0, 0, 1, 0, 0, 0, 3, 0, 0, 0, 'M', '.', 'Q'});
        },
        [](RemoteConsole& console) {
            console.send_bytes(Bytes{3, 0, 0, 0, 1, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0x7F});
        },
    };
    for (const auto& attempt : attempts) {
        RemoteConsole stranger(listener);
        attempt(stranger);
        EXPECT_EQ(stranger.next(), std::nullopt);
        friendly.read_until("ReceivMessage - Unknown Message. Task:IPC_ReceivFromClient_Tsk <TCP/IP {127.0.0.1:");
    }
    expect_live(friendly);
    EXPECT_EQ(count_of(quillon.log(), "]E "), std::size(attempts)) << quillon.log();
    EXPECT_TRUE(eventually([&] { return list_objects(kernel) == objects && sockets() == sockets_before; }));
}

TEST_F(RemoteConsoles, ACallThatFailsIsNotAccepted) {
    const auto objects = list_objects(kernel);
    const std::size_t sockets_before = sockets();
    const auto accepted = [&](TTRANSPORT_KIND transport, std::int32_t port, const std::string& address = "127.0.0.1") {
        auto request = call_request();
        request.Transport = transport;
        request.Address1 = address;
        request.Port1 = port;
        return kernel.ask<messdc::CMSGDC_CONNECT_RESP>(request)->Accepted;
    };
    commsocket::TSOCKET refusing; // has a port, but does not listen
    ASSERT_TRUE(commsocket::OpenSocketCon(refusing) && commsocket::BindSocketCon(refusing, "127.0.0.1", 0, false));
    EXPECT_FALSE(accepted(TTRANSPORT_KIND::IPC_TCPIP, commsocket::Local_Port(refusing.Handle)));
    EXPECT_FALSE(accepted(TTRANSPORT_KIND::IPC_SHAREDMEMORY2, kernel.port()));

    // While the console does not answer, the program serves other requests.
    const Loopback hanging_up;
    auto call = std::async(std::launch::async, accepted, TTRANSPORT_KIND::IPC_TCPIP, hanging_up.port(), "127.0.0.1");
    const commsocket::TSOCKET socket = hanging_up.accept_stream();
    EXPECT_EQ(list_objects(kernel), objects);
    commsocket::CloseSocketCon(socket);
    EXPECT_FALSE(call.get());
    EXPECT_EQ(count_of(quillon.log(), "]E "), 0u) << quillon.log();

    EXPECT_FALSE(accepted(TTRANSPORT_KIND::IPC_TCPIP, 70000));
    EXPECT_FALSE(accepted(TTRANSPORT_KIND::IPC_TCPIP, 1, std::string(300, 'x')));
    EXPECT_EQ(count_of(quillon.log(), "]E CONO connection has failed. Message = "), 2u) << quillon.log();

    // The program does not use TLS when it connects to a console itself. So it must refuse to do that when the settings require
    // TLS.
    std::ofstream(quillon.directory() / "quillon.settings", std::ios::app)
        << "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_Sample\\TLS_Client]\nTLS_RequiredLevel=\"TLSNoPeerAuth\"\n";
    EXPECT_FALSE(accepted(TTRANSPORT_KIND::IPC_TCPIP, call_request().Port1));
    quillon.wait_for("Connect error. The required TLS level is not reached.");
    EXPECT_TRUE(eventually([&] { return list_objects(kernel) == objects && sockets() == sockets_before; }));
}

TEST(SilentRemoteConsole, IsGivenUpLikeASilentKernel) {
    const TestSettings settings;
    const WrittenLines written;
    Kernel kernel;
    QuillonProcess quillon(kernel.options() + " /F3");
    kernel.wait_for<m::CCONNECTMESS>();
    const Loopback silent;
    auto request = call_request();
    request.Port1 = silent.port();
    auto call = std::async(std::launch::async, [&] { return kernel.ask<messdc::CMSGDC_CONNECT_RESP>(request)->Accepted; });
    const commsocket::TSOCKET socket = silent.accept_stream();
    EXPECT_FALSE(call.get());
    quillon.wait_for("Connection to 'CONO TCP/IP' failed. Reason: No answer for 6 seconds.");
    std::vector<std::uint8_t> rest(1'000);
    EXPECT_TRUE(eventually([&] { return commsocket::Receive(socket, rest).Disconnected; })) << "the process keeps the socket";
}

TEST_F(RemoteConsoles, ThatAreSilentLeaveThreadsForOthers) {
    const Loopback silent;
    auto request = call_request();
    request.Port1 = silent.port();
    for (int count = 0; count < 510; ++count) {
        kernel.begin_transaction(request);
        kernel.send(request);
    }
    EXPECT_FALSE(kernel.ask<messdc::CMSGDC_CONNECT_RESP>(request)->Accepted); // at once, not after the time of `/F`
    EXPECT_LT(platform::thread_count(quillon.id()), 550u);
}

TEST(RemoteConsolesWithTls, NeedACertificateOfTheAuthority) {
    const TestSettings settings;
    const WrittenLines written;
    Kernel kernel;
    QuillonProcess quillon(kernel.options(),
                           "[HKEY_LOCAL_MACHINE\\Software\\Korvane\\NordaV70\\cfg_Sample\\TLS_Server]\n"
                           "TLS_CertFile=\"[test]\"\nTLS_KeyFile=\"[test]\"\nTLS_RequiredLevel=\"TLSPeerAuth\"\n" +
                               credentials::trusted(),
                           {{"tls_test/server_certificate.pem", credentials::text("own/server_certificate.pem")},
                            {"tls_test/server_key.pem", credentials::text("own/server_key.pem")}});
    kernel.wait_for<m::CCONNECTMESS>();
    const ipc::KernelAddress listener{.host1 = "127.0.0.1", .host2 = "", .port = start_listener(kernel)};
    RemoteConsole console(listener, true, credentials::client());
    EXPECT_TRUE(console.chain().Description().ends_with("|TLS|PACKED"));
    console.start();
    console.read_until("Successfully Connected");

    auto stranger = credentials::client();
    stranger.Certificate = credentials::text("foreign/client_certificate.pem");
    stranger.Private_Key = credentials::text("foreign/client_key.pem");
    EXPECT_THROW(RemoteConsole(listener, false, stranger), std::runtime_error);
    console.read_until("certificate verify failed");
    const auto expect_refusal_without_tls = [&] {
        EXPECT_EQ(RemoteConsole(listener).next(), std::nullopt);
        console.read_until("The required TLS level is not reached.");
    };
    expect_refusal_without_tls();

    const std::string file = quillon.directory() / "quillon.settings";
    std::filesystem::remove(file);
    expect_refusal_without_tls();
    EXPECT_EQ(count_of(quillon.log(), "]W Settings file " + file + " cannot be read: No such file or directory."), 1u);
    RemoteConsole(listener, true, credentials::client()).start();
    std::ofstream(file).flush();
    expect_refusal_without_tls();
}

namespace {

struct StandingStill : DatabaseRun, testing::WithParamInterface<TTRANSPORT_KIND> {
    StandingStill() : DatabaseRun(Engine::sqlite) {}
};

} // namespace

TEST_P(StandingStill, AConsoleIsCutOffAndHoldsUpNobody) {
    const ipc::KernelAddress listener{.host1 = "127.0.0.1", .host2 = "", .port = start_listener(kernel)};
    expect({{"connect c PLANT", "OK"}});
    RemoteConsole reading(listener);
    reading.start();
    const auto objects = (reading.next(), list_objects(kernel));
    RemoteConsole standing({GetParam(), "127.0.0.1", "127.0.0.1", listener.port});
    standing.start();
    standing.next();

    // The error line contains the whole failing statement, so these lines are long.
    const std::string failing = "execute c NONSENSE " + std::string(30'000, 'x');
    std::size_t bytes = 0;
    for (bool cut_off = false; !cut_off;) {
        ASSERT_LT(bytes, 64u << 20);
        const std::string mark = "mark" + std::to_string(bytes) + ".";
        EXPECT_NE(run(failing + mark).outcome, "OK");
        for (std::string text; text.find(mark) == std::string::npos; bytes += text.size()) {
            text = reading.next().value().text;
            cut_off =
                cut_off || std::regex_match(text.substr(0, 200), std::regex("Remote console <.*TCP/IP .*\\(console\\)> does "
                                                                            "not keep up\\. Closing stream\\."));
        }
    }
    EXPECT_GT(bytes, 15u << 20);
    EXPECT_TRUE(eventually([&] { return list_objects(kernel) == objects; })) << "its jobs have not ended";

    RemoteConsole again(listener);
    again.start();
    EXPECT_TRUE(again.next());
}

INSTANTIATE_TEST_SUITE_P(, StandingStill, testing::Values(TTRANSPORT_KIND::IPC_TCPIP, TTRANSPORT_KIND::IPC_DUALTCPIP),
                         [](const auto& way) { return std::string(enumeration::image(way.param)); });

TEST(StandingStillScreen, LosesLinesAndNothingElse) {
    int ends[2]{};
    ASSERT_EQ(::pipe2(ends, O_CLOEXEC), 0);
    const platform::Descriptor reader(ends[0]), writer(ends[1]);
    ::fcntl(reader.number(), F_SETFL, O_NONBLOCK);
    const TestSettings settings;
    Kernel kernel;
    QuillonProcess quillon(kernel.options(), {}, {}, writer.number());
    kernel.wait_for<m::CCONNECTMESS>();
    const auto pool = find_object(kernel, "TaskPool::Task:StackBigDynamic");
    const auto fill_the_pipe = [&] {
        for (int i = 0; i < 1000; ++i) command(kernel, pool, "nonsense");
    };

    fill_the_pipe();
    std::string shown(1 << 20, '\0');
    shown.resize(static_cast<std::size_t>(::read(reader.number(), shown.data(), shown.size())));
    EXPECT_LT(count_of(shown, "UNKNOWN COMMAND"), 1000u);
    command(kernel, pool, "nonsense");
    shown.resize(static_cast<std::size_t>(::read(reader.number(), shown.data(), shown.size())));
    EXPECT_TRUE(std::regex_search(shown, std::regex("^\r\n[0-9]{4} lines were not shown\\.\r\n[^]*UNKNOWN COMMAND"))) << shown;

    fill_the_pipe();
    quillon.type("Q\n");
    EXPECT_EQ(quillon.exit_code(), 0);
    EXPECT_EQ(count_of(quillon.log(), "UNKNOWN COMMAND"), 2001u);
}
