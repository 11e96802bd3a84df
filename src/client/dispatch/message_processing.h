// The thread that handles every message that reaches the process, one at a time.
//
// Handlers, contexts and runnable actions all run on it, so they need no lock against each other, and each holds up all
// messages behind its own. A message that cannot be handled ends alone; the thread goes on.
#pragma once

#include "client/dispatch/channel.h"

namespace client {

// The thread's body. It returns when it takes an element without a message.
void TProcesMessage_Task();

// Takes one step with a message that came from outside. What it raises ends this message: an error line, and an abort when the
// message has begun a transaction. Only exhausted memory ends the process.
void Take_Step(unicom::Channel_Message& element, void (*step)(unicom::Channel_Message& element));

} // namespace client
