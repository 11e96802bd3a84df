// Tests each side of the dual stream with a peer whose bytes the test writes and reads itself.
#include <gtest/gtest.h>

#include <future>
#include <optional>

#include "streams/dualtcpip/channel_jobs.h"
#include "streams/dualtcpip/dual_streams.h"
#include "tests/support/busy_pool.h"
#include "tests/support/dual_site.h"
#include "tests/support/loopback.h"

namespace t3iostream_dualtcpip {
namespace {

// The bytes of a handshake: channel, preference, stage.
const std::string register_a = "\0\1\0"s;
const std::string attach_a = "\0\1\1"s;
const std::string attach_b = "\1\1\1"s;
const std::string first_key = "\1\0\0\0\0\0\0\0"s;

std::string u32(std::uint32_t number) {
    return {static_cast<char>(number), static_cast<char>(number >> 8), static_cast<char>(number >> 16),
            static_cast<char>(number >> 24)};
}
std::string payload(std::uint32_t sequence, const std::string& bytes) {
    return "\2\0"s + u32(static_cast<std::uint32_t>(bytes.size())) + u32(sequence) + bytes;
}
std::string acknowledgement(std::uint32_t sequence) { return "\1\0"s + u32(sequence); }

// A stream whose payload numbers begin with a value that the test chooses, and the other ends of its two channels. The stream
// writes on channel A.
struct Attached {
    std::shared_ptr<TSTREAM> stream;
    Chain chain;
    PerChannel<std::optional<Wire>> wires;

