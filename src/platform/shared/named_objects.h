// Events and mutexes, and the names by which they are met.
//
// A named object lives as long as somebody holds it. All processes of the computer meet an event by its name (see
// shared_objects.h); the names of mutexes end at this process.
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

// Who may open a named event.
enum class EventAccess : std::uint8_t { OWN_ACCOUNT, SHARED_OBJECTS };

// Whether a mutex has the name, which an event then cannot have.
bool is_named_mutex(std::string_view name);

struct NamedMutex {
    std::shared_ptr<Mutex> mutex; // null when an event has the name
    bool existed = false;
};
NamedMutex create_named_mutex(std::string_view name);

} // namespace platform
