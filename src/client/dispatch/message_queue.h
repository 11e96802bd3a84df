// The queue of the messages that the process still has to handle. One thread takes them out (see message_processing.h).
#pragma once

#include <cstdint>
#include <memory>

#include "client/dispatch/channel.h"
#include "client/dispatch/priority_queue.h"
#include "client/dispatch/queue_writer.h"
#include "foundation/containers/runnable_action.h"

namespace client {

queueprio_mpsc::TQUEUE& Message_Queue();
// The number of messages in the queue.
inline std::int32_t Queue_Count() { return Message_Queue().Count(); }

// Queues a message from the process to itself. Throws a RANGE_ERROR for a level above 15.
void Put_Message(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level);

// Queues a message from outside the process. Its level is its own priority, but at most 15. If the message has an unknown kind
// of transaction, it is dropped with an error line.
void Enqueue_Received(unicom::Channel_Message element);

// Runs the action once on the message-processing thread.
void Post_Runnable_Action(std::shared_ptr<runnableaction::CRUNNABLEACTION> action, std::uint32_t level = 10);

// Offers `Put_Message` to units that must not depend on this one.
class TMPQW_CLIENT final : public mpq::TMPQUEUEWRITER {
public:
    void Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) override;
};

// Contains the action for `Post_Runnable_Action`. This message never leaves the process.
struct CEXECRUNNABLEACTION : m::CMESSAGE {
    std::shared_ptr<runnableaction::CRUNNABLEACTION> Action;
};

} // namespace client
