#include "platform/shared/named_objects.h"

#include <cerrno>
#include <map>
#include <mutex>
#include <string>

#include "platform/shared/shared_objects.h"

namespace platform {

namespace {

struct Names {
    std::mutex lock;
    std::map<std::string, std::weak_ptr<Mutex>, std::less<>> mutexes;
};

Names& names() {
    static Names& names = *new Names;
    return names;
}

} // namespace

Mutex::Mutex() {
    pthread_mutexattr_t attributes;
    pthread_mutexattr_init(&attributes);
    pthread_mutexattr_settype(&attributes, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setrobust(&attributes, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&mutex_, &attributes);
    pthread_mutexattr_destroy(&attributes);
}

Mutex::~Mutex() { pthread_mutex_destroy(&mutex_); }

int Mutex::lock() {
    const int error = pthread_mutex_lock(&mutex_);
    return error == EOWNERDEAD ? pthread_mutex_consistent(&mutex_) : error;
}

int Mutex::unlock() { return pthread_mutex_unlock(&mutex_); }

bool is_named_mutex(std::string_view name) {
    const std::lock_guard guard(names().lock);
    const auto found = names().mutexes.find(name);
    return found != names().mutexes.end() && !found->second.expired();
}

NamedMutex create_named_mutex(std::string_view name) {
    if (SharedEvent::open(name).object) return {nullptr, true};
    const std::lock_guard guard(names().lock);
    std::erase_if(names().mutexes, [](const auto& entry) { return entry.second.expired(); });
    std::weak_ptr<Mutex>& entry = names().mutexes[std::string(name)];
    if (std::shared_ptr<Mutex> existing = entry.lock()) return {std::move(existing), true};
    auto mutex = std::make_shared<Mutex>();
    entry = mutex;
    return {std::move(mutex), false};
}

} // namespace platform
