// The locks, events and mutexes of the process.
//
//     class Registry {
//         synchro::TCRITICALSECTION lock_{platform::LockPlace::databases};
//         ...
//         const synchro::Guard guard(lock_);
//
// Each object counts its uses, and while a resource watch is installed it is listed there with the calls that created it.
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

// What an object is known by in the resource watch.
struct Registration {
    std::uint64_t id = 0; // 0: not registered
    tbutils::TCALLCHAIN creation_chain{};
};

// --- Critical sections ---

// A lock that the thread that holds it may enter again, and must leave as often. It lives inside the structure that it
// protects.
class TCRITICALSECTION {
public:
    // Not yet initialised: for a lock whose owner does that at its own start.
    constexpr TCRITICALSECTION() noexcept = default;
    // Initialised at once, without a name.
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
    std::int32_t tries_ = 0; // before the lock blocks
    // Changed only under the lock; atomic because the resource watch reads them from outside.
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

// PROGRAM_ERROR for a lock that is or was initialised. The name serves only the text of that failure. A leaf lock needs no
// place.
void Initialize(TCRITICALSECTION& lock, std::string_view name = {}, LockPlace place = LockPlace::none);
// The lock's end, which its destructor brings, too. PROGRAM_ERROR for one that is not initialised.
void Delete(TCRITICALSECTION& lock);
void Enter(TCRITICALSECTION& lock, const std::source_location& where = std::source_location::current());
// Enters only when that needs no waiting, and counts nothing.
bool Try_Enter(TCRITICALSECTION& lock, const std::source_location& where = std::source_location::current());
void Leave(TCRITICALSECTION& lock);
bool Is_Initialized(const TCRITICALSECTION& lock);
std::uint64_t Registration_Id(const TCRITICALSECTION& lock);

// Holds the lock from here to the end of the block.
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

// How often a lock tries before it blocks. It reaches the locks that are initialised afterwards; below 0 they keep the default.
void Set_Spin_Count(std::int32_t count);

// --- Events ---

// An event of this process, one that processes share, or none.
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

// EVENTSEMERROR when the event cannot be created.
void Create_Event(TEVSEM& event, EventState initial, EventReset reset);
// Every process of the computer can meet it. A name that exists gives the existing event.
void Create_Named_Event(TEVSEM& event, std::string_view name, EventState initial, EventReset reset, EventAccess access);
// False when nobody holds an event of that name.
bool Open_Named_Event(TEVSEM& event, std::string_view name);

// These raise EVENTSEMERROR for an event that is not open.
void Set_Event(TEVSEM& event);
void Reset_Event(TEVSEM& event);
// Milliseconds, or -1 for no limit; less is a range error. The thread may destroy the event as soon as the wait returns.
WaitResult Wait_Event(TEVSEM& event, std::int32_t timeout);

// The destructor does it, too.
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
// False when the name is taken: by a mutex, unless `accept_existing`, or by an event.
bool Create_Named_Mutex(TMUTEX& mutex, std::string_view name, bool accept_existing);
// Waits without limit. MUTEXSEMERROR when the mutex cannot be had; one whose owner has died can.
void Wait_Mutex(TMUTEX& mutex);
// MUTEXSEMERROR for a thread that does not hold it.
void Release_Mutex(TMUTEX& mutex);
// The destructor does it, too.
void Close_Mutex(TMUTEX& mutex);

// --- Resource watch ---

// What the watch's list says of an object.
std::string Image_Critical_Section(const TCRITICALSECTION& lock);
std::string Image_Event(const TEVSEM& event);
std::string Image_Mutex(const TMUTEX& mutex);

// An object's entry in the watch's list; two entries are equal when they describe the same object.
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

// --- What every access to a shared table runs through ---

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
