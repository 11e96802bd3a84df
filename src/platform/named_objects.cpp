#include "platform/named_objects.h"

#include <cerrno>
#include <map>
#include <mutex>
#include <string>

namespace platform {

namespace {

enum class Kind : std::uint8_t { EVENT, MUTEX };

struct Entry {
    Kind kind;
    std::weak_ptr<void> object;
};

struct Names {
    std::mutex lock;
    std::map<std::string, Entry, std::less<>> entries;
};

Names& names() {
    static Names& names = *new Names;
    return names;
}

template <class T>
struct Created {
    std::shared_ptr<T> object; // null when the name belongs to an object of the other kind
    bool existed;
};

template <class T>
Created<T> create(Kind kind, std::string_view name, auto... arguments) {
    const std::lock_guard guard(names().lock);
    auto& entries = names().entries;
    if (const auto found = entries.find(name); found != entries.end()) {
        if (const std::shared_ptr<void> object = found->second.object.lock()) {
            return {found->second.kind == kind ? std::static_pointer_cast<T>(object) : nullptr, true};
        }
    }
    std::erase_if(entries, [](const auto& entry) { return entry.second.object.expired(); });
    auto object = std::make_shared<T>(arguments...);
    entries.emplace(name, Entry{kind, object});
    return {std::move(object), false};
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

std::shared_ptr<Event> create_named_event(std::string_view name, EventState initial, EventReset reset, EventAccess) {
    return create<Event>(Kind::EVENT, name, initial, reset).object;
}

std::shared_ptr<Event> open_named_event(std::string_view name) {
    const std::lock_guard guard(names().lock);
    const auto found = names().entries.find(name);
    if (found == names().entries.end() || found->second.kind != Kind::EVENT) return nullptr;
    return std::static_pointer_cast<Event>(found->second.object.lock());
}

NamedMutex create_named_mutex(std::string_view name) {
    const auto [object, existed] = create<Mutex>(Kind::MUTEX, name);
    return {object, existed};
}

} // namespace platform
