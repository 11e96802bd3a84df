// Events and mutexes, and the names by which they are met.
//
// A named object lives as long as somebody holds it. The names are those of this process: no other process meets them yet.
#pragma once

#include <memory>
#include <string_view>

#include <pthread.h>

#include "platform/event.h"

namespace platform {

// A lock that its owner may take again. When a thread ends while it holds the mutex, the next one gets it.
class Mutex {
public:
    Mutex();
    ~Mutex();
    Mutex(const Mutex&) = delete;
    Mutex& operator=(const Mutex&) = delete;

    // 0, or the system's error code.
    int lock();
    int unlock();

private:
    pthread_mutex_t mutex_;
};

// Who may open a named event; it has no effect while names end at this process.
enum class EventAccess : std::uint8_t { OWN_ACCOUNT, SHARED_OBJECTS };

// The new event, or the one that has the name already, whose state and reset kind stay. Null when a mutex has the name.
std::shared_ptr<Event> create_named_event(std::string_view name, EventState initial, EventReset reset, EventAccess access);
// Null when no event has the name.
std::shared_ptr<Event> open_named_event(std::string_view name);

struct NamedMutex {
    std::shared_ptr<Mutex> mutex; // null when an event has the name
    bool existed = false;
};
NamedMutex create_named_mutex(std::string_view name);

} // namespace platform
