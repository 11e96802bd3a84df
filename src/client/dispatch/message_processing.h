// The thread that handles every message that reaches the process, one at a time.
//
// Handlers, contexts and runnable actions all run on this thread. So they need no locks to protect them from each other, but a
// slow one delays all messages that are waiting. If the handling of a message fails, only this message is lost, and the thread
// continues.
#pragma once

#include "client/dispatch/channel.h"

namespace client {

// The function of the thread. It returns when it takes an element without a message from the queue.
void TProcesMessage_Task();

// Calls `step` for a message from outside the process. If `step` throws, this writes an error line, and aborts the transaction
// if the message has begun one. The process ends only if the memory is exhausted.
void Take_Step(unicom::Channel_Message& element, void (*step)(unicom::Channel_Message& element));

} // namespace client
