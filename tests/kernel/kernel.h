// A stand-in for the system's kernel: the other side of a process's connection, for tests and demonstrations.
//
//     stand_in::Kernel kernel;                                  // listens on a free port
//     QuillonProcess quillon(kernel.options() + " /F2");        // see tests/program/quillon_process.h
//     kernel.wait_for<m::CCONNECTMESS>();                       // the process is connected, and has been answered
//     kernel.send(request);
//     auto answer = kernel.wait_for<m::CTRANSSTATUS>();
//     order_end(kernel);                                        // see console.h
//     EXPECT_EQ(quillon.exit_code(), 0);
//
// It is reached over TCP/IP, and on every other way of ways.h that the test opens. It takes TLS when the
// "TLS_Server" settings of its process say so.
//
// A kernel serves one process at a time, and takes the next connection after the last one. It answers the connect request and
// sends watchdog messages; everything that the process sends then waits here for the test. Several kernels can run side by
// side, also on different addresses 127.0.0.N with one port.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <stdexcept>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "console/texts/version.h"
#include "messages/core/class_registry.h"
#include "messages/m-o/values.h"
#include "messages/m/connection.h"
#include "messages/stream/queued_message_stream.h"
#include "streams/connection/stream_header.h"
#include "streams/core/thread_pools.h"
#include "tests/kernel/gate.h"
#include "tests/kernel/inbox.h"
#include "tests/kernel/performance_variable.h"
#include "tests/kernel/ways/ways.h"

namespace stand_in {

// The connect answer of a kernel that runs alone.
m::CANSCONNECT accepting();

struct Answers {
    bool takes_connections = true; // or closes them at once
    std::uint32_t protocol_version = version_info::Version_Record.protocol;
    std::optional<m::CANSCONNECT> connect = accepting(); // with the present time, when it has none; or no answer
};

class Kernel final : dcsd_stream::CDCSD_STREAM, dcsp_stream_queuedmsg::Receiver {
public:
    static constexpr std::chrono::seconds patience{60}; // more than any answer takes on a busy computer

    // Gets every message on the thread that has received it, before anybody else does, and those to other processes without
    // their envelopes.
    using Observer = std::function<void(const m::CMESSAGE&)>;

    explicit Kernel(Answers answers = {}, const std::string& address = "127.0.0.1", std::int32_t port = 0,
                    Observer observer = nullptr);
    // Cuts the connection.
    ~Kernel();

    std::int32_t port() const { return sockets_.port(); }
    // Takes connections on this way, too, from now on. Not for several threads at once.
    WayIn& open(Way way);
    // The start arguments that lead a process here on the way that was opened last: "/S127.0.0.1 /P:40123".
    std::string options() const { return chosen_->options(); }

    // For the connections that come from now on.
    void set_answers(Answers answers);

    // --- sending to the connected process; a std::logic_error when there is none

    void send(const m::CMESSAGE& message);
    void send_value(const m::o::NV& value, std::uint32_t client_id, std::uint32_t value_client_id);
    // As from another process, whose answers come back through this kernel.
    void send_from(std::uint32_t process, m::CMESSAGE& message);
    // Between the messages of who sends much: until the process has taken most of them.
    void wait_for_room();
    // In place of a frame, or as a part of one.
    void send_bytes(std::span<const std::uint8_t> bytes);
    // One bit of what leaves next is changed on its way, below all filters.
    void damage_next_bytes() { *damage_wanted_ = true; }

    // Sends the message as the only one of a transaction, and waits for what ends it. A std::runtime_error when that is not the
    // answer.
    template <class Answer>
    std::unique_ptr<Answer> ask(m::CMESSAGE& request) {
        const std::uint32_t number = begin_transaction(request);
        send(request);
        auto end = wait_for<m::CMESSAGE>([=](const m::CMESSAGE& message) { return message.header.transNr == number; });
        if (dynamic_cast<Answer*>(end.get())) return std::unique_ptr<Answer>(dynamic_cast<Answer*>(end.release()));
        throw std::runtime_error("answered with " + end->Image());
    }
    static constexpr std::uint8_t one_shot = 3; // the kind of a transaction that the answer ends
    // Gives the message a new transaction and returns its number.
    std::uint32_t begin_transaction(m::CMESSAGE& request, std::uint8_t kind = one_shot);

