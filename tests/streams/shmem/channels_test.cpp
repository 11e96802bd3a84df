// Connections between processes over shared memory.
#include <gtest/gtest.h>

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <fstream>
#include <future>
#include <list>
#include <thread>

#include "platform/process_figures.h"
#include "streams/core/data_streams.h"
#include "streams/shmem/rendezvous.h"
#include "tests/streams/shmem/peer.h"
#include "tests/support/written_lines.h"

namespace {

using namespace std::chrono_literals;
using t3datainputstream::TDATAINPUTSTREAM;
using Bytes = std::vector<std::uint8_t>;
using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;
using Clock = std::chrono::steady_clock;

constexpr std::size_t ring_size = 262'144;
const std::string base = "Global%5CKRV_SHM_NRCLIENT_3F88DE68D4554AA398062D6D98809D81_3119";

// Keeps the accepted streams for the test.
class Accepted final : public dcsd_stream::CDCSD_STREAM {
public:
    void Dispatch_Stream(Chain chain) override {
        const std::scoped_lock guard(lock_);
        chains_.push_back(std::move(chain));
        changed_.notify_all();
    }
    Chain next() {
        std::unique_lock guard(lock_);
        if (!changed_.wait_for(guard, 60s, [&] { return !chains_.empty(); })) throw std::runtime_error("nobody connects");
        Chain chain = std::move(chains_.front());
        chains_.pop_front();
        return chain;
    }

private:
    std::mutex lock_;
    std::condition_variable changed_;
    std::deque<Chain> chains_;
};

struct Rest {
    Bytes bytes;
    std::string end;
};
Rest rest_of(const Chain& chain) {
    Rest rest;
    auto block = chain->Top().input.Read();
    for (; !block.Error; block = chain->Top().input.Read())
        rest.bytes.insert(rest.bytes.end(), block.Data.begin(), block.Data.end());
    rest.end = block.Error->Message();
    return rest;
}

// Starts to write more than the ring can hold, and returns when the ring is full.
std::future<void> write_too_much(const Chain& chain) {
    auto writing = std::async(std::launch::async, [&] { chain->Top().output.Write(Bytes(3 * ring_size)); });
    while (chain->Top().output.Takes_At_Once(1)) std::this_thread::yield();
    return writing;
}

struct Channels : testing::Test {
    const TestSettings settings;
    const WrittenLines written;
    Accepted accepted;
    std::optional<shmem_rendezvous::Acceptor> acceptor{std::in_place, 3119, accepted};

    std::string file(const std::string& name) const { return settings.shared_objects() + "/" + name; }
};

} // namespace

