// Faults that are no exceptions: bad accesses, an exhausted stack, `abort`.
//
// Each leaves a report in the emergency file and on the standard error output, and ends the process with code 2. Heap and locks
// may be broken by then, so the report is made of plain system calls and of a text that was ready before.
#pragma once

#include <string>

#include <signal.h>

namespace platform {

// Takes the signals over, for the whole process. `description` stands at the top of every report. Called once, from the main
// thread, whose stack gets its stand-in here.
void install_crash_signals(std::string description, std::string emergency_file);

// The process ends with code 2 in 15 seconds, whatever hangs meanwhile. Needs neither memory nor a thread.
void limit_report_time() noexcept;

// The stack on which the calling thread reports a fault, since its own may be what is exhausted. It belongs to the thread for
// as long as this object lives; every thread of the wrapper has one.
class FaultStack {
public:
    FaultStack();
    ~FaultStack();
    FaultStack(const FaultStack&) = delete;
    FaultStack& operator=(const FaultStack&) = delete;

private:
    void* memory_; // of the system, as a block of the heap may cost real memory; null: there was none left
    stack_t previous_{};
};

} // namespace platform
