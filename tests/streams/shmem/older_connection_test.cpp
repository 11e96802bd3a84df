#include <gtest/gtest.h>

#include <fstream>
#include <future>
#include <thread>

#include "streams/shmem/older_streams.h"
#include "tests/streams/shmem/peer.h"

namespace ipc::sharedmemory {
namespace {

using Bytes = std::vector<std::uint8_t>;

struct OlderConnection : testing::Test {
    const TestSettings settings;
    const std::string mapping_file = settings.shared_objects() + "/Global%5CTÜR.map";
    TCONNECTION creator;
    TCONNECTION opener;
    std::array<std::uint8_t, largest_message> buffer{};

    void connect() {
        ASSERT_EQ(Create("tür", creator), 0);
        ASSERT_EQ(Open("Tür", opener), 0);
        ASSERT_EQ(Accept(creator), 0);
    }
};

TEST_F(OlderConnection, HasItsNamesAndItsForm) {
    EXPECT_EQ(Open("tür", opener), 2);
    connect();
    EXPECT_EQ(object_files(settings), (std::set<std::string>{"Global%5CTÜR.map", "Global%5CTÜRREAD.auto",
                                                             "Global%5CTÜRWRITE.auto", "Global%5CTÜRDISCON.auto"}));
    TCONNECTION second;
    EXPECT_EQ(Create("TÜR", second), 183);
    EXPECT_FALSE(second.Read_Event);

    EXPECT_EQ(Write(opener, {}), 0);
    EXPECT_EQ(Write(opener, Bytes(65'281)), -1);
    EXPECT_EQ(Write(opener, Bytes{'a', 'b', 'c'}), 0);
    const std::int32_t head[] = {getpid(), getpid(), 3};
    EXPECT_EQ(content_of(mapping_file),
              std::string(reinterpret_cast<const char*>(head), 12) + "abc" + std::string(65'277, '\0'));

    std::fstream(mapping_file, std::ios::in | std::ios::out).seekp(8).write("\x01\xFF\0\0", 4); // 65,281
    const Received forged = Read(creator, buffer);
    EXPECT_EQ(forged.code, -1);
    EXPECT_EQ(forged.length, 0U);
    EXPECT_EQ(buffer[0], 0);

    Signal_Disconnect(creator);
    for (const TCONNECTION* side : {&creator, &opener, &creator}) EXPECT_EQ(Wait_Writable(*side), -1);
    Close(creator);
    Close(opener);
    EXPECT_EQ(object_files(settings), std::set<std::string>{});
}

TEST_F(OlderConnection, StreamsCutMessages) {
    connect();
    const auto input = std::make_unique<t3inputstream_shmem::CT3INPUTSTREAM_SHMEM>(std::move(creator));
    const auto output = std::make_unique<t3outputstream_shmem::CT3OUTPUTSTREAM_SHMEM>(std::move(opener));
    Bytes bytes(65'280 + 65'281);
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<std::uint8_t>(i % 251);

    output->Flush();
    output->Write(std::span(bytes).first(65'280)); // there is no reader yet
    const std::jthread writer([&] {
        output->Flush();
        output->Write(std::span(bytes).subspan(65'280));
        output->Close();
    });
    Bytes all;
    std::vector<std::size_t> sizes;
    auto block = input->Read();
    for (; !block.Error; block = input->Read()) {
        all.insert(all.end(), block.Data.begin(), block.Data.end());
        sizes.push_back(block.Data.size());
    }
    EXPECT_EQ(sizes, (std::vector<std::size_t>{65'280, 65'280, 1}));
    EXPECT_TRUE(all == bytes);
    EXPECT_EQ(block.Error->Message(), "SHM Disconnected err=-1");
}

TEST_F(OlderConnection, ADeadPeerEndsTheWait) {
    ASSERT_EQ(Create("x", creator), 0);
    EXPECT_EQ(Write(creator, Bytes{1}), -1) << "there is no peer yet";
    PeerProcess peer("older x");
    peer.wait_until_ready();
    ASSERT_EQ(Accept(creator), 0);
    EXPECT_EQ(Write(creator, Bytes{1}), 0);
    auto second = std::async(std::launch::async, [&] { return Write(creator, Bytes{2}); });
    peer.kill();
    EXPECT_EQ(second.get(), -1);
    EXPECT_EQ(Read(creator, buffer).code, -1);
}

} // namespace
} // namespace ipc::sharedmemory
