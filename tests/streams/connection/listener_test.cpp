// New connections, from the listening socket to the receivers of raw streams.
#include "streams/connection/listener.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <future>
#include <thread>

#include <netinet/in.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include "platform/process_figures.h"
#include "streams/connection/raw_dispatcher.h"
#include "streams/connection/sites.h"
#include "streams/connection/socket_dispatcher.h"
#include "streams/core/thread_pools.h"
#include "tests/support/busy_pool.h"
#include "tests/support/eventually.h"
#include "tests/support/loopback.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using namespace std::chrono_literals;
using commsocket::TSOCKET;
using dico_serviceid::TSERVICEID;
using ipc::server::TLISTENER;
using Texts = std::vector<std::string>;

namespace {

constexpr TSERVICEID id(std::uint8_t first) { return {first, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 0xFF}; }
constexpr TSERVICEID greeted = id(0xA0), failing = id(0xA1), raw = id(0xA2), unknown = id(0xA3);

// A receiver that sends its own letter to the peer, so that the test sees which one was called.
struct Greeter final : dcsd_sockaccept::CDCSD_SOCKACCEPT, dcsd_rawstream_imp::CDCSR_RAWSTREAM {
    explicit Greeter(std::uint8_t own) : letter(own) {}
    void DispatchSockAccept(const TSOCKET& socket) override {
        if (letter == '!') throw errors::RANGE_ERROR("odd peer");
        dico_commsock::Send_All(socket, {&letter, 1});
    }
    void Receive_Stream(const std::shared_ptr<rawstream::CRAWSTREAM>& stream) override { stream->Write({&letter, 1}); }
    const std::uint8_t letter;
};

struct Services {
    Services() {
        sockets.Register(greeted, a);
        sockets.Register(greeted, b);
        sockets.Register(failing, raising);
        sockets.Register(raw, raw_acceptor);
        raw_streams.Register(greeted, a);
        raw_streams.Register(greeted, b);
    }
    Greeter a{'a'}, b{'b'}, raising{'!'};
    dcsd_rawstream_imp::CDCSD_RAWSTREAM_IMP raw_streams;
    dcsr_sockaccept_raw_single::CDCSR_SOCKACCEPT_RAW_SINGLE raw_acceptor{raw_streams};
    dcsd_sockaccept_imp::CDCSD_SOCKACCEPT_IMP sockets;
};

dcsd_sockaccept::CDCSD_SOCKACCEPT& services() {
    static auto& all = *new Services; // never destroyed, as jobs may still run when a test ends
    return all.sockets;
}

TSOCKET call(std::int32_t port) {
    TSOCKET socket;
    EXPECT_TRUE(dico_commsock::OpenAndConnectSocket("127.0.0.1", socket, port));
    return socket;
}

// Sends the service ids and further bytes, and returns everything that the other side sends before it closes the connection.
std::string answer_to(const TSOCKET& socket, const std::vector<TSERVICEID>& services, std::size_t further_bytes = 0) {
    for (const TSERVICEID& service : services) dico_commsock::Send_All(socket, service);
    dico_commsock::Send_All(socket, std::span(unknown).first(further_bytes));
    socket.Handle.shutdown(platform::ShutdownMode::SH_OUT);
    std::string answer;
    for (std::uint8_t byte = 0; dico_commsock::Receive_Exact(socket, {&byte, 1});) answer += static_cast<char>(byte);
    return answer;
}

// From now on every accept on this port fails.
void break_listening_socket(std::int32_t port) {
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int descriptor = std::stoi(entry.path().filename());
        sockaddr_in own{};
        socklen_t size = sizeof own;
        if (::getsockname(descriptor, reinterpret_cast<sockaddr*>(&own), &size) != 0) continue;
        if (own.sin_family == AF_INET && ntohs(own.sin_port) == port && own.sin_addr.s_addr == 0) {
            ::shutdown(descriptor, SHUT_RDWR);
            return;
        }
    }
    FAIL() << "nobody listens";
}

