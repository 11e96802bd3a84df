// A lock with a wake-up: one thread waits under the lock until another one has changed what the lock guards.
//
//     itsignal::Lock(signal);                        itsignal::Lock(signal);
//     while (empty) itsignal::Wait(signal);          append something
//     take something                                 itsignal::Signal(signal); // leaves the lock, too
//     itsignal::Unlock(signal);
#pragma once

#include <cstdint>

#include "process/locks/locks.h"

namespace itsignal {

// Between `Create` and `Destroy` any number of threads may signal, and one at a time may wait.
struct TSIGNAL {
    synchro::TCRITICALSECTION lock;
    // Whether a signal is wanted. It starts as True, so that a signal before the first wait is not lost.
    bool armed = true;
    synchro::TEVSEM event;
};

// The place is that of the signal's lock in the lock order.
void Create(TSIGNAL& signal, synchro::LockPlace place = synchro::LockPlace::none);
void Destroy(TSIGNAL& signal);

void Lock(TSIGNAL& signal, const std::source_location& where = std::source_location::current());
void Unlock(TSIGNAL& signal);

// These are called under the lock, leave it while they wait, and return under it. The caller looks again at what it waits for:
// a wait may end without a change.
void Wait(TSIGNAL& signal);
synchro::WaitResult Wait_Timeout(TSIGNAL& signal, std::int32_t milliseconds); // -1: no limit

// Called under the lock after a change; leaves the lock and wakes the waiting thread.
void Signal(TSIGNAL& signal);

} // namespace itsignal
