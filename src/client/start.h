// The client's start, and its threads: message processing, the watchdog of slot 0, periodic actions and safe termination.
#pragma once

namespace client {

// Start of all units of this folder, before any thread runs and any handler is registered; the message packages must be
// registered.
void Start_Up();

// Makes the worker pools of the connections at the first call.
void Init_Queue_Once();

// Each thread is started once, however often this is called, and from wherever.
void Start_Tasks();

// Once, however often it is called: these threads, and the broadcast, whose messages then arrive like all others.
void Start_Broadcast();

// Ends the threads of `Start_Tasks` and waits until they have ended. Neither of them may call it, nor may another thread
// connect meanwhile.
void Stop_Tasks();

} // namespace client
