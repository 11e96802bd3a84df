// A thread that ends the process if it cannot end in the normal way.
//
// Before a thread reports a fatal error, it calls `Request`. The report or the normal end of the process can block, for example
// because the heap is damaged or a lock is never released. In that case, this thread ends the process with exit code 2.
#pragma once

#include <chrono>

namespace gptask {

// Starts the thread "gptask" if it is not running. `Start` and `Stop` must not be called at the same time.
void Start();

// Ends the process at the latest after the delay. For the first caller, the function returns immediately. All later callers
// sleep until the process ends. If the thread is not running, the function does nothing. It needs no memory and no locks, and
// can be called in a signal handler.
void Request(std::chrono::nanoseconds delay);

// Ends the thread. After a `Request`, this function also sleeps until the process ends.
void Stop();

} // namespace gptask
