// Message streams over real connections, as busy as they get.
#include <gtest/gtest.h>
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "messages/core/class_registry.h"
#include "messages/m/classes.h"
#include "messages/m/control.h"
#include "messages/stream/stream_info.h"
#include "platform/process_figures.h"
#include "streams/core/input_filters.h"
#include "streams/tcpip/tcpip_streams.h"
#include "tests/messages/stream/side.h"
#include "tests/streams/loopback.h"

extern "C" std::size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

namespace dcsp_stream_queuedmsg {
namespace {

constexpr std::uint32_t senders = 8;
constexpr std::uint32_t last_sender = senders + 1; // of the one message behind all others
constexpr std::uint32_t messages_each = 200;
constexpr std::size_t large_size = 2'000'000;

struct Use {
    std::size_t bytes =
        __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
    std::uint32_t descriptors = platform::descriptor_count(getpid());
};

std::pair<std::unique_ptr<Side>, std::unique_ptr<Side>> connect(bool packed) {
    const Loopback loopback;
    commsocket::TSOCKET client;
    EXPECT_TRUE(dico_commsock::OpenAndConnectSocket("127.0.0.1", client, loopback.port()));
    const auto side = [&](const commsocket::TSOCKET& socket, const char* name) {
        auto chain = tcpip_streams::make_chain(socket);
        t3streamchain::push_scrambler(*chain);
        if (packed) t3streamchain::push_compressor(*chain);
        return std::make_unique<Side>(std::move(chain), name);
    };
    return {side(client, "client"), side(loopback.accept(), "kernel")};
}

// Two of the senders have a large one among their messages.
m::CPACKEDMESS message_of(std::uint32_t sender, std::uint32_t number) {
    static const std::vector<std::uint8_t> pattern = [] {
        std::vector<std::uint8_t> bytes(large_size + messages_each + last_sender);
        std::uint32_t value = 1;
        for (auto& byte : bytes) byte = static_cast<std::uint8_t>((value = value * 1664525 + 1013904223) >> 29);
        return bytes;
    }();
    const std::size_t size = sender % 4 == 0 && number == messages_each / 2 ? large_size : number + 1;
    const auto first = pattern.begin() + sender + number;

    m::CPACKEDMESS message;
    message.header.clientId = sender;
    message.packed.Data.emplace(first, first + static_cast<std::ptrdiff_t>(size));
    return message;
}

void send_all(CDCSP_STREAM_QUEUEDMSG& stream, std::uint32_t sender) {
    for (std::uint32_t number = 0; number < messages_each; ++number) stream.Send(message_of(sender, number));
}

void expect_all_in_order(const Side& side) {
    ASSERT_EQ(side.messages.size(), senders * messages_each + 1) << "with the last one before the end";
    std::vector<std::uint32_t> next(last_sender + 1);
    for (const auto& message : side.messages) {
        const std::uint32_t sender = message->header.clientId;
        const std::uint32_t number = next.at(sender)++;
        ASSERT_TRUE(messages::equal(*message, message_of(sender, number)));
    }
}

void exchange(bool packed) {
    auto [client, kernel] = connect(packed);
    const std::weak_ptr<CDCSP_STREAM_QUEUEDMSG> streams[] = {client->stream, kernel->stream};
    EXPECT_EQ(Stream_Info(*client->stream).kind, 1);
    EXPECT_EQ(Stream_Info(*client->stream).peer, "127.0.0.1");
    client->start();
    kernel->start();
    {
        std::vector<std::jthread> threads;
        for (std::uint32_t sender = 0; sender < senders; ++sender) {
            threads.emplace_back(send_all, std::ref(*client->stream), sender);
        }
        kernel->stream->Send(m::CMESSAGE{}); // the other direction works meanwhile
    }
    client->stream->Send(message_of(last_sender, 0));
    client->stream->Send_End();
    EXPECT_EQ(kernel->end(), packed ? "Connection closed unexpectedly." : "Connection closed.");
    expect_all_in_order(*kernel);
    client->end();
    EXPECT_EQ(client->messages.size(), 1U);
    client.reset();
    kernel.reset();
    for (const auto& stream : streams) {
        while (!stream.expired()) std::this_thread::yield();
    }
}

} // namespace

TEST(MessageTraffic, ArrivesWholeAndLeavesNothingBehind) {
    if (!messages::find_class("M.CMESSAGE")) m::register_classes();
    taskpool_pools::Create_Pools();
    exchange(false); // makes the threads
    for (const bool packed : {false, true}) {
        const Use before;
        exchange(packed);
        // The streams close their sockets a little after they have let go of themselves.
        for (int i = 0; i < 1000 && platform::descriptor_count(getpid()) != before.descriptors; ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
        const Use after;
        EXPECT_EQ(after.descriptors, before.descriptors);
        EXPECT_LT(after.bytes, before.bytes + 100'000);
    }
}

} // namespace dcsp_stream_queuedmsg
