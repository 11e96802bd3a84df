// Sends messages to the kernel, and through the kernel to other processes.
//
//     client::Send_Message(request);
//     client::Send_Addressed(answer, {requester}, {.priority = 14});
//
// Any thread may send, and sending never waits for the network. Without a connection, a message is dropped and the caller is
// not told. The caller keeps the message, but sending writes the priority and the sender into its header.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <utility>

#include "messages/core/message.h"
#include "messages/stream/room.h"

namespace dcsp_stream_queuedmsg {
class CDCSP_STREAM_QUEUEDMSG;
}

namespace client {

inline constexpr std::uint32_t highest_priority = 15;

struct SendOptions {
    std::uint32_t priority = mess32::THEADER::default_priority;
    std::uint32_t sender_id = 0; // 0: this process
    std::uint8_t slot = 0;
    bool is_answer = false; // to the thread's present request: dropped if the connection `Request_Connection` has ended
};

// The number of the kernel connection that has delivered the thread's present request. The answers are sent over the same
// connection or not at all. Otherwise, a late answer could go to a client of the next kernel that uses the same request number
// for a request of its own. 0: the request did not come from a kernel connection, and its answers are always sent.
inline constinit thread_local std::int32_t Request_Connection = 0;

// Sets `Request_Connection` for a scope. Code that hands a request to another thread must pass the number on.
class AnswersBy {
public:
    explicit AnswersBy(std::int32_t connection) : previous_(std::exchange(Request_Connection, connection)) {}
    ~AnswersBy() { Request_Connection = previous_; }
    AnswersBy(const AnswersBy&) = delete;
    AnswersBy& operator=(const AnswersBy&) = delete;

private:
    const std::int32_t previous_;
};

// Sends a message to the kernel itself. Without a connection, and also while one is being established, the message is dropped
// immediately.
void Send_Message(m::CMESSAGE& message, const SendOptions& options = {});

// Sends a message on a stream that is not open for all senders yet.
void Send_On(dcsp_stream_queuedmsg::CDCSP_STREAM_QUEUEDMSG& stream, m::CMESSAGE& message, const SendOptions& options);

// Another process, which is identified by its id or its name. Without both, the destination is the kernel.
struct Destination {
    std::uint32_t id = 0;
    std::string_view name{};
    std::int32_t instance = 0;
    std::int32_t transaction_id = 0; // of a user's command; the receiver finds it in the message
};
// Returns the size of the message in its envelope, in bytes; 0 if the message went to the kernel itself or was not sent.
std::size_t Send_Addressed(m::CMESSAGE& message, const Destination& destination, const SendOptions& options = {});

// The next three functions concern the connection by which the thread's present request has come. If it has ended, they return
// `ended`, a time that never comes, and false.

// For a caller that sends a lot of data, to be called before each message, with its size. Waits, at most for `time`, until most
// of such data has left the queue to the kernel. Only one thread at a time may do this, until it has sent its message. Never
// call this while you hold a lock that is also needed for other work than sending such data: a slow kernel would block every
// thread that needs the lock.
using dcsp_stream_queuedmsg::Room;
Room Wait_For_Room(std::size_t size, std::chrono::milliseconds time);

// Returns the time at which everything that was sent before this call has been written to the network.
using dcsp_stream_queuedmsg::not_yet;
using dcsp_stream_queuedmsg::TimeToCome;
TimeToCome When_Written();
// Waits until that time has come, but not longer than `most`; not at all if this is negative. Returns whether it has come.
bool Wait_Until(const TimeToCome& time, std::chrono::milliseconds most);

// Sends the end of the previous run's log to the kernel, once in each run. Does nothing until the kernel has given this process
// its id.
void Send_Previous_Log_Once();

// Called for every message to the kernel itself, on the thread that sends it. It must not send messages.
inline std::atomic<void (*)(const m::CMESSAGE& message)> Send_Hook = nullptr;

} // namespace client
