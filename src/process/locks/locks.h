// The locks, events and mutexes of the process.
//
//     class Registry {
//         synchro::TCRITICALSECTION lock_{platform::LockPlace::databases};
//         ...
//         const synchro::Guard guard(lock_);
//
// Each object counts how often it is used. If a resource watch is installed, it lists all objects with the call chain that
// created them.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>
#include <source_location>
#include <string>
#include <string_view>

#include "base/errors.h"
#include "platform/lock_order.h"
#include "platform/shared/named_objects.h"
#include "process/diagnostics/call_chains.h"
#include "process/locks/watch_hooks.h"

namespace platform {
class SharedEvent;
}

namespace synchro {

using EVENTSEMERROR = errors::Named<"SYNCHRO.EVENTSEMERROR">;
using MUTEXSEMERROR = errors::Named<"SYNCHRO.MUTEXSEMERROR">;

using platform::EventAccess;
using platform::EventReset;
using platform::EventState;
using platform::LockPlace;
using platform::WaitResult;

// Identifies an object in the resource watch.
struct Registration {
    std::uint64_t id = 0; // 0 if it is not registered
    tbutils::TCALLCHAIN creation_chain{};
};

// --- Critical sections ---

// A recursive lock: the thread that holds it can enter it again, and must then leave it as often. It is a member of the
// structure that it protects.
class TCRITICALSECTION {
public:
    // Creates a lock that is not initialised yet. Its owner calls `Initialize` later.
    constexpr TCRITICALSECTION() noexcept = default;
    // Creates an initialised lock without a name.
    explicit TCRITICALSECTION(LockPlace place);
    ~TCRITICALSECTION();
    TCRITICALSECTION(const TCRITICALSECTION&) = delete;
    TCRITICALSECTION& operator=(const TCRITICALSECTION&) = delete;

private:
    enum class State : std::uint8_t { NEW, INITIALISED, DELETED };

    void lock_blocked();

    std::recursive_mutex mutex_;
    State state_ = State::NEW;
    LockPlace place_ = LockPlace::none;
    std::int32_t tries_ = 0; // number of attempts before the thread sleeps
    // These are changed only by the thread that holds the lock. They are atomic because the resource watch reads them without
    // the lock.
    std::atomic<std::uint64_t> blocked_ = 0;
    std::atomic<std::uint64_t> nonblocked_ = 0;
    Registration registration_;

    friend void Initialize(TCRITICALSECTION&, std::string_view, LockPlace);
    friend void Delete(TCRITICALSECTION&);
    friend void Enter(TCRITICALSECTION&, const std::source_location&);
    friend bool Try_Enter(TCRITICALSECTION&, const std::source_location&);
    friend void Leave(TCRITICALSECTION&);
    friend bool Is_Initialized(const TCRITICALSECTION&);
    friend std::uint64_t Registration_Id(const TCRITICALSECTION&);
    friend std::string Image_Critical_Section(const TCRITICALSECTION&);
};

// Throws PROGRAM_ERROR if the lock is already initialised or was deleted. The name is used only in this error message. The
// place is the position in the lock order. It is not necessary for a lock under which no other lock is taken.
void Initialize(TCRITICALSECTION& lock, std::string_view name = {}, LockPlace place = LockPlace::none);
// Ends the use of the lock; the destructor also does this. Throws PROGRAM_ERROR if the lock is not initialised.
void Delete(TCRITICALSECTION& lock);
void Enter(TCRITICALSECTION& lock, const std::source_location& where = std::source_location::current());
// Enters the lock only if this is possible without waiting. It does not count as a use.
bool Try_Enter(TCRITICALSECTION& lock, const std::source_location& where = std::source_location::current());
void Leave(TCRITICALSECTION& lock);
bool Is_Initialized(const TCRITICALSECTION& lock);
std::uint64_t Registration_Id(const TCRITICALSECTION& lock);

// Holds the lock until the end of the block.
class [[nodiscard]] Guard {
public:
    explicit Guard(TCRITICALSECTION& lock, const std::source_location& where = std::source_location::current()) : lock_(lock) {
        Enter(lock_, where);
    }
    ~Guard() { Leave(lock_); }
    Guard(const Guard&) = delete;
    Guard& operator=(const Guard&) = delete;

private:
    TCRITICALSECTION& lock_;
};

// Sets how often a thread tries to take a lock before it sleeps. This changes only locks that are initialised later. With a
// negative number they use the default.
void Set_Spin_Count(std::int32_t count);

// --- Events ---

// An event of this process, an event that several processes share, or none.
struct EventHandle {
    std::shared_ptr<platform::Event> own;
    std::shared_ptr<platform::SharedEvent> named;

