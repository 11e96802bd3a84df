// The way to the kernel, as channels and message processing use it. The connection fills the place when the program starts.
#pragma once

#include <cstdint>

#include "messages/core/message.h"

namespace client {

// Without a connection nothing is sent and nobody is told. The message stays with the caller; sending writes the default
// priority and the sender into its header. Sender 0 is this process.
class Sender {
public:
    // To the kernel itself.
    virtual void Send_Message(m::CMESSAGE& message, std::uint32_t sender_id) = 0;
    // To another process, through the kernel; destination 0 is the kernel.
    virtual void Send_Addressed(m::CMESSAGE& message, std::uint32_t destination_id, std::int32_t transaction_id,
                                std::uint32_t sender_id) = 0;
    // By which the kernel knows this process; 0 before its connect answer.
    virtual std::uint32_t Connection_Id() = 0;

protected:
    ~Sender() = default;
};

// Both before messages are processed. A PROGRAM_ERROR for an empty place.
void set_sender(Sender& sender);
Sender& sender();

} // namespace client