TEST_F(Channels, HaveTheirNamesAndTheirForm) {
    PeerProcess peer("deaf 3119");
    const Chain chain = accepted.next();
    peer.wait_until_ready();
    EXPECT_EQ(chain->Description(), "ShM2");

    const std::string to_kernel = content_of(file("Global%5C" + base + "_1CS.map"));
    const std::string to_client = content_of(file("Global%5C" + base + "_1SC.map"));
    ASSERT_EQ(to_kernel.size(), 263'224U);
    const std::string client = to_kernel.substr(0, 40);
    const std::string kernel = to_kernel.substr(40, 40);
    EXPECT_TRUE(client.starts_with("KRVPROCM") && client.find_first_not_of("0123456789ABCDEF", 8) == std::string::npos)
        << client;
    EXPECT_EQ(kernel, shmem2_native::Own_Alive_Name());
    EXPECT_EQ(to_client.substr(0, 80), kernel + client);
    EXPECT_EQ(to_kernel.substr(216, 4), std::string("\4\0\0\0", 4));
    EXPECT_EQ(to_kernel.substr(488, 4), "last");
    EXPECT_EQ(content_of(file("Global%5C" + base + ".map")), std::string("\1\0\0\0", 4));

    std::set<std::string> expected = {"Global%5C" + base + ".map", base + "E.auto", "Global%5C" + client + ".alive",
                                      "Global%5C" + kernel + ".alive"};
    for (const std::string& channel : {base + "_1SC", base + "_1CS"}) {
        expected.insert(
            {"Global%5C" + channel + ".map", channel + "_ED.manual", channel + "_EE.manual", channel + "_ES.manual"});
    }
    EXPECT_EQ(object_files(settings), expected);
}

TEST_F(Channels, EightClientsAtOnceGetOneEach) {
    std::list<PeerProcess> peers;
    std::set<std::int32_t> ids;
    for (int i = 0; i < 8; ++i) ids.insert(peers.emplace_back("echo 3119").id());
    std::vector<Chain> chains;
    for (int i = 0; i < 8; ++i) chains.push_back(accepted.next());
    for (const Chain& chain : chains) {
        const std::int32_t id = TDATAINPUTSTREAM(chain->Top().input).Read_I32();
        EXPECT_EQ(ids.erase(id), 1U);

        Bytes bytes(3 * ring_size + 17);
        auto value = static_cast<std::uint32_t>(id);
        for (auto& byte : bytes) byte = static_cast<std::uint8_t>((value = value * 1664525 + 1013904223) >> 24);
        const std::jthread writer([&] {
            chain->Top().output.Write(bytes);
            chain->Top().output.Close();
        });
        const Rest back = rest_of(chain);
        EXPECT_TRUE(back.bytes == bytes);
        EXPECT_EQ(back.end, "Process disconected.") << "the peer only lets go of its connection";
    }
    for (PeerProcess& peer : peers) EXPECT_EQ(peer.exit_code(), 0) << peer.output();
}

TEST_F(Channels, AClientThatDiesInTheRendezvousDelaysNobody) {
    std::fstream(file("Global%5C" + base + ".map"), std::ios::in | std::ios::out) << '\1';
    std::ofstream(file(base + "E.auto")) << 'x';
    const std::string abandoned = file("Global%5C" + base + "_1SC.map");
    while (!std::filesystem::exists(abandoned)) std::this_thread::sleep_for(1ms);

    const Chain client = shmem_rendezvous::connect(3119);
    ASSERT_TRUE(client);
    const Chain kernel = accepted.next();
    EXPECT_TRUE(std::filesystem::exists(abandoned)) << "the kernel still waits for the first one";
    while (std::filesystem::exists(abandoned)) std::this_thread::sleep_for(20ms);
    EXPECT_EQ(written.take(), std::vector<std::string>{});
}

TEST_F(Channels, TheLastBytesAreNeverLost) {
    std::uint32_t descriptors = 0;
    PeerProcess peer("rounds 3119 1000");
    for (std::int32_t round = 0; round < 1000; ++round) {
        const Chain chain = accepted.next();
        if (round == 0) descriptors = platform::descriptor_count(getpid());
        t3dataoutputstream_le::Write_U8(chain->Top().output, 1);
        chain->Top().output.Flush();
        const Rest rest = rest_of(chain);
        ASSERT_EQ(rest.bytes, (Bytes{static_cast<std::uint8_t>(round), static_cast<std::uint8_t>(round >> 8), 0, 0}));
        ASSERT_EQ(rest.end, "Process disconected.");
    }
    EXPECT_EQ(peer.exit_code(), 0) << peer.output();
    EXPECT_LE(platform::descriptor_count(getpid()), descriptors);
}

TEST_F(Channels, AKilledPeerEndsBothWaitsAndLeavesNothingForLong) {
    PeerProcess peer("deaf 3119");
    Chain chain = accepted.next();
    peer.wait_until_ready();
    auto reading = std::async(std::launch::async, [&] { return rest_of(chain); });
    auto writing = write_too_much(chain);
    peer.kill();
    writing.get();
    const Rest rest = reading.get();
    EXPECT_EQ(rest.bytes, (Bytes{'l', 'a', 's', 't'}));
    EXPECT_EQ(rest.end, "Process terminated.");

    chain.reset();
    acceptor.reset();
    PeerProcess("kernel 0").wait_until_ready(); // the destructor kills it
    settings.directory().file("objects/notes.txt", "");
    const auto start = Clock::now();
    EXPECT_FALSE(shmem_rendezvous::connect(3119));
    EXPECT_LT(Clock::now() - start, 4s);
    EXPECT_EQ(PeerProcess("echo 1").exit_code(), 3);
    EXPECT_EQ(object_files(settings),
              (std::set<std::string>{"notes.txt", "Global%5C" + shmem2_native::Own_Alive_Name() + ".alive"}));
    EXPECT_EQ(written.take(), std::vector<std::string>{});
}

TEST_F(Channels, AbortEndsTheWaitsOfBothSides) {
    const Chain client = shmem_rendezvous::connect(3119);
    const Chain kernel = accepted.next();
    EXPECT_TRUE(client->Top().output.Takes_At_Once(ring_size));
    EXPECT_FALSE(client->Top().output.Takes_At_Once(ring_size + 1));
    auto reading = std::async(std::launch::async, [&] { return rest_of(client); });
    auto writing = write_too_much(client);
    client->Abort();
    writing.get();
    EXPECT_EQ(reading.get().end, "Process disconected.");

    EXPECT_EQ(rest_of(kernel).bytes.size(), ring_size);
    client->Top().output.Write(Bytes(10));
    EXPECT_EQ(rest_of(kernel).bytes.size(), 0U) << "later writes are dropped";
    kernel->Top().output.Write(Bytes(2 * ring_size));
}

TEST_F(Channels, AnIdleReaderSleeps) {
    const Chain client = shmem_rendezvous::connect(3119);
    const Chain kernel = accepted.next();
    auto used = std::async(std::launch::async, [&] {
        rest_of(client);
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return std::chrono::seconds(time.tv_sec) + std::chrono::nanoseconds(time.tv_nsec);
    });
    kernel->Top().output.Write(Bytes(10));
    kernel->Top().output.Flush();
    EXPECT_EQ(used.wait_for(1s), std::future_status::timeout);
    kernel->Top().output.Close();
    EXPECT_LT(used.get(), 30ms);
}

TEST_F(Channels, FailuresNameTheirStep) {
    using namespace shmem2_native;
    const auto reports = [&](bool result) {
        EXPECT_FALSE(result);
        std::string all;
        for (const std::string& line : written.take()) all += line + "\n";
        return all;
    };
    const auto has = [](const std::string& text, std::string_view part) { return text.find(part) != std::string::npos; };
    TSM2S writer, reader;
    ASSERT_TRUE(Create_Channel(writer, "c"));
    EXPECT_PRED2(has, reports(Create_Channel(reader, "c")), "183");
    ASSERT_TRUE(Open_Channel(reader, "c"));
    EXPECT_PRED2(has, reports(Open_Data_Objects(reader, "c")), "OpenEvent_D");
    EXPECT_PRED2(has, reports(WaitForDataAvailable(reader) != DataWait::terminated),
                 "SHM:WaitForDataAvailable ERROR waitRes= 4294967295.");
    ASSERT_TRUE(Create_Space_Event(reader, "c"));
    reader.Ring().channel_names[79] = '/';
    EXPECT_PRED2(has, reports(Open_Space_Objects(writer, "c")), "OpenMutex_S");

    const auto short_one = platform::Mapping::create("Global\\short", 4096);
    EXPECT_FALSE(Open_Channel(reader, "short"));
}
