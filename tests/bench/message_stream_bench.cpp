// Measures message streams over each transport, and compares them with scrambled TCP/IP and with the minimum that the same
// frames need there.
#include <chrono>
#include <cstdio>
#include <future>
#include <thread>

#include "foundation/streams/scrambler.h"
#include "messages/core/class_registry.h"
#include "messages/m/classes.h"
#include "messages/m/control.h"
#include "messages/stream/queued_message_stream.h"
#include "streams/core/thread_pools.h"
#include "tests/kernel/connected_pair.h"
#include "tests/support/loopback.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

namespace {

using dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;

double seconds_of(const auto& work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

struct Sockets {
    commsocket::TSOCKET client;
    commsocket::TSOCKET server;
    Sockets() {
        const Loopback loopback;
        if (!dico_commsock::OpenAndConnectSocket("127.0.0.1", client, loopback.port()))
            throw std::runtime_error("no connection");
        dico_commsock::Set_No_Delay(client, true);
        server = loopback.accept();
    }
};

struct Side final : dcsp_stream_queuedmsg::Receiver {
    std::promise<void> ended;
    std::shared_ptr<CDCSP_STREAM_QUEUEDMSG> stream;

    Side(stand_in::ConnectedPair::Chain chain, const char* name) {
        stream = std::make_shared<CDCSP_STREAM_QUEUEDMSG>(dcsp_stream_queuedmsg::kernel_client, std::move(chain), name, *this);
        stream->Start_Tasks(workertask::Get_Task(taskpool_pools::Small_Stack()),
                            workertask::Get_Task(taskpool_pools::Big_Stack()));
    }
    void Message_Received(CDCSP_STREAM_QUEUEDMSG&, std::unique_ptr<m::CMESSAGE>) override {}
    void Disconnected(CDCSP_STREAM_QUEUEDMSG&, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION>) override {
        ended.set_value();
    }
};

// A message whose frame has `size` bytes.
m::CUNIVERSALMESSAGE message_of(std::size_t size) {
    m::CUNIVERSALMESSAGE message;
    stream_buf::dynamic::CSTREAMBUFFERDYNAMIC frame;
    messages::write_with_class(frame, message);
    message.first_text.assign(size - 4 - frame.Length(), 'x');
    return message;
}

double through_stream(stand_in::Way way, bool tls, int count, std::size_t size) {
    const m::CUNIVERSALMESSAGE message = message_of(size);
    const std::size_t most_on_the_way = 6'000'000 / size; // without this limit, it would measure the growth of the queue
    stand_in::ConnectedPair pair(way, tls);
    Side client(std::move(pair.client), "client");
    Side server(std::move(pair.kernel), "server");
    const double seconds = seconds_of([&] {
        for (int i = 0; i < count; ++i) {
            while (client.stream->Messages_Queued() - server.stream->Messages_Received() > most_on_the_way) {
                std::this_thread::yield();
            }
            client.stream->Send(message);
        }
        client.stream->Send_End();
        server.ended.get_future().wait();
    });
    client.ended.get_future().wait();
    return seconds;
}

double through_bare_loop(int count, std::size_t size) {
    const Sockets sockets;
    std::jthread receiver([&] {
        std::vector<std::uint8_t> buffer(64'000);
        while (commsocket::Receive(sockets.server, buffer).Count > 0) {
        }
    });
    std::vector<std::uint8_t> frame(size);
    std::uint8_t key = 0;
    return seconds_of([&] {
        for (int i = 0; i < count; ++i) {
            key = krvcr::Scramble(key, frame);
            dico_commsock::Send_All(sockets.client, frame);
        }
        commsocket::CloseSocketCon(sockets.client);
        receiver.join();
    });
}

double through_scrambler(int count, std::size_t size) {
    std::vector<std::uint8_t> frame(size);
    std::uint8_t key = 0;
    return seconds_of([&] {
        for (int i = 0; i < count; ++i) key = krvcr::Scramble(key, frame);
    });
}

} // namespace

int main() {
    const TestSettings settings;
    const WrittenLines unseen;
    m::register_classes();

    constexpr int small_count = 500'000;
    constexpr int large_count = 10'000;
    constexpr double megabytes = large_count * 60'000 / 1e6;
    std::printf(
        "messages of 100 bytes a second, and megabytes a second in messages of 60,000 bytes, beside scrambled TCP/IP\n");
    double small_tcpip = 0;
    double large_tcpip = 0;
    for (const stand_in::Way way : enumeration::values<stand_in::Way>()) {
        for (const bool tls : {false, true}) {
            const double small = small_count / through_stream(way, tls, small_count, 100);
            const double large = megabytes / through_stream(way, tls, large_count, 60'000);
            if (small_tcpip == 0) {
                small_tcpip = small;
                large_tcpip = large;
            }
            std::printf("%-14s %-9s %9.0f (%.2f) %6.0f (%.2f)\n", std::string(enumeration::image(way)).c_str(),
                        tls ? "TLS" : "scrambled", small, small / small_tcpip, large, large / large_tcpip);
        }
    }
    const double bare = small_count / through_bare_loop(small_count, 100);
    const double scrambler = megabytes / through_scrambler(large_count, 60'000);
    std::printf("scrambled TCP/IP has %.2f of the %.0f messages of a bare loop, and %.2f of the %.0f megabytes of the "
                "scrambler alone\n",
                small_tcpip / bare, bare, large_tcpip / scrambler, scrambler);
}
