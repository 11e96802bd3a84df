#include <algorithm>
#include <array>
#include <cmath>
#include <future>
#include <thread>
#include <vector>

#include "client/connection/kernel_stream.h"
#include "client/connection/reconnect.h"
#include "client/connection/watchdog.h"
#include "client/redundancy/redundancy.h"
#include "foundation/text/letters/encodings.h"
#include "messages/m/control.h"
#include "messages/m/roots.h"
#include "process/arguments/parsing.h"
#include "process/diagnostics/debug_categories.h"
#include "tests/client/connection/connection_run.h"
#include "values/nrcalendar/calendar.h"

using client::TCONNECTIONSTATE;
using ipc::TCONNECTRESULT;
using stand_in::Kernel;

namespace {

class Connection : public ConnectionRun {};

m::CANSCONNECT with_startup_data() {
    m::CANSCONNECT answer = stand_in::accepting();
    answer.info.text_encoding = enumeration::code(charencoding::ENCODING::WINDOWS_1251);
    answer.info.application_data =
        R"(<app><TimeZone useServerTimeZone="TRUE" timeZoneOffset="-3600" summerTimeOffset="0"/></app>)";
    answer.info.properties = "cmdlinearg.b=/E-TEST.CATEGORY\r\nCmdLineArg.a = /ETEST.CATEGORY\r\nother=/P:1";
    return answer;
}

} // namespace

TEST_F(Connection, TellsWhoItIsAndTakesWhatTheKernelGives) {
    const std::int32_t category = debuginfo::Register("TEST.CATEGORY");
    Kernel kernel({.connect = with_startup_data()});
    ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);

    const auto request = kernel.wait_for<m::CCONNECTMESS>();
    EXPECT_EQ(request->client_name, "SELF");
    EXPECT_EQ(request->header.priority, 15U);
    EXPECT_EQ(request->watchdog_period, 60);
    EXPECT_EQ(request->console, 1);
    EXPECT_NE(settings.text().find("Console=1\n"), std::string::npos) << "where people can change it";
    EXPECT_TRUE(request->client_information.starts_with("{\"host_name\":\"")) << request->client_information;
    EXPECT_NE(request->client_information.find(R"(,"norda_version":"Norda V12.00.060  (A190308060-05) [s280] - RELEASE",)"),
              std::string::npos);

    settle(kernel);
    EXPECT_EQ(client::Connection_Id(0), 12U);
    EXPECT_EQ(client::Client_Index(0), 1012U);
    EXPECT_EQ(client::Client_Process_Name(0), "SELF.QLN");
    EXPECT_EQ(arguments::Application_Name.get(), "Sample");
    EXPECT_EQ(charencoding::Default_Encoding(), charencoding::ENCODING::WINDOWS_1251);
    EXPECT_FALSE(debuginfo::Is_On(category)) << "the properties come in the order of their names";
    EXPECT_NE(arguments::Server_Port, 1);
    EXPECT_TRUE(wrote("I Timezone offset is set to '-3600'"));
    EXPECT_EQ(nrcalendar::Local_Offset(), -3600);

    m::CANSCONNECT forged = stand_in::accepting();
    forged.info.client_id = 99;
    kernel.send_from(31, forged);
    settle(kernel);
    EXPECT_EQ(client::Connection_Id(0), 12U);
    EXPECT_TRUE(wrote("E M.CANSCONNECT from another process ignored. UserId = 31"));
}

TEST_F(Connection, TakesTheKernelsTimeUnlessItKeepsItsOwn) {
    const auto hours_ahead = [] { return std::lround((nrcalendar::Clock() - nrcalendar::Raw_Clock()) / 3600); };
    for (const bool own_time : {false, true}) {
        if (own_time) argset::Parse_Argument("/CT", false);
        m::CANSCONNECT answer = stand_in::accepting();
        answer.info.server_time = nrcalendar::Raw_Clock() + 5 * 3600;
        Kernel kernel({.connect = answer});
        ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);
        kernel.wait_for<m::CCONNECTMESS>();
        settle(kernel);
        EXPECT_EQ(hours_ahead(), own_time ? 0 : 5);

        m::WD sign_of_life;
        sign_of_life.time = nrcalendar::Raw_Clock() - 7 * 3600;
        kernel.send(sign_of_life);
        settle(kernel);
        EXPECT_EQ(hours_ahead(), own_time ? 0 : -7);
        client::Disconnect(0, client::Farewell::send);
        nrcalendar::Set_Clock(nrcalendar::Raw_Clock());
    }
    arguments::Take_Server_Time = true;
}