    explicit operator bool() const { return own || named; }
};

class TEVSEM {
public:
    TEVSEM() = default;
    ~TEVSEM();
    TEVSEM(const TEVSEM&) = delete;
    TEVSEM& operator=(const TEVSEM&) = delete;

private:
    EventHandle handle_;
    Registration registration_;
    std::atomic<std::uint64_t> signalled_ = 0;
    std::atomic<std::uint64_t> timed_out_ = 0;
    std::atomic<std::uint64_t> other_ = 0;

    friend void Create_Event(TEVSEM&, EventState, EventReset);
    friend void Create_Named_Event(TEVSEM&, std::string_view, EventState, EventReset, EventAccess);
    friend bool Open_Named_Event(TEVSEM&, std::string_view);
    friend void Set_Event(TEVSEM&);
    friend void Reset_Event(TEVSEM&);
    friend WaitResult Wait_Event(TEVSEM&, std::int32_t);
    friend void Close_Event(TEVSEM&);
    friend const EventHandle& Event_Handle(const TEVSEM&);
    friend std::string Image_Event(const TEVSEM&);
};

// Throws EVENTSEMERROR if the event cannot be created.
void Create_Event(TEVSEM& event, EventState initial, EventReset reset);
// All processes of the computer can use a named event. If an event with this name exists, it is opened.
void Create_Named_Event(TEVSEM& event, std::string_view name, EventState initial, EventReset reset, EventAccess access);
// Returns false if no process has opened an event with this name.
bool Open_Named_Event(TEVSEM& event, std::string_view name);

// All these functions throw EVENTSEMERROR if the event is not open.
void Set_Event(TEVSEM& event);
void Reset_Event(TEVSEM& event);
// The timeout is in milliseconds; -1 means no limit, and a smaller number throws a range error. The waiting thread can destroy
// the event as soon as this function returns.
WaitResult Wait_Event(TEVSEM& event, std::int32_t timeout);

// The destructor also does this.
void Close_Event(TEVSEM& event);
const EventHandle& Event_Handle(const TEVSEM& event);

// --- Mutexes ---

class TMUTEX {
public:
    TMUTEX() = default;
    ~TMUTEX();
    TMUTEX(const TMUTEX&) = delete;
    TMUTEX& operator=(const TMUTEX&) = delete;

private:
    std::shared_ptr<platform::Mutex> handle_;
    Registration registration_;

    friend void Create_Mutex(TMUTEX&);
    friend bool Create_Named_Mutex(TMUTEX&, std::string_view, bool);
    friend void Wait_Mutex(TMUTEX&);
    friend void Release_Mutex(TMUTEX&);
    friend void Close_Mutex(TMUTEX&);
    friend std::string Image_Mutex(const TMUTEX&);
};

void Create_Mutex(TMUTEX& mutex);
// Returns false if an event has this name, or if a mutex has it and `accept_existing` is false.
bool Create_Named_Mutex(TMUTEX& mutex, std::string_view name, bool accept_existing);
// Waits without a limit. Throws MUTEXSEMERROR if the mutex cannot be taken. If its owner has ended, the mutex can still be
// taken.
void Wait_Mutex(TMUTEX& mutex);
// Throws MUTEXSEMERROR if the thread does not hold the mutex.
void Release_Mutex(TMUTEX& mutex);
// The destructor also does this.
void Close_Mutex(TMUTEX& mutex);

// --- Resource watch ---

// The text for an object in the list of the resource watch.
std::string Image_Critical_Section(const TCRITICALSECTION& lock);
std::string Image_Event(const TEVSEM& event);
std::string Image_Mutex(const TMUTEX& mutex);

// The entry for an object in the list of the resource watch. Two entries are equal if they describe the same object.
template <class Object, std::string (*image)(const Object&)>
class Descriptor final : public resourcewatch::CRESOURCEDESCRIPTOR {
public:
    explicit Descriptor(const Object& object) : object_(&object) {}
    std::string Image() const override { return image(*object_); }
    bool operator==(const Descriptor& other) const { return object_ == other.object_; }

private:
    const Object* object_;
};
using CRD_CRITICALSECTION = Descriptor<TCRITICALSECTION, &Image_Critical_Section>;
using CRD_EVSEM = Descriptor<TEVSEM, &Image_Event>;
using CRD_MUTEX = Descriptor<TMUTEX, &Image_Mutex>;

// --- Inline, because every access to shared data uses them ---

inline void Enter(TCRITICALSECTION& lock, const std::source_location& where) {
    platform::lock_order::entering(lock.place_, &lock, where);
    std::atomic<std::uint64_t>* entries = &lock.nonblocked_;
    if (!lock.mutex_.try_lock()) {
        lock.lock_blocked();
        entries = &lock.blocked_;
    }
    entries->store(entries->load(std::memory_order_relaxed) + 1, std::memory_order_relaxed);
}

inline void Leave(TCRITICALSECTION& lock) {
    platform::lock_order::left(lock.place_, &lock);
    lock.mutex_.unlock();
}

} // namespace synchro
