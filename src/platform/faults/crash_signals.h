// Handles fatal signals: invalid memory accesses, stack overflows, `abort`.
//
// The handler writes a report to the emergency file and to standard error, and ends the process with code 2. The heap and the
// locks may be damaged at that moment. Therefore, the handler uses only system calls and a description that was prepared
// before.
#pragma once

#include <string>

#include <signal.h>

namespace platform {

// Installs the signal handlers for the whole process. `description` is printed at the top of every report. To be called once,
// from the main thread, because this call also creates the main thread's `FaultStack`.
void install_crash_signals(std::string description, std::string emergency_file);

// Makes sure that the process ends with code 2 after at most 15 seconds, even if writing the report hangs. Needs no memory and
// no thread.
void limit_report_time() noexcept;

// The alternative signal stack of the calling thread. The signal handler runs on it, because the thread's own stack may be
// full. The thread uses it as long as this object lives. Every `platform::Thread` has one.
class FaultStack {
public:
    FaultStack();
    ~FaultStack();
    FaultStack(const FaultStack&) = delete;
    FaultStack& operator=(const FaultStack&) = delete;

private:
    void* memory_; // from `mmap`, which uses no real memory until the stack is used; null when it has failed
    stack_t previous_{};
};

} // namespace platform
