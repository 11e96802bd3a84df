// Mutexes with names, and the access rights of named events.
//
// A named object exists as long as somebody holds it. A named event is visible to all processes of the computer (see
// shared_objects.h), a named mutex only inside this process.
#pragma once

#include <memory>
#include <string_view>

#include <pthread.h>

#include "platform/event.h"

namespace platform {

// A recursive mutex. When a thread ends while it holds the mutex, the next waiting thread gets it.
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

// Who may open a named event.
enum class EventAccess : std::uint8_t { OWN_ACCOUNT, SHARED_OBJECTS };

// Whether a mutex has this name. An event cannot have the name of a mutex.
bool is_named_mutex(std::string_view name);

struct NamedMutex {
    std::shared_ptr<Mutex> mutex; // null when an event already has the name
    bool existed = false;
};
NamedMutex create_named_mutex(std::string_view name);

} // namespace platform