std::string listener_says(const std::string& text) { return "E IPC.SERVER.ListenTcpIPClients_Tsk: " + text; }

struct Listener : testing::Test {
    Listener() { taskpool_pools::Create_Pools(); }

    Texts wait_for_lines(std::size_t count) const {
        Texts all;
        eventually([&] {
            for (std::string& line : lines.take()) all.push_back(std::move(line));
            return all.size() >= count;
        });
        return all;
    }

    const WrittenLines lines;
};

} // namespace

TEST_F(Listener, HandsEachCallerToItsServiceWhileAnotherSaysNothing) {
    TLISTENER listener(services());
    const std::int32_t port = listener.Start_Listener(0).value();
    const TSOCKET silent = call(port);

    const auto says = [](const std::string& place, const std::string& text) {
        return "E dcsd_sockaccept_imp:" + place + " (DCSD_SockAccept_Imp.DispatchSockAccept):: " + text + " [127.0.0.1]";
    };
    const std::string closing = says("53", "Closing socket.");
    const struct {
        std::vector<TSERVICEID> services;
        std::size_t further_bytes;
        std::string answer;
        Texts lines;
    } cases[] = {
        {{greeted}, 0, "b", {}},
        {{}, 10, "", {says("40", "Socket disconnected unexpectedly!"), closing}},
        {{unknown}, 0, "", {says("48", "Unknown ServiceId {A30102030405060708090A0B0C0D0EFF}"), closing}},
        {{failing}, 0, "", {"E Connection from 127.0.0.1 has failed. Message = RANGE_ERROR odd peer"}},
        {{raw, greeted}, 0, "ab", {}},
        {{raw, unknown}, 0, "", {}},
        {{raw}, 10, "", {"E dcsd_rawstream_imp:39 (DCSD_RawStream_Imp.DispatchStream):: Stream disconnected unexpectedly!"}},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(answer_to(call(port), one.services, one.further_bytes), one.answer);
        EXPECT_EQ(wait_for_lines(one.lines.size()), one.lines);
    }

    listener.Stop_Listener();
    EXPECT_EQ(answer_to(silent, {greeted}), "b");
    EXPECT_EQ(lines.take(), Texts{});
}

TEST_F(Listener, ComesBackOnItsPortAfterThreeFailures) {
    TLISTENER listener(services(), 1ms);
    const std::int32_t port = listener.Start_Listener(0).value();
    for (int round = 0; round < 2; ++round) {
        break_listening_socket(port);
        EXPECT_EQ(wait_for_lines(6), (Texts{listener_says("WaitForClient error 1"), listener_says("WaitForClient error 2"),
                                            listener_says("WaitForClient error 3"), listener_says("CloseSocketCon"),
                                            listener_says("CreateListenSocket"), listener_says("CreateListenSocket OK")}));
    }
    EXPECT_EQ(answer_to(call(port), {greeted}), "b");
}

TEST_F(Listener, EndsTheProcessWhenItsPortIsLost) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto lose_port = [] {
        static std::promise<void> taken;
        static std::shared_future<void> is_taken = taken.get_future();
        cono::set_line_writer([](std::string_view text, cono::Line_Kind, bool, bool, const cono::LineOptions&) noexcept {
            is_taken.wait();
            if (text.ends_with("error relistening")) std::fputs("again ", stderr);
            if (text.ends_with("exit process")) std::fputs("end", stderr);
        });
        TLISTENER listener(services(), 1ms);
        const std::int32_t port = listener.Start_Listener(0).value();
        break_listening_socket(port);
        TSOCKET other;
        dico_commsock::CreateListenSocket(other, port).value();
        taken.set_value();
        std::this_thread::sleep_for(60s);
    };
    EXPECT_EXIT(lose_port(), testing::ExitedWithCode(1), "^(again ){10}end$");
}

