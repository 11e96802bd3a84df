// Both sides of the dual stream, over two simulated networks that freeze and break.
#include <gtest/gtest.h>
#include <unistd.h>

#include <atomic>
#include <future>
#include <random>

#include "platform/process_figures.h"
#include "tests/support/dual_site.h"
#include "tests/support/loopback.h"
#include "tests/support/relay.h"

namespace t3iostream_dualtcpip {
namespace {

struct TwoNetworks {
    Site site;
    Relay a{site.port()};
    Relay b{site.port()};
    Chain client;
    Chain server;

    explicit TwoNetworks(const Times& times, TCHANNELID preferred = CHANNEL_A)
        : site(times), client(connect(a.port(), b.port(), preferred, times)), server(site.next_stream()) {
        EXPECT_TRUE(both_are_up());
    }

    bool both_are_up() const { return channels_become(client, true, true) && channels_become(server, true, true); }

    // Sends a payload in each direction, and returns whether both went through this relay.
    bool carries(const Relay& relay) const {
        const std::string text(30'000, 'x');
        const std::size_t before = relay.bytes_passed();
        write(client, text);
        write(server, text);
        EXPECT_EQ(read(server), text);
        EXPECT_EQ(read(client), text);
        return relay.bytes_passed() >= before + 2 * text.size();
    }
};

// Stops all watchdogs while the object exists.
class WatchdogsHeld {
public:
    WatchdogsHeld() {
        auto action = std::make_unique<Waiting>();
        action->released = release_.get_future();
        const auto begun = action->begun.get_future();
        periodic_actions::Add(std::move(action));
        begun.wait();
    }

private:
    struct Waiting final : periodic_actions::CPACTION {
        std::promise<void> begun;
        std::future<void> released;
        bool Execute() override {
            begun.set_value();
            released.wait();
            return true;
        }
    };
    std::promise<void> release_;
};

// The payload with this number. Most payloads are small, and every sixteenth has the maximum size.
std::string numbered(std::uint32_t number) {
    std::string text = std::to_string(number) + ";";
    text.resize(number % 16 == 0 ? largest_payload : text.size() + number * 37 % 2'000, static_cast<char>(number));
    return text;
}

// Sends numbered payloads in one direction, from the construction until `finish`.
class Traffic {
public:
    Traffic(const Chain& from, const Chain& to)
        : reader_([this, &to] {
              for (std::string text; (text = read(to)) != "done"; ++arrived_) ASSERT_EQ(text, numbered(arrived_));
          }),
          writer_([this, &from](const std::stop_token& stop) {
              while (!stop.stop_requested()) {
                  if (written_ - arrived_ < 200) {
                      write(from, numbered(written_++));
                  } else {
                      std::this_thread::sleep_for(1ms);
                  }
              }
              write(from, "done");
          }) {}

    // Whether payloads that are written from now on arrive.
    bool flows() const {
        const std::uint32_t written = written_;
        return eventually([&] { return arrived_ > written; });
    }

    void finish() {
        writer_ = {};
        reader_.join();
        EXPECT_EQ(arrived_, written_);
    }

private:
    std::atomic<std::uint32_t> written_ = 0;
    std::atomic<std::uint32_t> arrived_ = 0;
    std::jthread reader_;
    std::jthread writer_;
};

} // namespace

TEST_F(DualStream, TrafficLeavesASilentNetworkAndReturnsToThePreferredOne) {
    TwoNetworks networks(lively, CHANNEL_B);
    EXPECT_TRUE(eventually([&] { return networks.carries(networks.b); }));
    networks.b.freeze();
    EXPECT_TRUE(networks.carries(networks.a));
    EXPECT_EQ(input_of(networks.client).Channels_Up(), (PerChannel<bool>{true, true})) << "silent, but not lost";
    networks.b.restore();
    for (int i = 0; i < 3; ++i) { // the first payload may be an old one that was frozen
        EXPECT_TRUE(eventually([&] { return networks.carries(networks.b); }));
    }

    networks.a.cut();
    networks.b.cut();
    EXPECT_EQ(read(networks.client), "end");
    EXPECT_EQ(read(networks.server), "end");
}

TEST_F(DualStream, FirstNetworkAcceptsAndSaysNothing) {
    Site site(patient);
    Relay a(site.port());
    a.freeze();
    Times times = patient;
    times.head_start = 200ms;
    times.answer = 1s;
    times.retry = 10ms;
    const Chain client = connect(a.port(), site.port(), CHANNEL_A, times);
    write(client, "over the second");
    EXPECT_EQ(read(site.next_stream()), "over the second");
}

TEST_F(DualStream, ClosingEndsAHandshakeThatWaits) {
    Site site(patient);
    const Loopback silent;
    Times times = patient;
    times.retry = 1ms;
    auto started = std::async([&] { return connect(site.port(), silent.port(), CHANNEL_A, times); });
    // The second channel may be the first one that tries to register.
    std::optional<Wire> b;
    while (b.emplace(silent.accept()).receive(19).back() != '\1') b.reset();
    started.get().reset();
    b->receive(8);
    EXPECT_EQ(b->receive(), "end");
}

TEST_F(DualStream, AttachingWhileTheStreamCloses) {
    Site site(patient);
    for (int round = 0; round < 1'000; ++round) {
        const Wire a(site, "\0\1\0"s);
        const std::string key = a.receive(8);
        Chain chain = site.next_stream();
        const Wire b(site, "\1\1\1"s + key);
        std::this_thread::sleep_for(std::chrono::microseconds(round % 100 * 3));
        chain.reset();
        const std::string answer = b.receive();
        ASSERT_TRUE(answer == "\0"s || answer == "\1") << round;
        ASSERT_EQ(b.receive(), "end") << round;
        ASSERT_EQ(a.receive(), "end") << round;
    }
    const Chain client = connect(site.port(), site.port(), CHANNEL_ANY, patient);
    write(client, "still served");
    EXPECT_EQ(read(site.next_stream()), "still served");
}

TEST_F(DualStream, ClosingWithOnePathFrozenLeavesNothingBehind) {
    const auto descriptors = [] { return platform::descriptor_count(getpid()); };
    Times times = lively;
    times.silence = 1h;
    times.shutdown = 2s;
    times.head_start = 200ms;
    for (const TCHANNELID frozen : both_channels) {
        TwoNetworks networks(times);
        EXPECT_TRUE(eventually([&] { return networks.carries(networks.a); }));
        const std::uint32_t connected = descriptors();
        const std::string text(largest_payload, 'x');
        {
            const WatchdogsHeld until_it_has_closed;
            (frozen == CHANNEL_A ? networks.a : networks.b).freeze();
            for (int i = 0; i < 500; ++i) write(networks.client, text); // more than the sockets can hold
            networks.client.reset();
        }

        int arrived = 0;
        while (read(networks.server) == text) ++arrived;
        EXPECT_EQ(arrived, frozen == CHANNEL_A ? 0 : 500);
        networks.server.reset();
        EXPECT_TRUE(eventually([] { return living_streams().empty(); }));
        EXPECT_TRUE(eventually([&] { return descriptors() == connected - 6; })) << "all but the frozen relay's two";
        EXPECT_TRUE(has_line("I DualTCPIP::TWD_Task [ch =CHANNEL_" + std::string(frozen == CHANNEL_A ? "A" : "B") +
                             "] timeout exceeded 60s. Calling ShutdownSocketCon."));
    }
    const std::uint32_t threads = platform::thread_count(getpid());
    const TwoNetworks again(lively);
    EXPECT_LE(platform::thread_count(getpid()), threads + 9) << "the relays' and the site's: the jobs have found idle ones";
}

TEST_F(DualStream, NumberedDataSurviveRandomFaultsOfOnePathAtATime) {
    const unsigned seed = std::random_device()();
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    for (const TCHANNELID preferred : {CHANNEL_A, CHANNEL_ANY}) {
        TwoNetworks networks(lively, preferred);
        Traffic there(networks.client, networks.server), back(networks.server, networks.client);
        for (int round = 0; round < 25 && !HasFailure(); ++round) {
            const TCHANNELID channel = both_channels.at(random() % 2);
            Relay& relay = channel == CHANNEL_A ? networks.a : networks.b;
            // The faults are: 0, a cut; 1, a short freeze and then a cut; 2, a freeze until the other path has taken over, and
            // then a cut; 3, only such a freeze.
            const auto fault = random() % 4;
            if (fault != 0) {
                relay.freeze();
                EXPECT_TRUE(fault == 1 || (there.flows() && back.flows())) << round;
                std::this_thread::sleep_for(std::chrono::milliseconds(random() % 30));
            }
            if (fault != 3) {
                relay.cut();
                for (const Chain* const side : {&networks.client, &networks.server}) {
                    EXPECT_TRUE(channels_become(*side, channel != CHANNEL_A, channel != CHANNEL_B)) << round;
                }
            }
            relay.restore();
            EXPECT_TRUE(networks.both_are_up() && there.flows() && back.flows()) << round;
        }
        there.finish();
        back.finish();
    }
}

} // namespace t3iostream_dualtcpip
