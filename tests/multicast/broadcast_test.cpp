// The broadcast unit in the test's own process. It never closes its port, so this test must run after those that start the
// program.
#include "client/redundancy/broadcast.h"

#include <algorithm>
#include <mutex>

#include "client/connection/receive.h"
#include "messages/core/class_registry.h"
#include "messages/packages.h"
#include "process/diagnostics/debug_categories.h"
#include "tests/multicast/own_network.h"
#include "tests/support/eventually.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using namespace m::bcast;
using Texts = std::vector<std::string>;

namespace {

// Never destroyed, because the threads of the broadcast unit never end.
struct Received {
    std::mutex lock;
    std::vector<std::unique_ptr<m::CMESSAGE>> messages;
};
Received& received = *new Received;

template <class T>
T next() {
    std::unique_ptr<m::CMESSAGE> message;
    if (!eventually([&] {
            const std::scoped_lock guard(received.lock);
            if (received.messages.empty()) return false;
            message = std::move(received.messages.front());
            received.messages.erase(received.messages.begin());
            return true;
        })) {
        throw std::runtime_error("no datagram has come");
    }
    return dynamic_cast<T&>(*message);
}

using Broadcast = InOwnNetwork;

} // namespace

TEST_F(Broadcast, LeavesOutAnInterfaceThatIsMissingAndHearsItself) {
    const TestSettings settings(std::string(TestSettings::installation) + "IPAddr2=\"192.0.2.7\"\n");
    const WrittenLines lines;
    if (!messages::find_class("M.CMESSAGE")) messages::register_packages();
    broadcast::Start_Up();
    broadcast::Receive_Hook = [](const CBCMESSAGE& message) {
        const std::scoped_lock guard(received.lock);
        received.messages.push_back(messages::copy(message));
    };
    broadcast::Open();
    const auto failed = [](const std::string& unit, const std::string& what) {
        return "E " + unit + ":: CommSocket.Set_Socket_Option(" + what + ",192.0.2.7) failed.";
    };
    Texts written;
    eventually([&] {
        for (std::string& line : lines.take()) written.push_back(line);
        return written.size() >= 5;
    });
    written.resize(5);
    EXPECT_EQ(
        written,
        (Texts{failed("BroadcastR", "MulticastSocket,Add_Membership"), failed("Broadcast", "MulticastSocket,Add_Membership"),
               failed("Broadcast", "MulticastSocket,Drop_Membership"), failed("Broadcast", "MulticastSocket,Add_Membership"),
               failed("Broadcast", "ClientSocket,Multicast_If")}));

    debuginfo::Set_By_Pattern("DBG.BROADCAST", true, true);
    broadcast::SendBroadcast(CBCREQINFO{});
    written = lines.take();
    std::erase_if(written, [](const std::string& line) { return !line.starts_with("D Broadcast."); });
    const std::string to = "D Broadcast.SendBroadcast to interface ", sent = " OK. Message = M.BCAST.CBCREQINFO";
    EXPECT_EQ(written,
              (Texts{to + "192.0.2.7 CANCELLED - not Ready", to + "localhost [Routable]" + sent, to + "localhost" + sent}));
    const auto request = next<CBCREQINFO>();
    EXPECT_EQ(next<CBCREQINFO>().AddrText, "127.0.0.1");

    // The answers arrive in order, at the socket that has sent the request.
    broadcast::Answer_Request(request); // there is no information to send yet
    CBCINFO first, second;
    second.Name = "QUILLON";
    broadcast::Set_Info(first);
    broadcast::Set_Info(second);
    EXPECT_TRUE(first.StartTime > 0.0 && second.StartTime == first.StartTime);
    broadcast::Answer_Request(request);
    const auto answer = next<CBCINFO>();
    EXPECT_TRUE(answer.Name == "QUILLON" && answer.StartTime == first.StartTime);

    client::Answer_BC_Info_Request(request);
    EXPECT_EQ(next<CBCINFO>().Name, "QUILLON");
    broadcast::SendUnicast(second, "127.0.0.1", request.Port);
    EXPECT_EQ(next<CBCINFO>().Name, "QUILLON");
}
