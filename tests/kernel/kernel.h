// A stand-in for the system's kernel, for tests and demonstrations: a process connects to it as it does to the real kernel.
//
//     stand_in::Kernel kernel;                                  // listens on a free port
//     QuillonProcess quillon(kernel.options() + " /F2");        // see tests/program/quillon_process.h
//     kernel.wait_for<m::CCONNECTMESS>();                       // the process is connected and has its answer
//     kernel.send(request);
//     auto answer = kernel.wait_for<m::CTRANSSTATUS>();
//     order_end(kernel);                                        // see console.h
//     EXPECT_EQ(quillon.exit_code(), 0);
//
// Processes reach it over TCP/IP, and over each other transport of ways.h that the test opens. It accepts TLS when the
// "TLS_Server" settings of the program that contains it say so.
//
// A kernel serves one process at a time; when that process has gone, another one can connect. The kernel answers the connect
// request and sends watchdog messages by itself. It keeps every message that the process sends until the test asks for it.
// Several kernels can run at the same time, also with the same port on different addresses 127.0.0.N.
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

// The answer to a connect request from a kernel that belongs to no redundancy group.
m::CANSCONNECT accepting();

struct Answers {
    bool takes_connections = true; // false: closes them at once
    std::uint32_t protocol_version = version_info::Version_Record.protocol;
    std::optional<m::CANSCONNECT> connect = accepting(); // without a time, the current one is sent; nullopt: no answer
};

class Kernel final : dcsd_stream::CDCSD_STREAM, dcsp_stream_queuedmsg::Receiver {
public:
    static constexpr std::chrono::seconds patience{60}; // longer than any answer takes, even on a busy computer

    // Called with every message, on the thread that receives it and before a test can take it. A message to another process is
    // passed without its envelope.
    using Observer = std::function<void(const m::CMESSAGE&)>;

    explicit Kernel(Answers answers = {}, const std::string& address = "127.0.0.1", std::int32_t port = 0,
                    Observer observer = nullptr);
    // Cuts all connections.
    ~Kernel();

    std::int32_t port() const { return sockets_.port(); }
    // From now on, accepts connections over this transport, too. Only one thread at a time may call this.
    WayIn& open(Way way);
    // The start arguments with which a process connects to this kernel, such as "/S127.0.0.1 /P:40123". They name the transport
    // that was opened last.
    std::string options() const { return chosen_->options(); }

    // Applies to all later connections.
    void set_answers(Answers answers);

    // --- sending to the connected process; all throw std::logic_error when none is connected

    void send(const m::CMESSAGE& message);
    void send_value(const m::o::NV& value, std::uint32_t client_id, std::uint32_t value_client_id);
    // Sends the message as if it came from another process. The answers to that process arrive here, in envelopes.
    void send_from(std::uint32_t process, m::CMESSAGE& message);
    // For tests that send a lot of data: call it before each such message, with its size. It waits until the process has taken
    // most of the earlier ones.
    void wait_for_room(std::size_t size);
    // Sends raw bytes, which may be a whole frame or a part of one.
    void send_bytes(std::span<const std::uint8_t> bytes);
    // Changes one bit in the next bytes that are sent, after they have passed all filters.
    void damage_next_bytes() { *damage_wanted_ = true; }

    // Sends the request in a transaction of its own, and waits for the message that answers it. Throws std::runtime_error when
    // no message comes or it is not an `Answer`.
    template <class Answer>
    std::unique_ptr<Answer> ask(m::CMESSAGE& request) {
        const std::uint32_t number = begin_transaction(request);
        send(request);
        auto end = wait_for<m::CMESSAGE>([=](const m::CMESSAGE& message) { return message.header.transNr == number; });
        if (dynamic_cast<Answer*>(end.get())) return std::unique_ptr<Answer>(dynamic_cast<Answer*>(end.release()));
        throw std::runtime_error("answered with " + end->Image());
    }
    static constexpr std::uint8_t one_shot = 3; // the kind of a transaction that ends with the first answer
    // Makes the message the first one of a new transaction, and returns the transaction's number.
    std::uint32_t begin_transaction(m::CMESSAGE& request, std::uint8_t kind = one_shot);

    // --- messages that the process has sent, with or without an envelope

    template <class T>
    using Condition = std::function<bool(const T&)>;

    // Takes the next message of class T or of a class derived from it. Null when none has come within the time limit. All other
    // messages stay.
    template <class T>
    std::unique_ptr<T> next(std::chrono::milliseconds limit = {}, const Condition<T>& condition = nullptr) {
        const auto wanted = [&](const m::CMESSAGE& message) {
            const T* const member = dynamic_cast<const T*>(&message);
            return member && (!condition || condition(*member));
        };
        return std::unique_ptr<T>(dynamic_cast<T*>(inbox_.take(wanted, limit).release()));
    }
    // Like `next`, but waits for `patience`, and throws std::runtime_error when no such message comes.
    template <class T>
    std::unique_ptr<T> wait_for(const Condition<T>& condition = nullptr) {
        auto message = next<T>(patience, condition);
        if (!message) fail_without(messages::External_Name(T{}));
        return message;
    }

    // From now on, reads at most this number of bytes per second from the process. 0: no limit.
    void read_slowly(std::int64_t bytes_a_second) { reading_rate_ = bytes_a_second; }

    // The kernel answers the messages about this variable by itself.
    PerformanceVariable performance_variable;

    // --- ending a connection

    // From now on, sends no watchdog message and answers no connect request.
    void fall_silent();
    // Closes the connection properly, after all messages that have been sent. Does nothing when no process is connected.
    void close();
    // Cuts every connection at once, in whatever state it is.
    void cut();
    // Waits until no process is connected. Returns false when one still is at the end of the time.
    bool wait_for_end(std::chrono::milliseconds limit = patience);

private:
    using Stream = dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG;
    struct Connection {
        std::shared_ptr<Stream> stream;
        Gate* gate; // belongs to the stream
    };
    // Receives the new connections of all transports.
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
    std::vector<Connection> connections_; // the last one is in use; others are about to end
    std::size_t arriving_ = 0;            // connections whose handshake is not complete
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