    Attached(std::uint32_t first_sequence, const Times& times)
        : stream(TSTREAM::Init_Stream(times, CHANNEL_ANY, first_sequence)),
          chain(std::make_unique<t3streamchain::Stream_Chain>(std::make_unique<CT3INPUTSTREAM_DTCPIP>(stream),
                                                              std::make_unique<CT3OUTPUTSTREAM_DTCPIP>(stream), "")) {
        Start_Jobs(stream, &TSTREAM::begin_attached_session);
        for (const TCHANNELID channel : both_channels) {
            const Loopback loopback;
            commsocket::TSOCKET socket;
            dico_commsock::OpenAndConnectSocket("127.0.0.1", socket, loopback.port());
            wires[channel].emplace(socket);
            stream->Attach_Channel(loopback.accept(), channel, false);
            EXPECT_TRUE(channels_become(chain, true, channel == CHANNEL_B));
        }
    }
    const Wire& a() const { return *wires.a; }
    const Wire& b() const { return *wires.b; }
};

} // namespace

TEST_F(DualStream, ConnectingSideHandshake) {
    const Loopback network_a, network_b;
    Times times = patient;
    times.retry = 1ms;
    auto started = std::async([&] { return connect(network_a.port(), network_b.port(), CHANNEL_B, times); });

    // Both channels send their service id. One of them registers, and the other one waits for the key.
    const commsocket::TSOCKET sockets[] = {network_a.accept(), network_b.accept()};
    const Wire wires[] = {Wire(sockets[0]), Wire(sockets[1])};
    EXPECT_EQ(wires[0].receive(18), service + "\0\1"s);
    EXPECT_EQ(wires[1].receive(18), service + "\1\0"s);
    commsocket::TSOCKETSET speaking{.Sockets = {sockets[0], sockets[1]}}, none{.Used = false};
    ASSERT_TRUE(commsocket::Select_Set(speaking, none, 60s).Ready);
    const std::size_t first = speaking.Ready[0] ? 0 : 1;
    const Wire& registered = wires[first];
    EXPECT_EQ(registered.receive(), "\0"s);
    const std::string key = "\x11\x22\x33\x44\x55\x66\x77\x88";
    registered.send(key + payload(5, "right behind the key"));
    const Chain chain = started.get();
    EXPECT_EQ(read(chain), "right behind the key");

    const Wire& attached = wires[1 - first];
    EXPECT_EQ(attached.receive(9), "\1" + key);
    attached.send("\1"s + payload(6, "on the other channel"));
    EXPECT_EQ(read(chain), "on the other channel");

    attached.send("\2\0\0\0\0\0"s); // an empty payload is not allowed: the channel is closed and connected again
    const Wire refused((first == 0 ? network_b : network_a).accept());
    EXPECT_EQ(refused.receive(27), service + (first == 0 ? "\1\0\1"s : "\0\1\1"s) + key);
    refused.send("\0"s);
    EXPECT_EQ(read(chain), "end") << "although one channel is up";
    registered.send(payload(7, "behind the end"));
    EXPECT_EQ(read(chain), "end");
}

TEST_F(DualStream, AReaderWhoStandsStillHoldsThePeerBack) {
    Times times = patient;
    times.silence = 100ms;
    times.shutdown = 2s;
    constexpr std::uint32_t count = 2'000;
    const auto numbered = [](std::uint32_t number) { return u32(number) + std::string(largest_payload - 4, 'x'); };
    std::string sent, later; // made before the connection, which would end during a long silence
    for (std::uint32_t i = 0; i < count; ++i) sent += payload(i, numbered(i));
    for (std::uint32_t i = count; i < 2 * count; ++i) later += payload(i, numbered(i));

    Site site(times);
    const Wire a(site, register_a);
    const std::string key = a.receive(8);
    Chain chain = site.next_stream();
    const std::string_view rest = a.send_while_it_reads(sent);
    EXPECT_GT(rest.size(), sent.size() / 2) << "more than the network holds";

    // The other channel is closed because it is silent. The first one has been silent for as long, but only because the test
    // has not read from the stream.
    const Wire b(site, attach_b + key);
    EXPECT_EQ(b.receive(), "\1");
    EXPECT_EQ(b.receive(), "end");
    EXPECT_TRUE(channels_become(chain, true, false));

    auto sending = std::async(std::launch::async, [&] { a.send(rest); });
    for (std::uint32_t i = 0; i < count; ++i) ASSERT_EQ(read(chain), numbered(i));
    sending.get();

    EXPECT_FALSE(a.send_while_it_reads(later).empty());
    chain.reset(); // the jobs must end, although the data were not read
}

TEST_F(DualStream, APeerThatSendsOnWithoutAReaderIsCutOff) {
    Site site(patient);
    const Wire a(site, register_a);
    a.receive(8);
    site.next_stream().reset();
    const std::string sent = payload(0, std::string(largest_payload, 'x'));
    for (int i = 0; i < 1'500; ++i) a.send(sent);
    EXPECT_TRUE(eventually([] { return living_streams().empty(); })) << "it has not closed its side";
}

TEST_F(DualStream, ConnectFailures) {
    const std::int32_t nobody = Loopback().port();
    EXPECT_EQ(Start({"127.0.0.1", nobody}, {"127.0.0.1", nobody}, CHANNEL_B, patient).error->Message(),
              "No channel connected.");
    EXPECT_EQ(Start({"127.0.0.1", 70'000}, {std::string(300, 'x'), 1}, CHANNEL_ANY).error->Message(), "No channel connected.");

    const Loopback unable;
    auto started = std::async([&] { return Start({"127.0.0.1", unable.port()}, {"127.0.0.1", nobody}, CHANNEL_ANY, patient); });
    const Wire registering(unable.accept());
    EXPECT_EQ(registering.receive(19), service + register_a);
    registering.send("\0\0\0\0\7\0\0\0"s);
    EXPECT_EQ(started.get().error->Message(), "No channel connected.");

    Site site(patient);
    EXPECT_TRUE(eventually([] { return living_streams().empty(); }));
    taskpool_pools::Free_Pools();
    EXPECT_EQ(Start({"127.0.0.1", nobody}, {"127.0.0.1", nobody}, CHANNEL_ANY).error->Message(), "Not enough resources.");
    const Wire wire(site, register_a);
    EXPECT_EQ(wire.receive(8), std::string(8, '\0'));
    EXPECT_EQ(wire.receive(), "end");
}

TEST_F(DualStream, ABusyProcessAcceptsNoStreamButStillConnects) {
    Site site(patient);
    const BusyPool busy;
    const Wire refused(site, register_a);
    EXPECT_EQ(refused.receive(8), std::string(8, '\0'));
    EXPECT_EQ(refused.receive(), "end");
    const std::int32_t nobody = Loopback().port();
    EXPECT_EQ(Start({"127.0.0.1", nobody}, {"127.0.0.1", nobody}, CHANNEL_ANY, patient).error->Message(),
              "No channel connected.");
}

TEST_F(DualStream, AcceptingSideHandshake) {
    Site site(patient);
    const Wire b(site, "\1\1\0"s);
    EXPECT_EQ(b.receive(8), first_key);
    Chain chain = site.next_stream();
    EXPECT_EQ(chain->Description(), "DUAL TCP/IP CHANNEL_B");
    EXPECT_EQ(input_of(chain).Channel_Peer(CHANNEL_A), "");
    EXPECT_EQ(input_of(chain).Channel_Peer(CHANNEL_B), "127.0.0.1");
    write(chain, "x");
    const std::string frame = b.receive(11);
    EXPECT_EQ(frame.substr(0, 6) + frame.substr(10), "\2\0\1\0\0\0x"s);

    for (const std::string& malformed : {"\2\1\0"s, "\0\2\0"s, "\0\1\2"s}) EXPECT_EQ(Wire(site, malformed).receive(), "end");
    const auto expect_refusal = [&](const std::string& key) {
        const Wire wire(site, attach_a + key);
        EXPECT_EQ(wire.receive(), "\0"s);
        EXPECT_EQ(wire.receive(), "end");
    };
    for (const std::string& key : {u32(2) + u32(0), u32(1) + u32(1), u32(0) + u32(0), u32(0xFFFFFFFF) + u32(0)})
        expect_refusal(key);

    const Wire preferred(site, "\0\0\1"s + first_key);
    EXPECT_EQ(preferred.receive(12), "\1" + frame) << "it takes over, with what has not been acknowledged";

    chain.reset();
    expect_refusal(first_key);
    const Wire next(site, register_a);
    EXPECT_EQ(next.receive(8), u32(1) + u32(1)) << "the same place";
    expect_refusal(first_key);
}

TEST_F(DualStream, SilentCallerIsGivenUp) {
    Times times = patient;
    times.greeting = 20ms;
    const Site site(times);
    EXPECT_EQ(Wire(site, attach_b + "\1\0"s).receive(), "end");
}

TEST_F(DualStream, ChannelAttachesAgainBeforeItsLossIsNoticed) {
    Site site(patient);
    const Wire old(site, register_a);
    EXPECT_EQ(old.receive(8), first_key);
    const Chain chain = site.next_stream();
    write(chain, "x");
    const std::string frame = old.receive(11);

    const Wire fresh(site, attach_a + first_key);
    EXPECT_EQ(fresh.receive(12), "\1" + frame);
    EXPECT_EQ(old.receive(), "end");
    fresh.send(payload(1, "the stream lives"));
    EXPECT_EQ(read(chain), "the stream lives");
}

TEST_F(DualStream, PayloadsWrapAndAreSentAgainUntilAcknowledged) {
    const Attached peer(0xFFFFFFFE, patient);
    auto& output = peer.chain->Top().output;
    std::string data(70'000, ' ');
    for (std::size_t i = 0; i < data.size(); ++i) data[i] = static_cast<char>(i % 251);
    output.Flush(); // flushes without any data
    write(peer.chain, data);
    EXPECT_EQ(peer.a().receive(32'778), payload(0xFFFFFFFE, data.substr(0, 32'768)));
    EXPECT_EQ(peer.a().receive(32'778), payload(0xFFFFFFFF, data.substr(32'768, 32'768)));
    EXPECT_EQ(peer.a().receive(4'474), payload(0, data.substr(65'536)));

    peer.b().send(acknowledgement(0xFFFFFFFD) + acknowledgement(1) + payload(0x01020304, "seen"));
    EXPECT_EQ(read(peer.chain), "seen");
    EXPECT_EQ(peer.stream->unacknowledged().sent, 70'000U) << "one is behind the oldest, the other beyond the newest";
    peer.b().send("\3\0"s + u32(0xFFFFFFFF) + "\1\0\0\0\5\3\2\1!"s);
    EXPECT_EQ(read(peer.chain), "!");
    EXPECT_EQ(peer.stream->unacknowledged().sent, 4'464U);

    peer.a().close();
    EXPECT_EQ(peer.b().receive(4'478), "\3\0\5\3\2\1"s + u32(4'464) + u32(0) + data.substr(65'536));
    output.Write(bytes_of("last"));
    output.Close();
    write(peer.chain, "too late");
    EXPECT_EQ(peer.b().receive(18), "\3\0\5\3\2\1\4\0\0\0\1\0\0\0last"s);
    EXPECT_EQ(peer.b().receive(), "end");
    peer.b().send(payload(0x01020306, "an answer"));
    peer.b().close();
    EXPECT_EQ(read(peer.chain), "an answer");
    EXPECT_EQ(read(peer.chain), "end");
}

TEST_F(DualStream, OnlyTheNextPayloadIsDeliveredAndIdleChannelsAcknowledgeIt) {
    Times times = patient;
    times.keep_alive = 5ms;
    const Attached peer(0, times);
    EXPECT_EQ(peer.b().receive(4), "\0\0\0\0"s);

    peer.a().send(payload(0xFFFFFFFF, "first") + payload(0xFFFFFFFF, "twice") + payload(1, "early") + payload(0, "second"));
    EXPECT_EQ(read(peer.chain), "first");
    EXPECT_EQ(read(peer.chain), "second");
    for (const char byte : payload(0, "twice") + payload(1, "third")) peer.b().send({&byte, 1});
    EXPECT_EQ(read(peer.chain), "third");

    for (const Wire* const wire : {&peer.a(), &peer.b()}) {
        EXPECT_TRUE(eventually([&] { return wire->receive(2) == "\1\0"s && wire->receive(4) == u32(1); }));
    }
}

TEST_F(DualStream, LengthOfFourGigabytesEndsItsChannelAlone) {
    const Attached peer(7, patient);
    peer.a().send(payload(1, "before") + "\2\0\xFF\xFF\xFF\xFF"s);
    EXPECT_EQ(peer.a().receive(), "end");
    EXPECT_EQ(read(peer.chain), "before");
    write(peer.chain, "x");
    EXPECT_EQ(peer.b().receive(15), "\3\0\1\0\0\0\1\0\0\0\7\0\0\0x"s);
    EXPECT_EQ(input_of(peer.chain).Channels_Up(), (PerChannel<bool>{false, true}));
}

TEST_F(DualStream, WriterNeverWaitsAndSaysWhatItHolds) {
    const Attached peer(0, patient);
    // Small payloads. The thread that writes them sends them itself, until the socket accepts only a part of one.
    const auto text = [](std::uint32_t number) { return std::string(7'001, static_cast<char>(number)); };
    constexpr std::uint32_t count = 3'000;
    for (std::uint32_t number = 0; number < count; ++number) write(peer.chain, text(number));
    const auto held = [&] { return peer.chain->Top().output.Bytes_Held(); };
    const t3outputstream::Held first = held();
    EXPECT_GT(first.unsent, 0U);
    EXPECT_EQ(first.sent + first.unsent, count * 7'001);
    for (std::uint32_t number = 0; number < count; ++number) ASSERT_EQ(peer.a().receive(7'011), payload(number, text(number)));
    EXPECT_EQ(held(), (t3outputstream::Held{0, count * 7'001}));
    peer.b().send(acknowledgement(999));
    EXPECT_TRUE(eventually([&] { return held().sent == (count - 1'000) * 7'001; }));

    peer.stream->stall(CHANNEL_A);
    write(peer.chain, "waits");
    peer.b().send(acknowledgement(count - 1));
    EXPECT_TRUE(eventually([&] { return held() == t3outputstream::Held{5, 0}; })) << "what has not left";
    peer.chain->Abort();
}

TEST_F(DualStream, AbortGivesUpBothDirections) {
    const Attached peer(0, patient);
    write(peer.chain, std::string(20'000'000, 'x')); // more than the sockets can hold
    auto reader = std::async(std::launch::async, [&] { return read(peer.chain); });
    EXPECT_EQ(reader.wait_for(20ms), std::future_status::timeout);
    peer.chain->Abort();
    EXPECT_EQ(reader.get(), "end");
    write(peer.chain, "dropped");
    EXPECT_EQ(peer.chain->Top().output.Bytes_Held(), t3outputstream::Held{});
    EXPECT_TRUE(channels_become(peer.chain, false, false)) << "without the peer's help";
    EXPECT_EQ(peer.a().receive(20'000'000), "end");
    EXPECT_EQ(peer.b().receive(), "end");
}

} // namespace t3iostream_dualtcpip
