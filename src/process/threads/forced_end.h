// The thread that ends the process when nothing else does.
//
// Whoever begins to report a fatal error first asks it for the process's end. If the report and the orderly end hang, in a
// broken heap or behind a lock that nobody will leave, the process still ends in time, with exit code 2.
#pragma once

#include <chrono>

namespace gptask {

// Starts the thread "gptask" unless it runs. Callers of `Start` and `Stop` take turns.
void Start();

// The process ends after the delay at the latest; the first caller goes on at once. Every later one sleeps until then. Without
// the thread this does nothing. It needs neither memory nor locks and may be called from a signal handler.
void Request(std::chrono::nanoseconds delay);

// Ends the thread. After a request it sleeps like another one.
void Stop();

} // namespace gptask