    // --- what the process has sent, in envelopes or without

    template <class T>
    using Condition = std::function<bool(const T&)>;

    // The next message of a class or its descendants, or null. Messages of other classes stay.
    template <class T>
    std::unique_ptr<T> next(std::chrono::milliseconds limit = {}, const Condition<T>& condition = nullptr) {
        const auto wanted = [&](const m::CMESSAGE& message) {
            const T* const member = dynamic_cast<const T*>(&message);
            return member && (!condition || condition(*member));
        };
        return std::unique_ptr<T>(dynamic_cast<T*>(inbox_.take(wanted, limit).release()));
    }
    // The same, but a std::runtime_error in place of null.
    template <class T>
    std::unique_ptr<T> wait_for(const Condition<T>& condition = nullptr) {
        auto message = next<T>(patience, condition);
        if (!message) fail_without(messages::External_Name(T{}));
        return message;
    }

    // Takes no more than so many bytes a second from now on; 0: all that come.
    void read_slowly(std::int64_t bytes_a_second) { reading_rate_ = bytes_a_second; }

    // The kernel answers for it by itself.
    PerformanceVariable performance_variable;

    // --- the end of a connection

    // No watchdog message and no connect answer any more, from now on.
    void fall_silent();
    // Closes the connection in order, after what has been sent; does nothing when the process has gone already.
    void close();
    // Ends every connection at once, in whatever state it is.
    void cut();
    // False when the process still holds a connection at the end of the time.
    bool wait_for_end(std::chrono::milliseconds limit = patience);

private:
    using Stream = dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;
    struct Connection {
        std::shared_ptr<Stream> stream;
        Gate* gate; // part of the stream
    };
    // Where all ways end.
    struct Door final : dcsd_stream::CDCSD_STREAM {
        explicit Door(Kernel& owner) : kernel(owner) {}
        void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) override { kernel.admit(std::move(chain)); }
        Kernel& kernel;
    };

    void admit(std::unique_ptr<t3streamchain::Stream_Chain> chain);
    void Dispatch_Stream(std::unique_ptr<t3streamchain::Stream_Chain> chain) override;
    void Message_Received(Stream& stream, std::unique_ptr<m::CMESSAGE> message) override;
    void Disconnected(Stream& stream, std::unique_ptr<t3inputstream::CT3INPUTSTREAMEXCEPTION> reason) override;
    void answer(Stream& stream, const m::CCONNECTMESS& request);
    void send_watchdogs(const std::stop_token& stop);
    Connection connection();
    [[noreturn]] void fail_without(std::string_view name);

    const Observer observer_;
    const taskpool_pools::Pool send_pool_;
    const taskpool_pools::Pool receive_pool_;
    dcsd_stream_imp::CDCSD_STREAM_IMP dispatcher_;
    Door door_{*this};
    Inbox inbox_;
    const std::shared_ptr<std::atomic<bool>> damage_wanted_ = std::make_shared<std::atomic<bool>>(false);
    std::atomic<std::int64_t> reading_rate_ = 0;

    std::mutex lock_; // guards what follows
    std::condition_variable_any changed_;
    Answers answers_;
    std::vector<Connection> connections_; // the last one counts; others are about to end
    std::size_t arriving_ = 0;            // connections whose two sides still get to know each other
    bool closing_ = false;
    bool silent_ = false;
    std::chrono::seconds watchdog_period_{0}; // 0: none
    bool new_period_ = false;
    std::uint32_t last_transaction_ = 0;

    Sockets sockets_;
    std::map<Way, std::unique_ptr<WayIn>> ways_;
    WayIn* chosen_ = nullptr;
    std::jthread watchdog_;
};

} // namespace stand_in
