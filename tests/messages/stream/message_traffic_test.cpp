// Message streams over real connections, with as much traffic as possible.
#include <gtest/gtest.h>
#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <future>
#include <thread>
#include <tuple>

#include "messages/core/class_registry.h"
#include "messages/m/classes.h"
#include "messages/m/control.h"
#include "messages/stream/stream_info.h"
#include "platform/process_figures.h"
#include "streams/core/data_streams.h"
#include "tests/kernel/connected_pair.h"
#include "tests/messages/stream/side.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

extern "C" std::size_t __sanitizer_get_current_allocated_bytes() __attribute__((weak));

namespace dcsp_stream_queuedmsg {
namespace {

using stand_in::Way;

constexpr std::uint32_t senders = 8;
constexpr std::uint32_t last_sender = senders + 1; // sends the one message after all others
constexpr std::uint32_t messages_each = 200;
constexpr std::size_t large_size = 2'000'000;

struct Use {
    std::size_t bytes =
        __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
    std::uint32_t descriptors = platform::descriptor_count(getpid());
};

// Makes the message with this number from this sender. Two of the senders send one large message among their small ones.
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

void exchange(Way way, bool tls, bool packed) {
    stand_in::ConnectedPair pair(way, tls, packed);
    auto client = std::make_unique<Side>(std::move(pair.client), "client");
    auto kernel = std::make_unique<Side>(std::move(pair.kernel), "kernel");
    const std::weak_ptr<CDCSP_STREAM_QUEUEDMSG> streams[] = {client->stream, kernel->stream};
    EXPECT_EQ(Stream_Info(*client->stream).kind, way == Way::tcpip ? 1 : way == Way::dual ? 2 : 0);
    if (way == Way::tcpip) {
        EXPECT_EQ(Stream_Info(*client->stream).peer, "127.0.0.1");
    }
    client->start();
    kernel->start();
    {
        std::vector<std::jthread> threads;
        for (std::uint32_t sender = 0; sender < senders; ++sender) {
            threads.emplace_back(send_all, std::ref(*client->stream), sender);
        }
        kernel->stream->Send(m::CMESSAGE{}); // uses the other direction at the same time
    }
    client->stream->Send(message_of(last_sender, 0));
    client->stream->Send_End();
    std::string end = packed ? "Connection closed unexpectedly." : "Connection closed.";
    if (!tls && way != Way::tcpip) end = way == Way::dual ? "" : "Process disconected.";
    EXPECT_EQ(kernel->end(), end);
    expect_all_in_order(*kernel);
    client->end();
    EXPECT_EQ(client->messages.size(), 1U);
    client.reset();
    kernel.reset();
    for (const auto& stream : streams) {
        while (!stream.expired()) std::this_thread::yield();
    }
}

// The parameters are the transport, and whether it uses TLS.
struct MessageTraffic : testing::TestWithParam<std::tuple<Way, bool>> {
    const TestSettings settings;
    const WrittenLines written;
};

} // namespace

TEST_P(MessageTraffic, ArrivesWholeAndLeavesNothingBehind) {
    const auto [way, tls] = GetParam();
    if (!messages::find_class("M.CMESSAGE")) m::register_classes();
    exchange(way, tls, false); // starts the threads of the pools
    for (const bool packed : {false, true}) {
        const Use before;
        exchange(way, tls, packed);
        // On a busy computer, the pools may have started more threads, which keep some memory.
        const std::size_t most_bytes = before.bytes + 200'000;
        const auto all_is_back = [&](const Use& use) {
            return use.descriptors <= before.descriptors && use.bytes < most_bytes;
        };
        Use after; // the streams close their transports shortly after the test has released them
        for (int i = 0; i < 2000 && !all_is_back(after); ++i) {
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
            after = Use();
        }
        EXPECT_LE(after.descriptors, before.descriptors);
        EXPECT_LT(after.bytes, most_bytes);
    }
}

// Each writer waits for the reader on the other side. That reader uses the same filter as another writer that waits, so a lock
// in the filter could block everything.
TEST_P(MessageTraffic, BothSidesSendMuchAtOnce) {
    const auto [way, tls] = GetParam();
    const stand_in::ConnectedPair pair(way, tls);
    const std::vector<std::uint8_t> block = *message_of(0, messages_each / 2).packed.Data;
    const int blocks = tls ? 25 : 3;
    const auto write = [&](const t3streamchain::Stream_Chain& chain) {
        for (int i = 0; i < blocks; ++i) chain.Top().output.Write(block);
        chain.Top().output.Flush();
    };
    const auto read = [&](const t3streamchain::Stream_Chain& chain) {
        t3datainputstream::TDATAINPUTSTREAM reader(chain.Top().input);
        std::vector<std::uint8_t> got(block.size());
        for (int i = 0; i < blocks; ++i) ASSERT_TRUE(reader.fill(got) && got == block);
    };
    const std::jthread threads[] = {std::jthread(write, std::cref(*pair.client)), std::jthread(write, std::cref(*pair.kernel)),
                                    std::jthread(read, std::cref(*pair.client)), std::jthread(read, std::cref(*pair.kernel))};
}

INSTANTIATE_TEST_SUITE_P(Ways, MessageTraffic, testing::Combine(testing::ValuesIn(enumeration::values<Way>()), testing::Bool()),
                         [](const auto& row) {
                             return std::string(enumeration::image(std::get<Way>(row.param))) +
                                    (std::get<bool>(row.param) ? "_tls" : "");
                         });

} // namespace dcsp_stream_queuedmsg
