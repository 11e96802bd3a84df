// A lock with a signal: one thread waits until another thread has changed the data that the lock protects.
//
//     itsignal::Lock(signal);                        itsignal::Lock(signal);
//     while (empty) itsignal::Wait(signal);          append something
//     take something                                 itsignal::Signal(signal); // also leaves the lock
//     itsignal::Unlock(signal);
#pragma once

#include <cstdint>

#include "process/locks/locks.h"

namespace itsignal {

// Between `Create` and `Destroy`, any number of threads can send signals, but only one thread at a time can wait.
struct TSIGNAL {
    synchro::TCRITICALSECTION lock;
    // True if a signal must wake a thread. It is true at first, so that a signal before the first wait is not lost.
    bool armed = true;
    synchro::TEVSEM event;
};

// `place` is the position of the lock in the lock order.
void Create(TSIGNAL& signal, synchro::LockPlace place = synchro::LockPlace::none);
void Destroy(TSIGNAL& signal);

void Lock(TSIGNAL& signal, const std::source_location& where = std::source_location::current());
void Unlock(TSIGNAL& signal);

// The caller holds the lock. Both functions release it while they wait, and hold it again when they return. A wait can end
// without a change, so the caller must check its condition again.
void Wait(TSIGNAL& signal);
synchro::WaitResult Wait_Timeout(TSIGNAL& signal, std::int32_t milliseconds); // -1: no limit

// Called after a change by the thread that holds the lock. Releases the lock and wakes the waiting thread.
void Signal(TSIGNAL& signal);

} // namespace itsignal
