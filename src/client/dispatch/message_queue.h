// What the process has still to handle, from whoever it comes. One thread takes it out (see message_processing.h).
#pragma once

#include <cstdint>
#include <memory>

#include "client/dispatch/channel.h"
#include "client/dispatch/priority_queue.h"
#include "client/dispatch/queue_writer.h"
#include "foundation/containers/runnable_action.h"

namespace client {

queueprio_mpsc::TQUEUE& Message_Queue();
// The messages that wait in it.
inline std::int32_t Queue_Count() { return Message_Queue().Count(); }

// From the process to itself. A range error for a level above 15.
void Put_Message(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level);

// A message that came from outside, at the level of its own priority; one above the highest counts as the highest. A message
// whose transaction is of no known kind is dropped with an error line.
void Enqueue_Received(unicom::Channel_Message element);

// Runs the action once on the message-processing thread.
void Post_Runnable_Action(std::shared_ptr<runnableaction::CRUNNABLEACTION> action, std::uint32_t level = 10);

// `Put_Message` for units that do not know the queue.
class TMPQW_CLIENT final : public mpq::TMPQUEUEWRITER {
public:
    void Put(std::unique_ptr<m::CMESSAGE> message, std::uint32_t level) override;
};

// Carries the action. It exists only in the process.
struct CEXECRUNNABLEACTION : m::CMESSAGE {
    std::shared_ptr<runnableaction::CRUNNABLEACTION> Action;
};

} // namespace client
