// Common parts of the tests of the dual stream: the accepting side, settings with short times, and a peer whose bytes the test
// writes itself.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <future>
#include <list>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/network/socket_error.h"
#include "process/diagnostics/run_time_information.h"
#include "process/identity/service_ids.h"
#include "process/threads/periodic_actions.h"
#include "streams/core/thread_pools.h"
#include "streams/dualtcpip/acceptor.h"
#include "streams/dualtcpip/connector.h"
#include "streams/sockets/tcp_sockets.h"
#include "tests/support/eventually.h"
#include "tests/support/written_lines.h"

namespace t3iostream_dualtcpip {

using namespace std::literals;
using enum TCHANNELID;
using Chain = std::unique_ptr<t3streamchain::Stream_Chain>;

// No timeout expires and no retry happens during a test. A test shortens only the times that it checks.
inline constexpr Times patient{1h, 1h, 1h, 1h, 0ms, 1h, 1h, 1h};
// The stream changes to the other channel and reconnects a channel almost at once, but never gives up the connection.
inline constexpr Times lively{10ms, 100ms, 1h, 10ms, 5ms, 1h, 1h, 200ms};

// The statistics objects of the dual streams. There is one for each stream that still exists.
inline rti::executive::TRTIPDESCR_ARR living_streams() {
    auto objects = rti::executive::List_Registered();
    std::erase_if(objects, [](const auto& object) { return object.name != "DualTCPIP::"; });
    return objects;
}

class DualStream : public testing::Test {
protected:
    DualStream() {
        taskpool_pools::Create_Pools();
        periodic_actions::pause = 10ms;
    }
    ~DualStream() override {
        EXPECT_TRUE(eventually([] { return living_streams().empty(); })) << "a job has not ended";
    }

    // Whether this line has been written since the test began.
    bool has_line(const std::string& line) {
        std::ranges::move(written.take(), std::back_inserter(lines));
        return std::ranges::find(lines, line) != lines.end();
    }

    const WrittenLines written;
    std::vector<std::string> lines;
};

// Listens for channels, and keeps the streams that they make.
class Site final : dcsd_stream::CDCSD_STREAM {
public:
    explicit Site(const Times& times) : acceptor_(*this, times) {}
    ~Site() override { listener_.Handle.close(); }

    std::int32_t port() const { return port_; }

    Chain next_stream() {
        std::unique_lock guard(lock_);
        if (!changed_.wait_for(guard, 60s, [&] { return !chains_.empty(); })) throw std::runtime_error("no stream");
        Chain chain = std::move(chains_.front());
        chains_.pop_front();
        return chain;
    }

private:
    void accept_connections() {
        std::list<std::future<void>> handshakes;
        platform::EndPoint peer;
        for (commsocket::TSOCKET socket; listener_.Handle.accept(socket.Handle, peer) == 0; socket = {}) {
            handshakes.remove_if([](const auto& handshake) { return handshake.wait_for(0s) == std::future_status::ready; });
            handshakes.push_back(std::async(std::launch::async, [this, socket] {
                dico_serviceid::TSERVICEID service{};
                dico_commsock::Set_No_Delay(socket, true);
                if (!dico_commsock::Receive_Exact(socket, service)) return void(socket.Handle.close());
                acceptor_.DispatchSockAccept(socket);
            }));
        }
    }

    void Dispatch_Stream(Chain chain) override {
        const std::scoped_lock guard(lock_);
        chains_.push_back(std::move(chain));
        changed_.notify_all();
    }

    CDCSR_SOCKACCEPT_T3DUAL acceptor_;
    commsocket::TSOCKET listener_;
    const std::int32_t port_ = dico_commsock::CreateListenSocket(listener_, 0).value();
    std::mutex lock_; // guards what follows
    std::condition_variable changed_;
    std::deque<Chain> chains_;
    std::jthread accepting_{[this] { accept_connections(); }};
};

inline Chain connect(std::int32_t port_a, std::int32_t port_b, TCHANNELID preferred, const Times& times) {
    Started started = Start({"127.0.0.1", port_a}, {"127.0.0.1", port_b}, preferred, times);
    if (started.error) throw std::runtime_error(started.error->Message());
    return std::make_unique<t3streamchain::Stream_Chain>(std::move(started.input), std::move(started.output), "");
}

inline const CT3INPUTSTREAM_DTCPIP& input_of(const Chain& chain) {
    return dynamic_cast<const CT3INPUTSTREAM_DTCPIP&>(chain->Transport_Input());
}

inline bool channels_become(const Chain& chain, bool a_is_up, bool b_is_up) {
    return eventually([&] { return input_of(chain).Channels_Up() == PerChannel<bool>{a_is_up, b_is_up}; });
}

inline std::span<const std::uint8_t> bytes_of(std::string_view text) {
    return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
}

inline void write(const Chain& chain, std::string_view text) {
    chain->Top().output.Write(bytes_of(text));
    chain->Top().output.Flush();
}

// Reads one block. At the end of the stream, returns "end" followed by the reason.
inline std::string read(const Chain& chain) {
    const t3inputstream::TDATABLOCK block = chain->Top().input.Read();
    return block.Error ? "end" + block.Error->Message() : std::string(block.Data.begin(), block.Data.end());
}

inline const std::string service = "\xAF\x8C\x62\x5E\x80\x35\x45\x4E\x96\xCA\x62\x24\xEA\x2D\x5A\x5C";

// One connection of a peer whose bytes the test writes and reads itself.
class Wire {
public:
    explicit Wire(const commsocket::TSOCKET& accepted) : socket_(accepted) {}
    // Connects to the site, sends the service id and then the bytes of `greeting`.
    Wire(const Site& site, const std::string& greeting) {
        EXPECT_TRUE(dico_commsock::OpenAndConnectSocket("127.0.0.1", socket_, site.port()));
        dico_commsock::Set_No_Delay(socket_, true);
        send(service + greeting);
    }
    ~Wire() { close(); }
    Wire(const Wire&) = delete;
    Wire& operator=(const Wire&) = delete;

    void send(std::string_view bytes) const { dico_commsock::Send_All(socket_, bytes_of(bytes)); }
    // Sends until the other side has read nothing for a second, and returns the bytes that were not sent.
    std::string_view send_while_it_reads(std::string_view bytes) const {
        const platform::Socket& socket = socket_.Handle;
        for (platform::SocketWait wait[] = {{socket, platform::WaitFor::CHECKWRITE}}; !bytes.empty();) {
            const platform::Transferred taken = socket.send_at_once(bytes_of(bytes));
            if (taken.error != 0 && taken.error != platform::socket_error::would_block)
                throw std::runtime_error("the connection has ended");
            bytes.remove_prefix(taken.count);
            if (taken.count == 0 && platform::wait_for(wait, 1s).count == 0) break;
        }
        return bytes;
    }
    // Waits for `count` bytes and returns them, or "end" when the connection ends before.
    std::string receive(std::size_t count = 1) const {
        Bytes bytes(count);
        return dico_commsock::Receive_Exact(socket_, bytes) ? std::string(bytes.begin(), bytes.end()) : "end";
    }
    void close() const { socket_.Handle.close(); }

private:
    commsocket::TSOCKET socket_;
};

} // namespace t3iostream_dualtcpip