TEST_F(Connection, TakesNothingFromARefusal) {
    m::CANSCONNECT refusal = stand_in::accepting();
    refusal.info.outcome = 8;
    refusal.info.reason = result_codes::TANSCONNECTRESULT::ACRALREADYRUNNING;
    refusal.info.process_name = krvu::sbutf8::BOUNDED_32("Refused");
    Kernel kernel({.connect = refusal});
    ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    settle(kernel);
    EXPECT_TRUE(wrote("E Connect error "));
    EXPECT_EQ(client::Connection_Id(0), 0U);
    EXPECT_NE(arguments::Application_Name.get(), "Refused");
}

TEST_F(Connection, SendsToTheKernelAndThroughIt) {
    m::CUSERMESS message;
    client::Send_Message(message);
    EXPECT_EQ(client::Send_Addressed(message, {7}), 0U) << "not connected";

    Kernel kernel;
    ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    settle(kernel);
    client::Send_Message(message, {.priority = 3});
    auto received = kernel.wait_for<m::CUSERMESS>();
    EXPECT_EQ(received->header.clientId, 12U);
    EXPECT_EQ(received->header.priority, 3U);

    client::Send_Addressed(message, {.transaction_id = 5}, {.sender_id = 9});
    received = kernel.wait_for<m::CUSERMESS>();
    EXPECT_EQ(received->header.clientId, 9U);
    EXPECT_EQ(received->TID, 5);

    const std::size_t length = client::Send_Addressed(message, {.id = 7, .name = "peer", .transaction_id = 6});
    const auto envelope = kernel.wait_for<m::CPACKEDMESS>();
    EXPECT_EQ(envelope->packed.size(), length);
    EXPECT_EQ(envelope->destination_id, 7U);
    EXPECT_EQ(envelope->destination_name, "peer");
    EXPECT_EQ(envelope->TID, 6);
    EXPECT_EQ(envelope->header.clientId, 12U);

    const client::AnswersBy another_connection(slot.connectionSqId + 1);
    EXPECT_EQ(client::Send_Addressed(message, {7}, {.is_answer = true}), 0U);
    client::Send_Message(message, {.priority = 4, .is_answer = true});
    client::Send_Message(message, {.priority = 5});
    EXPECT_EQ(kernel.wait_for<m::CUSERMESS>()->header.priority, 5U);
}

TEST_F(Connection, LeavesBlocksInTheNetworkWhileProcessingIsBehind) {
    struct SlowDisk : runnableaction::CRUNNABLEACTION {
        std::promise<void> begun, may_end;
        void Run() override {
            begun.set_value();
            may_end.get_future().wait();
        }
    };
    Kernel kernel;
    ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    const auto disk = std::make_shared<SlowDisk>();
    const auto begun = disk->begun.get_future();
    client::Post_Runnable_Action(disk);
    begun.wait();

    auto block = message<m::CUNIVERSALMESSAGE>(5);
    block->first_text.assign(100'000, 'x');
    for (int count = 0; count < 200; ++count) kernel.send(*block);
    // The first 4 MB are received at full speed. After that, the process receives more slowly, but does not stop.
    while (client::Message_Queue().Count() < 43) std::this_thread::yield();
    const auto start = std::chrono::steady_clock::now();
    const std::int32_t before = client::Message_Queue().Count();
    while (client::Message_Queue().Count() < std::min(before + 3, 200))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(200));
    disk->may_end.set_value();
    settle(kernel);
}

// A message is written after the lock of the connection slot has been released, so the connection may end in between.
TEST_F(Connection, KeepsTheOrderOfEachSenderUpToItsEnd) {
    using stand_in::Way;
    constexpr std::uint32_t senders = 4, most = 20'000;
    for (const Way way : {Way::tcpip, Way::dual, Way::shared_memory}) {
        for (const bool is_cut : {true, false}) {
            SCOPED_TRACE(std::string(enumeration::image(way)) + (is_cut ? ", cut" : ", disconnected"));
            std::array<std::atomic<std::uint32_t>, senders> arrived = {};
            Kernel kernel({}, "127.0.0.1", 0, [&](const m::CMESSAGE& message) {
                if (!dynamic_cast<const m::CUSERMESS*>(&message)) return;
                EXPECT_EQ(message.header.dsTransId.word_2, arrived.at(message.header.dsTransId.word_1)++);
            });
            const ipc::KernelAddress address = kernel.open(way).address();
            arguments::Server_Port = address.port;
            ASSERT_EQ(client::Connect_Kernel({"QLN", false, 60}, {address.host1, address.host2}, {address.transport, false}),
                      TCONNECTRESULT::CROK);
            kernel.wait_for<m::CCONNECTMESS>();
            settle(kernel);

            std::vector<std::jthread> threads;
            for (std::uint32_t sender = 0; sender < senders; ++sender) {
                threads.emplace_back([sender](const std::stop_token& stop) {
                    for (std::uint32_t number = 0; number < most && !stop.stop_requested(); ++number) {
                        m::CUSERMESS message;
                        message.header.dsTransId = {sender, number};
                        client::Send_Addressed(message, {.id = number % 2}); // in turn to the kernel and through it
                    }
                });
            }
            while (!std::ranges::all_of(arrived, [](const auto& count) { return count >= 200; }))
                kernel.wait_for<m::CUSERMESS>();
            if (is_cut) {
                arguments::Offline_Allowed = true;
                kernel.set_answers({.takes_connections = false});
                kernel.cut();
            }
            client::Disconnect(0, client::Farewell::send);
            EXPECT_TRUE(kernel.wait_for_end());
        }
    }
}

