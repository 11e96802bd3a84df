// Everything that the process sends leaves here: to the kernel, and through it to other processes.
//
//     client::Send_Message(request);
//     client::Send_Addressed(answer, {requester}, {.priority = 14});
//
// Any thread may send, and none waits for the network. While there is no connection nothing is sent, and nobody is told. The
// message stays with the caller; its header gets the priority and the sender on the way.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <string_view>
#include <utility>

#include "messages/core/message.h"
#include "messages/stream/room.h"

namespace client {

inline constexpr std::uint32_t highest_priority = 15;

struct SendOptions {
    std::uint32_t priority = mess32::THEADER::default_priority;
    std::uint32_t sender_id = 0; // 0: this process
    std::uint8_t slot = 0;
    bool is_answer = false; // to the thread's present request: dropped when the connection `Request_Connection` has ended
};

// The number of the kernel connection by which the thread's present request came. 0: the request came by none, and its answers
// are always sent. Other answers are sent by the same connection or not at all: the next kernel's clients use the same request
// numbers, and would take a late answer for their own.
inline constinit thread_local std::int32_t Request_Connection = 0;

// Sets it for a scope. Whoever hands a request to another thread passes the number on.
class AnswersBy {
public:
    explicit AnswersBy(std::int32_t connection) : previous_(std::exchange(Request_Connection, connection)) {}
    ~AnswersBy() { Request_Connection = previous_; }
    AnswersBy(const AnswersBy&) = delete;
    AnswersBy& operator=(const AnswersBy&) = delete;

private:
    const std::int32_t previous_;
};

// To the kernel itself. Without a connection, also while one is being made, the message is dropped at once.
void Send_Message(m::CMESSAGE& message, const SendOptions& options = {});

// Another process, by its id or its name; neither is the kernel.
struct Destination {
    std::uint32_t id = 0;
    std::string_view name{};
    std::int32_t instance = 0;
    std::int32_t transaction_id = 0; // of a user's command: the receiver finds it in the message
};
// Gives the number of bytes that the message has in its envelope; 0 when it went to the kernel or was not sent.
std::size_t Send_Addressed(m::CMESSAGE& message, const Destination& destination, const SendOptions& options = {});

// For who sends much, between its messages: waits until fewer than `limit` bytes stand before the kernel. `ended` while there
// is no connection. Never under a lock: a slow kernel would stop everybody who needs it.
using dcsp_stream_queuedmsg::Room;
Room Wait_For_Room(std::size_t limit, std::chrono::milliseconds time, std::uint8_t slot = 0);

// The end of the previous run's log, once in a run, as soon as the kernel has given this process its id.
void Send_Previous_Log_Once();

// Gets every message that goes to the kernel, under the slot's lock: it must not send.
inline std::atomic<void (*)(const m::CMESSAGE& message)> Send_Hook = nullptr;

} // namespace client
