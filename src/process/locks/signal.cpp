#include "process/locks/signal.h"

namespace itsignal {

void Create(TSIGNAL& signal, synchro::LockPlace place) {
    synchro::Initialize(signal.lock, {}, place);
    synchro::Create_Event(signal.event, synchro::EventState::NOT_SIGNALLED, synchro::EventReset::MANUAL);
}

void Destroy(TSIGNAL& signal) {
    synchro::Delete(signal.lock);
    synchro::Close_Event(signal.event);
}

void Lock(TSIGNAL& signal, const std::source_location& where) { synchro::Enter(signal.lock, where); }

void Unlock(TSIGNAL& signal) { synchro::Leave(signal.lock); }

void Wait(TSIGNAL& signal) { Wait_Timeout(signal, -1); }

synchro::WaitResult Wait_Timeout(TSIGNAL& signal, std::int32_t milliseconds) {
    signal.armed = true;
    synchro::Leave(signal.lock);
    const synchro::WaitResult result = synchro::Wait_Event(signal.event, milliseconds);
    synchro::Reset_Event(signal.event);
    synchro::Enter(signal.lock);
    return result;
}

void Signal(TSIGNAL& signal) {
    const bool wanted = signal.armed;
    signal.armed = false;
    synchro::Leave(signal.lock);
    if (wanted) synchro::Set_Event(signal.event);
}

} // namespace itsignal
