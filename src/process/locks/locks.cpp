#include "process/locks/locks.h"

#include <cerrno>
#include <chrono>
#include <optional>

#include "base/checked.h"
#include "foundation/text/numbers/image.h"
#include "foundation/text/numbers/number_texts.h"
#include "platform/shared/shared_objects.h"

namespace synchro {

namespace {

std::atomic<std::int32_t> spin_count = -1;
constexpr std::int32_t default_spin_count = 100;

// This function is always inlined into the function that creates the object, so that the call chain starts with that function
// and its caller.
template <class Descriptor>
[[gnu::always_inline]] inline void announce(Registration& registration, std::string_view kind, const auto& object) {
    if (!resourcewatch::On_Register) return;
    registration.creation_chain = tbutils::Call_Chain();
    registration.id = resourcewatch::On_Register(kind, std::make_unique<Descriptor>(object));
}

void withdraw(Registration& registration) {
    if (resourcewatch::On_Unregister) resourcewatch::On_Unregister(registration.id);
    registration = {};
}

template <class Error>
[[noreturn]] void fail(const void* handle, int code) {
    throw Error("hSem =" + number::image(reinterpret_cast<std::uintptr_t>(handle)) + ", error =" + number::image(code));
}

// Returns the object of a handle. Throws if the handle is not open.
template <class Error>
auto& opened(const auto& handle) {
    if (!handle) fail<Error>(nullptr, EBADF);
    return *handle;
}

void add_one(std::atomic<std::uint64_t>& counter) { counter.fetch_add(1, std::memory_order_relaxed); }

std::string blocked_share(std::uint64_t blocked, std::uint64_t total) {
    if (total == 0) return "0";
    return com_lib::Float_Image_Local(static_cast<double>(blocked) / static_cast<double>(total), 10, 0, true);
}

} // namespace

// --- Critical sections ---

TCRITICALSECTION::TCRITICALSECTION(LockPlace place) { Initialize(*this, {}, place); }

TCRITICALSECTION::~TCRITICALSECTION() {
    if (state_ == State::INITIALISED) Delete(*this);
}

// Most locks are held for a shorter time than a thread needs to sleep and wake up. So the thread first tries several times to
// take the lock before it sleeps.
void TCRITICALSECTION::lock_blocked() {
    for (std::int32_t left = platform::may_look() ? tries_ : 0; left > 0; --left) {
        __builtin_ia32_pause();
        if (mutex_.try_lock()) return;
    }
    mutex_.lock();
}

[[gnu::noinline]] void Initialize(TCRITICALSECTION& lock, std::string_view name, LockPlace place) {
    if (lock.state_ != TCRITICALSECTION::State::NEW) {
        throw errors::PROGRAM_ERROR("Critical section '" + std::string(name) + "' already initialized.");
    }
    const std::int32_t count = spin_count;
    lock.tries_ = count >= 0 ? count : default_spin_count;
    lock.place_ = place;
    announce<CRD_CRITICALSECTION>(lock.registration_, "CS", lock);
    lock.state_ = TCRITICALSECTION::State::INITIALISED;
}

void Delete(TCRITICALSECTION& lock) {
    if (!Is_Initialized(lock)) throw errors::PROGRAM_ERROR("Delete of uninitialized critical section");
    withdraw(lock.registration_);
    lock.state_ = TCRITICALSECTION::State::DELETED;
}

bool Try_Enter(TCRITICALSECTION& lock, const std::source_location& where) {
    if (!lock.mutex_.try_lock()) return false;
    platform::lock_order::entered(lock.place_, &lock, where);
    return true;
}

bool Is_Initialized(const TCRITICALSECTION& lock) { return lock.state_ == TCRITICALSECTION::State::INITIALISED; }

std::uint64_t Registration_Id(const TCRITICALSECTION& lock) { return lock.registration_.id; }

void Set_Spin_Count(std::int32_t count) { spin_count = count; }

std::string Image_Critical_Section(const TCRITICALSECTION& lock) {
    const std::uint64_t blocked = lock.blocked_.load(std::memory_order_relaxed);
    const std::uint64_t nonblocked = lock.nonblocked_.load(std::memory_order_relaxed);
    return "nEnterBlocked =" + number::image(blocked) + "; nEnterNonblocked =" + number::image(nonblocked) +
           "; blocked/total = " + blocked_share(blocked, blocked + nonblocked) +
           "; tb = " + tbutils::Image(lock.registration_.creation_chain);
}

// --- Events ---

TEVSEM::~TEVSEM() {
    if (handle_) Close_Event(*this);
}

[[gnu::noinline]] void Create_Event(TEVSEM& event, EventState initial, EventReset reset) {
    if (event.handle_) Close_Event(event);
    event.handle_.own = std::make_shared<platform::Event>(initial, reset);
    announce<CRD_EVSEM>(event.registration_, "EVENT", event);
}

[[gnu::noinline]] void Create_Named_Event(TEVSEM& event, std::string_view name, EventState initial, EventReset reset,
                                          EventAccess access) {
    if (event.handle_) Close_Event(event);
    if (platform::is_named_mutex(name)) throw EVENTSEMERROR("error =" + number::image(platform::existing_object));
    auto [named, code] = platform::SharedEvent::create(name, initial, reset, access);
    if (!named) throw EVENTSEMERROR("error =" + number::image(code));
    event.handle_.named = std::move(named);
    announce<CRD_EVSEM>(event.registration_, "EVENT", event);
}

[[gnu::noinline]] bool Open_Named_Event(TEVSEM& event, std::string_view name) {
    if (event.handle_) Close_Event(event);
    event.handle_.named = platform::SharedEvent::open(name).object;
    if (!event.handle_) return false;
    announce<CRD_EVSEM>(event.registration_, "EVENT", event);
    return true;
}

void Set_Event(TEVSEM& event) {
    // The copy is necessary because the thread that is woken can immediately destroy the event.
    const std::shared_ptr<platform::SharedEvent> named = event.handle_.named;
    if (!named) return opened<EVENTSEMERROR>(event.handle_.own).set();
    if (const int error = named->set()) fail<EVENTSEMERROR>(named.get(), error);
}

void Reset_Event(TEVSEM& event) {
    const auto& [own, named] = event.handle_;
    if (!named) return opened<EVENTSEMERROR>(own).reset();
    if (const int error = named->reset()) fail<EVENTSEMERROR>(named.get(), error);
}

WaitResult Wait_Event(TEVSEM& event, std::int32_t timeout) {
    if (timeout < -1) checked::fail("time-out below -1");
    if (!event.handle_) {
        add_one(event.other_);
        fail<EVENTSEMERROR>(nullptr, EBADF);
    }
    std::optional<std::chrono::milliseconds> limit;
    if (timeout >= 0) limit = std::chrono::milliseconds(timeout);
    WaitResult result = WaitResult::TIMED_OUT;
    if (const auto& [own, named] = event.handle_; own) {
        result = own->wait(limit);
    } else if (const auto woken = platform::wait_for_first({named.get()}, limit).by; woken == platform::Woken::By::ENTRY) {
        result = WaitResult::SIGNALLED;
    } else if (woken == platform::Woken::By::FAILURE) {
        add_one(event.other_);
        fail<EVENTSEMERROR>(named.get(), errno);
    }
    add_one(result == WaitResult::SIGNALLED ? event.signalled_ : event.timed_out_);
    return result;
}

void Close_Event(TEVSEM& event) {
    withdraw(event.registration_);
    event.handle_ = {};
}

const EventHandle& Event_Handle(const TEVSEM& event) { return event.handle_; }

std::string Image_Event(const TEVSEM& event) {
    return "nWaitSignaled =" + number::image(event.signalled_.load()) +
           " nWaitTimeout =" + number::image(event.timed_out_.load()) + " nWaitOther =" + number::image(event.other_.load()) +
           "; tb = " + tbutils::Image(event.registration_.creation_chain);
}

// --- Mutexes ---

TMUTEX::~TMUTEX() {
    if (handle_) Close_Mutex(*this);
}

[[gnu::noinline]] void Create_Mutex(TMUTEX& mutex) {
    if (mutex.handle_) Close_Mutex(mutex);
    mutex.handle_ = std::make_shared<platform::Mutex>();
    announce<CRD_MUTEX>(mutex.registration_, "MUTEX", mutex);
}

[[gnu::noinline]] bool Create_Named_Mutex(TMUTEX& mutex, std::string_view name, bool accept_existing) {
    if (mutex.handle_) Close_Mutex(mutex);
    platform::NamedMutex named = platform::create_named_mutex(name);
    if (!named.mutex || (named.existed && !accept_existing)) return false;
    mutex.handle_ = std::move(named.mutex);
    announce<CRD_MUTEX>(mutex.registration_, "MUTEX", mutex);
    return true;
}

void Wait_Mutex(TMUTEX& mutex) {
    if (const int error = opened<MUTEXSEMERROR>(mutex.handle_).lock()) fail<MUTEXSEMERROR>(mutex.handle_.get(), error);
}

void Release_Mutex(TMUTEX& mutex) {
    if (const int error = opened<MUTEXSEMERROR>(mutex.handle_).unlock()) fail<MUTEXSEMERROR>(mutex.handle_.get(), error);
}

void Close_Mutex(TMUTEX& mutex) {
    withdraw(mutex.registration_);
    mutex.handle_.reset();
}

std::string Image_Mutex(const TMUTEX& mutex) { return "tb = " + tbutils::Image(mutex.registration_.creation_chain); }

} // namespace synchro