// The test calls `Tick` itself, so the watchdog's thread is stopped first.
TEST_F(Connection, IsWatched) {
    Kernel kernel({.connect = std::nullopt});
    arguments::Watchdog_Period = 2;
    ASSERT_EQ(connect(kernel), TCONNECTRESULT::CROK);
    kernel.wait_for<m::CCONNECTMESS>();
    client::Stop_Tasks();

    client::Watchdog watchdog(0);
    for (int tick = 0; tick < 5; ++tick) watchdog.Tick();
    EXPECT_FALSE(kernel.next<m::WD>()) << "the kernel has not answered yet";
    slot.ClientId = 12;
    std::string signs;
    for (int tick = 0; tick < 7; ++tick) {
        watchdog.Tick();
        m::CTRANSABORT mark;
        client::Send_Message(mark);
        kernel.wait_for<m::CTRANSABORT>();
        const auto sign_of_life = kernel.next<m::WD>();
        signs += sign_of_life ? 'x' : '.';
        EXPECT_EQ(kernel.next<m::CCLIENTINFO>() != nullptr, sign_of_life != nullptr);
    }
    EXPECT_EQ(signs, "x..x..x");

    // The connection to a silent kernel is given up. Every eleventh tick then tries to connect again.
    arguments::Offline_Allowed = true;
    slot.Stream->Set_Last_Receive_Tick(client::receive_tick() - 4001);
    watchdog.Tick();
    EXPECT_EQ(slot.State, TCONNECTIONSTATE::WAITINGFORRECONNECT);
    client::Init_Queue_Once();
    for (int tick = 0; tick < 10; ++tick) watchdog.Tick();
    EXPECT_EQ(slot.State, TCONNECTIONSTATE::WAITINGFORRECONNECT);
    watchdog.Tick();
    EXPECT_EQ(slot.State, TCONNECTIONSTATE::CONNECTED);
    EXPECT_EQ(kernel.wait_for<m::CCONNECTMESS>()->header.clientId, 12U);
}

TEST_F(Connection, FollowsTheHotKernelOfAGroup) {
    m::CANSCONNECT standby = stand_in::accepting();
    standby.info.redundancy_state = mess32::TRDSTATE::RS_SBS;
    standby.info.server_address = commsocket::Resolve_Address("127.0.0.2");
    Kernel first({.connect = standby});
    Kernel second({.takes_connections = false}, "127.0.0.2", first.port());

    struct List final : client::Redundancy {
        std::optional<Member> Get_Server(std::int32_t number) const override {
            if (number < 1 || number > 2) return std::nullopt;
            return Member{"K" + std::to_string(number), {"127.0.0." + std::to_string(number), ""}};
        }
        std::int32_t Find_Index_By_Address(std::uint32_t address) const override {
            return address == commsocket::Resolve_Address("127.0.0.2") ? 2 : 0;
        }
        std::string Find_Name_By_Address(std::uint32_t) const override { return "K2"; }
        void ReconnectToKernel_CALLBACK() override { ++reconnections; }
        std::atomic<int> reconnections = 0;
    };
    static List list;
    client::set_redundancy(list);
    arguments::Redundancy_Group = "G";
    arguments::Group_Multicast = false;

    arguments::Server_Port = first.port();
    ASSERT_EQ(client::Connect("QLN", false, true), TCONNECTRESULT::CROK);
    arguments::Offline_Allowed = false; // as in the program: the end of a connection that was left must not end the process
    // The second kernel refuses. So the process goes on through its list until it comes to the first kernel again, which names
    // the second one again.
    first.wait_for<m::CDISCONNECT>();
    first.wait_for<m::CCONNECTMESS>();
    first.wait_for<m::CCONNECTMESS>();
    m::CANSCONNECT hot = stand_in::accepting();
    hot.info.client_id = 21;
    second.set_answers({.connect = hot});
    second.wait_for<m::CCONNECTMESS>();
    settle(second);
    EXPECT_EQ(client::Connection_Id(0), 21U);
    {
        const synchro::Guard guard(slot.Lock);
        EXPECT_EQ(slot.KernelName, "K2");
        EXPECT_EQ(slot.Server1, "127.0.0.2");
    }
    EXPECT_GE(list.reconnections, 2);
    EXPECT_TRUE(first.wait_for_end());
}
