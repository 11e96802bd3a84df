// Starts the client and its threads: message processing, the watchdog of slot 0, periodic actions, and the thread that ends the
// process if nothing else does.
#pragma once

namespace client {

// Starts all units of this folder. The message packages must be registered already. Call this before there is a second thread
// and before any handler is registered.
void Start_Up();

// Creates the thread pools for the connections at the first call.
void Init_Queue_Once();

// Starts those of the threads that are not running yet. Any thread may call it.
void Start_Tasks();

// Starts these threads and the broadcast. From then on, messages from the broadcast are processed like all others. Further
// calls do nothing.
void Start_Broadcast();

// Ends the threads of `Start_Tasks` and waits until they have ended. None of these threads may call it, and no other thread may
// connect to a kernel during the call.
void Stop_Tasks();

} // namespace client
