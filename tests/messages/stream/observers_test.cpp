// Remote consoles that are connected to the console hub of the test's own process.
#include "messages/stream/observers.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "messages/messdc/classes.h"
#include "streams/connection/default_acceptors.h"
#include "streams/connection/listener.h"
#include "tests/kernel/remote_console.h"
#include "tests/support/eventually.h"
#include "tests/support/memory_pipe.h"
#include "tests/support/test_settings.h"
#include "values/nrcalendar/calendar.h"

using cono::Line_Kind;
using stand_in::RemoteConsole;

namespace {

struct Observers : testing::Test {
    Observers() {
        if (!messages::find_class("MESSDC.CDM")) messdc::register_classes();
        taskpool_pools::Create_Pools();
        nrcalendar::InitLocalTimeOffset();
        cono::Start_Up();
        dccono::Start_Up();
        cono::Init({.screen = false, .files = false});
        address.port = listener.Start_Listener(0).value();
    }
    // Waits until the jobs of all streams have ended, because they use the hub, which the next test replaces.
    ~Observers() override {
        EXPECT_TRUE(eventually([&] { return rti::executive::List_Registered() == objects; }));
    }

    const TestSettings settings;
    ipc::server::TLISTENER listener{default_dcsd_sockaccept::Register_Acceptors()};
    ipc::KernelAddress address;
    const rti::executive::TRTIPDESCR_ARR objects = (taskpool_pools::Create_Pools(), rti::executive::List_Registered());
};

// A transport that reports as many bytes in the network as the test has set.
struct Holding final : t3outputstream::CT3OUTPUTSTREAM {
    explicit Holding(CT3OUTPUTSTREAM& below) : next(below) {}
    void Write(std::span<const std::uint8_t> data) override { next.Write(data); }
    t3outputstream::Held Bytes_Held() const override { return {.sent = mebibytes << 20}; }
    CT3OUTPUTSTREAM& next;
    std::atomic<std::size_t> mebibytes = 0;
};

// Returns null when the console is refused.
memory_pipe::Chain start_console(memory_pipe::Chain process, memory_pipe::Chain peer) {
    if (!dccono::Start_Observable(std::move(process))) return nullptr;
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC start;
    put(start, std::uint32_t{3});
    messages::write_with_class(start, messdc::evv::CCONOSTART2{});
    peer->Top().output.Write(start.Data());
    return peer;
}

// Reads until this text has come. Returns false when the connection ends before.
bool gets(const memory_pipe::Chain& peer, std::string_view text) {
    for (std::string all; all.find(text) == std::string::npos;) {
        const auto block = peer->Top().input.Read();
        if (block.Data.empty()) return false;
        all.append(block.Data.begin(), block.Data.end());
    }
    return true;
}

} // namespace

TEST_F(Observers, GetWhatTheHubStillHoldsOnceAndThenEachPiece) {
    cono::SetBufferSize(10);
    for (const char* text : {"first", "second", "", "3rd"}) cono::Put_Line(text, Line_Kind::W);
    RemoteConsole console(address), mute(address);
    console.start();
    console.start();
    EXPECT_EQ(console.next().value().sequence, 2);
    EXPECT_EQ(console.next().value().text, "");
    EXPECT_EQ(console.next().value().text, "3rd");

    cono::Put("Kotolňa", Line_Kind::D, {.colour = cono::Palette::cyan});
    const cono::Line_Record piece = console.next().value();
    EXPECT_EQ(piece, (cono::Line_Record{5, piece.time, "Kotolňa", Line_Kind::D, 0xFFFF00, false}));
    EXPECT_NEAR(piece.time, nrcalendar::Clock(), 300);

    // Each console closes its sending direction, and then still gets the lines that are queued for it.
    for (RemoteConsole* const each : {&console, &mute}) {
        each->chain().Top().output.Close();
        EXPECT_EQ(each->next(), std::nullopt);
    }
}

TEST_F(Observers, MissNoLineWhenTheyComeAndGoWhileEightThreadsWrite) {
    constexpr int ahead = 5000; // how far the writers may be ahead of the consoles, so that none is cut off on a busy computer
    std::atomic<int> credit = 0;
    std::vector<std::jthread> writers;
    for (int i = 0; i < 8; ++i) {
        writers.emplace_back([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                if (--credit > 0) cono::Put_Line("a line of some length", Line_Kind::I);
                std::this_thread::yield();
            }
        });
    }
    cono::SetBufferSize(2000);
    cono::Put_Line("first", Line_Kind::I);
    RemoteConsole staying(address);
    staying.start();
    EXPECT_EQ(staying.next().value().sequence, 1);
    for (int round = 0; round < 10; ++round) {
        RemoteConsole passing(address, round % 2 == 1);
        credit = ahead;
        passing.start();
        ASSERT_TRUE(passing.next());
        const std::string mark = "mark " + std::to_string(round);
        cono::Put_Line(mark, Line_Kind::I);
        passing.read_until(mark); // throws when a line is missing or repeated
        staying.read_until(mark);
    }
}

TEST_F(Observers, HaveALimitForAllTogether) {
    cono::Put_Line("before", Line_Kind::I);
    std::vector<memory_pipe::Chain> peers;
    std::vector<Holding*> transports;
    constexpr std::size_t held[] = {13, 13, 15, 9, 14, 13, 12};
    while (peers.size() < std::size(held)) {
        auto [process, peer] = memory_pipe::connection();
        auto transport = std::make_unique<Holding>(process->Top().output);
        transports.push_back(transport.get());
        process->Push_Output(std::move(transport));
        peers.push_back(start_console(std::move(process), std::move(peer)));
        EXPECT_TRUE(gets(peers.back(), "before"));
    }
    for (std::size_t i = 0; i < std::size(held); ++i) transports[i]->mebibytes = held[i];
    for (const char* const line : {"too much", "after"}) cono::Put_Line(line, Line_Kind::I);
    std::vector<bool> got;
    for (const memory_pipe::Chain& peer : peers) got.push_back(gets(peer, "after"));
    EXPECT_EQ(got, (std::vector{true, true, false, true, false, true, true})) << "those that are furthest behind go";
}

TEST_F(Observers, AreTurnedAwayWhenThereAreTooMany) {
    cono::Put_Line("before", Line_Kind::I);
    std::vector<memory_pipe::Chain> peers;
    const auto start_one_more = [&] {
        auto [process, peer] = memory_pipe::connection();
        peers.push_back(start_console(std::move(process), std::move(peer)));
        return peers.back() != nullptr;
    };
    // Those that still wait for the busy hub count, too.
    cono::Lock();
    std::thread([&] {
        for (int i = 0; i < 65; ++i) EXPECT_EQ(start_one_more(), i < 64);
    }).join();
    cono::Unlock();
    peers.pop_back();
    for (const memory_pipe::Chain& peer : peers) EXPECT_TRUE(gets(peer, "before"));

    peers.erase(peers.begin());
    EXPECT_TRUE(eventually(start_one_more)) << "there is room again";
    EXPECT_TRUE(gets(peers.back(), "before"));
}
