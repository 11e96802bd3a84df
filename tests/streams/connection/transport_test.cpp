#include "streams/connection/transport.h"

#include <gtest/gtest.h>

#include <array>
#include <future>

#include "streams/connection/stream_header.h"
#include "streams/core/data_streams.h"
#include "streams/core/thread_pools.h"
#include "streams/tcpip/socket_acceptors.h"
#include "tests/support/loopback.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using ipc::TCONNECTRESULT;
using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;
using Lines = std::vector<std::string>;

namespace {

// Accepts one connection as a kernel does, and answers with its protocol version. If the version is 0, closes the connection
// instead.
struct Kernel final : dcsd_stream::CDCSD_STREAM {
    Loopback loopback;
    std::uint32_t version;
    std::uint32_t client_version = 0;
    Chain connection;
    std::future<void> done;

    explicit Kernel(std::uint32_t its_version) : version(its_version) {
        done = std::async(std::launch::async, [this] {
            dcsd_stream_imp::CDCSD_STREAM_IMP dispatcher;
            dispatcher.Register(dico_serviceid::STREAM_KERNEL_CLIENT, *this);
            dcsr_sockaccept_single::CDCSR_SOCKACCEPT_SINGLE(dispatcher).DispatchSockAccept(loopback.accept_stream());
        });
    }
    void Dispatch_Stream(Chain chain) override {
        client_version = t3datainputstream::TDATAINPUTSTREAM(chain->Top().input).Read_U32();
        if (version == 0) return;
        t3dataoutputstream_le::Write_U32(chain->Top().output, version);
        t3dataoutputstream_le::Write_U32(chain->Top().output, 17); // the beginning of a first frame, directly after the version
        chain->Top().output.Flush();
        connection = std::move(chain);
    }
    ipc::KernelConnection connect(bool compression) {
        auto result = ipc::connect_to_kernel({ipc::TTRANSPORT_KIND::IPC_TCPIP, "", "", loopback.port()}, compression, {}, "me");
        done.get();
        return result;
    }
    std::string name() const { return "TCP/IP {127.0.0.1:" + std::to_string(loopback.port()) + "} ()"; }
};

} // namespace

TEST(KernelConnection, OverTcpIp) {
    const TestSettings settings;
    for (const bool compression : {false, true}) {
        Kernel kernel(280);
        const auto connected = kernel.connect(compression);
        ASSERT_EQ(connected.result, TCONNECTRESULT::CROK);
        EXPECT_EQ(kernel.client_version, 280U);
        EXPECT_EQ(connected.chain->Description(), kernel.name() + (compression ? "|PACKED" : ""));
        EXPECT_EQ(t3datainputstream::TDATAINPUTSTREAM(connected.chain->Top().input).Read_U32(), 17U);
    }
}

TEST(KernelConnection, EachOfTwoNetworksHasItsPort) {
    const TestSettings settings;
    taskpool_pools::Create_Pools();
    const Loopback second;
    const std::int32_t unused_port = Loopback().port();
    auto opened = std::async(std::launch::async, [&] {
        return ipc::open_transport({ipc::TTRANSPORT_KIND::IPC_DUALTCPIP, "", "127.0.0.2", unused_port, second.port()});
    });
    const commsocket::TSOCKET channel = second.accept();
    std::array<std::uint8_t, 19> greeting{};
    ASSERT_TRUE(dico_commsock::Receive_Exact(channel, greeting));
    dico_commsock::Send_All(channel, std::array<std::uint8_t, 8>{1});
    EXPECT_EQ(opened.get()->Description(),
              "DualTCP/IP {127.0.0.1:" + std::to_string(unused_port) + ",127.0.0.2:" + std::to_string(second.port()) + "}");
}

TEST(KernelConnection, Failures) {
    const TestSettings settings;
    const WrittenLines written;

    const auto lines = [&] {
        Lines all = written.take();
        std::erase(all, "I PAD::TASK STARTED");
        return all;
    };
    Kernel newer(281);
    EXPECT_EQ(newer.connect(false).result, TCONNECTRESULT::CRINCOMPATIBLEVERSION);
    EXPECT_EQ(lines(), Lines{"I Connection to '" + newer.name() +
                             "' failed. Reason: Incompatible protocol version. Server protocol version is 281, client "
                             "protocol version is 280."});

    Kernel closing(0);
    EXPECT_EQ(closing.connect(false).result, TCONNECTRESULT::CRCONNECTERROR);

    const auto result = [](ipc::TTRANSPORT_KIND transport, std::int32_t port) {
        return ipc::connect_to_kernel({transport, "127.0.0.1", "127.0.0.2", port}, false, {}, "").result;
    };
    const std::int32_t unused_port = Loopback().port();
    EXPECT_EQ(result(ipc::TTRANSPORT_KIND::IPC_TCPIP, unused_port), TCONNECTRESULT::CRCONNECTERROR);
    EXPECT_EQ(result(ipc::TTRANSPORT_KIND::IPC_SHAREDMEMORY2, 1), TCONNECTRESULT::CRCONNECTERROR);
    EXPECT_EQ(lines(), Lines{});
    taskpool_pools::Create_Pools();
    EXPECT_EQ(result(ipc::TTRANSPORT_KIND::IPC_DUALTCPIP, unused_port), TCONNECTRESULT::CRCONNECTERROR);
    EXPECT_EQ(lines(), Lines{"E Connect error. Message = No channel connected."});
}