TEST_F(Listener, OutlastsALackOfDescriptors) {
    TLISTENER listener(services(), 1ms);
    const std::int32_t port = listener.Start_Listener(0).value();
    EXPECT_EQ(answer_to(call(port), {greeted}), "b"); // the sanitizers open files at the first use of a class
    TSOCKET first, second;
    ASSERT_TRUE(commsocket::OpenSocketCon(first) && commsocket::OpenSocketCon(second));

    rlimit usual{};
    ::getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit none{0, usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &none);
    for (TSOCKET* const socket : {&first, &second}) { // the first uses the descriptor that the waiting accept has
        socket->Handle.connect({commsocket::Resolve_Address("127.0.0.1"), static_cast<std::uint16_t>(port)});
    }
    const Texts written = wait_for_lines(40);
    ::setrlimit(RLIMIT_NOFILE, &usual);

    EXPECT_EQ(std::ranges::count(written, listener_says("WaitForClient error 0")), std::ssize(written));
    EXPECT_EQ(answer_to(second, {greeted}), "b");
}

TEST_F(Listener, LeavesTheLastDescriptorsToTheProcess) {
    TLISTENER listener(services());
    const std::int32_t port = listener.Start_Listener(0).value();
    EXPECT_EQ(answer_to(call(port), {greeted}), "b");

    rlimit usual{};
    ::getrlimit(RLIMIT_NOFILE, &usual);
    const rlimit few{200, usual.rlim_max};
    ::setrlimit(RLIMIT_NOFILE, &few);
    std::vector<TSOCKET> silent;
    const auto descriptors = [] { return platform::descriptor_count(platform::own_id()); };
    while (answer_to(call(port), {greeted}) == "b" && descriptors() < 190) silent.push_back(call(port));
    EXPECT_LT(descriptors(), 160u);
    EXPECT_GT(descriptors(), 140u);
    silent.clear();
    EXPECT_TRUE(eventually([&] { return answer_to(call(port), {greeted}) == "b"; }));
    ::setrlimit(RLIMIT_NOFILE, &usual);
}

TEST_F(Listener, LeavesTheLastThreadsToTheProcess) {
    TLISTENER listener(services());
    const std::int32_t port = listener.Start_Listener(0).value();
    {
        const BusyPool busy;
        EXPECT_EQ(answer_to(call(port), {greeted}), "");
    }
    EXPECT_EQ(answer_to(call(port), {greeted}), "b");
}

TEST_F(Listener, LetsTheSystemWatchForCallersThatHaveVanished) {
    struct Taker final : dcsd_sockaccept::CDCSD_SOCKACCEPT {
        void DispatchSockAccept(const TSOCKET& socket) override { taken.set_value(socket); }
        std::promise<TSOCKET> taken;
    };
    static auto& taker = *new Taker; // never destroyed, as the job may still run when the test ends
    TLISTENER listener(taker);
    const TSOCKET caller = call(listener.Start_Listener(0).value());
    commsocket::TOPTION option{.Name = commsocket::TOPTIONNAME::KEEP_ALIVE};
    EXPECT_TRUE(Get_Socket_Option(taker.taken.get_future().get(), commsocket::TSOCKETLEVEL::SOCKET_LEVEL, option));
    EXPECT_TRUE(option.Enabled);
}

TEST_F(Listener, SitesShareTheirListeners) {
    const TestSettings settings;
    dicosite::TDCSITE table;
    const auto port_for = [&](std::int32_t port) { return table.Start_Site(port, services()).value_or(dicosite::Site{}).Port; };

    const std::int32_t chosen = port_for(0);
    EXPECT_EQ(answer_to(call(chosen), {greeted}), "b");
    EXPECT_EQ(port_for(0), chosen);

    std::optional<Loopback> other(std::in_place);
    const std::int32_t fixed = other->port();
    for (const std::int32_t impossible : {fixed, -1, 70000}) EXPECT_FALSE(table.Start_Site(impossible, services()));
    other.reset();
    EXPECT_EQ(port_for(fixed), fixed);
    EXPECT_EQ(port_for(fixed), fixed);
    EXPECT_EQ(answer_to(call(fixed), {greeted}), "b");
}
