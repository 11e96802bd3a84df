#include "tests/kernel/kernel.h"

#include <gtest/gtest.h>

#include "messages/m/control.h"
#include "messages/m/roots.h"
#include "streams/connection/transport.h"
#include "tests/messages/stream/side.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace stand_in {
namespace {

using dcsp_stream_queuedmsg::Side;
using Names = std::vector<std::string>;

// Connects to the kernel as a process does, but does not wait for the answer.
class Process {
public:
    explicit Process(const Kernel& kernel, bool compression = false, const std::string& address = "127.0.0.1") {
        const ipc::KernelAddress place{ipc::TTRANSPORT_KIND::IPC_TCPIP, address, "", kernel.port()};
        ipc::KernelConnection connected = ipc::connect_to_kernel(place, compression, {}, "process");
        result = connected.result;
        if (!connected.chain) return;
        side_ = std::make_unique<Side>(std::move(connected.chain), "process");
        side_->start();
        m::CCONNECTMESS request;
        request.watchdog_period = 1;
        side_->stream->Send(request);
    }
    ~Process() {
        if (side_) wait_for_end();
    }
    Process(const Process&) = delete;
    Process& operator=(const Process&) = delete;

    void wait_for_messages(std::uint64_t count) const {
        while (side_->stream->Messages_Received() < count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    // Closes the connection and returns all messages that have come, in the order of their arrival.
    std::vector<std::unique_ptr<m::CMESSAGE>> wait_for_end() {
        side_->stream->Send_End();
        side_->end();
        const auto side = std::move(side_);
        return std::move(side->messages);
    }

    ipc::TCONNECTRESULT result{};

private:
    std::unique_ptr<Side> side_;
};

struct StandInKernel : testing::Test {
    const TestSettings settings;
    const WrittenLines written;
};

TEST_F(StandInKernel, Sends) {
    for (const bool compression : {false, true}) {
        Kernel kernel;
        Process process(kernel, compression);
        ASSERT_EQ(process.result, ipc::TCONNECTRESULT::CROK);
        EXPECT_EQ(kernel.wait_for<m::CCONNECTMESS>()->watchdog_period, 1);

        m::o::NV value;
        kernel.send_value(value, 7, 9);
        m::CUSERMESS from_other;
        from_other.TID = 4;
        kernel.send_from(31, from_other);
        const std::uint8_t unknown_kind[] = {6, 0, 0, 0};
        kernel.send_bytes(unknown_kind);
        kernel.close();

        const auto got = process.wait_for_end();
        ASSERT_EQ(got.size(), 3U) << "the bytes came behind the messages, in place of a frame";
        EXPECT_EQ(dynamic_cast<const m::CANSCONNECT&>(*got[0]).info.client_id, accepting().info.client_id);
        EXPECT_GT(dynamic_cast<const m::CANSCONNECT&>(*got[0]).info.server_time, 0.0);
        EXPECT_EQ(dynamic_cast<const m::o::NV&>(*got[1]).idClient, 9U);
        EXPECT_EQ(dynamic_cast<const m::CPACKEDMESS&>(*got[2]).TID, 4);
        EXPECT_EQ(got[2]->header.clientId, 31U);
        EXPECT_TRUE(kernel.wait_for_end());
    }
}

TEST_F(StandInKernel, TakesOneConnectionAfterTheOther) {
    Kernel kernel({.protocol_version = 281});
    EXPECT_EQ(Process(kernel).result, ipc::TCONNECTRESULT::CRINCOMPATIBLEVERSION);
    kernel.set_answers({.takes_connections = false});
    EXPECT_EQ(Process(kernel).result, ipc::TCONNECTRESULT::CRCONNECTERROR);

    kernel.set_answers({.connect = std::nullopt});
    Process first(kernel);
    kernel.wait_for<m::CCONNECTMESS>();
    EXPECT_TRUE(first.wait_for_end().empty());
    EXPECT_TRUE(kernel.wait_for_end());

    kernel.set_answers({});
    Process second(kernel);
    second.wait_for_messages(2);
    EXPECT_NE(dynamic_cast<const m::WD&>(*second.wait_for_end().at(1)).time, 0.0);

    const Kernel neighbour({}, "127.0.0.2", kernel.port());
    EXPECT_EQ(Process(neighbour, false, "127.0.0.2").result, ipc::TCONNECTRESULT::CROK);
}

} // namespace
} // namespace stand_in
