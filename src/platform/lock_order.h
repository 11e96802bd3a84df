// The order in which a thread may take the locks of the process, and its check.
//
// A lock that can be held while another one is taken has a place in this order; a thread that holds it enters only locks of
// later places. Two locks of one place are never held together. Leaf locks have no place. Builds with assertions check every
// entry and end the process with a report that names both places, even when no second thread was there to meet; others check
// nothing.
#pragma once

#include <cstdint>
#include <mutex>
#include <source_location>

namespace platform {

// Outermost first.
enum class LockPlace : std::uint8_t {
    none,
    // Under these two SQL may run, so no registry's lock is held where they are entered.
    table_catalogue,
    connect,
    transactions,
    trigger,
    blob_transfer,
    client_contexts,
    performance_variable,
    databases,
    one_database,
    connection_slot,
    redundancy_state,
    broadcast_interfaces,
    transaction_store,
    recorder,
    console_hub,
    send_queue,
};

namespace lock_order {

#ifdef NDEBUG

inline void entering(LockPlace, const void*, const std::source_location&) noexcept {}
inline void entered(LockPlace, const void*, const std::source_location&) noexcept {}
inline void left(LockPlace, const void*) noexcept {}

#else

// Before the calling thread waits for `lock`; a lock that it holds already may be entered again at any time.
void entering(LockPlace place, const void* lock, const std::source_location& where) noexcept;
// After an entry that did not wait: it cannot block anybody, so only what follows it is checked against it.
void entered(LockPlace place, const void* lock, const std::source_location& where) noexcept;
// Once for each entry.
void left(LockPlace place, const void* lock) noexcept;

#endif

} // namespace lock_order

// A re-entrant lock with its place, for `std::lock_guard`. The report names the line that made the lock.
class OrderedMutex {
public:
    OrderedMutex() = default;
    explicit OrderedMutex(LockPlace place, const std::source_location& where = std::source_location::current())
        : place_(place), where_(where) {}

    void lock() {
        lock_order::entering(place_, this, where_);
        mutex_.lock();
    }
    void unlock() {
        lock_order::left(place_, this);
        mutex_.unlock();
    }

private:
    std::recursive_mutex mutex_;
    LockPlace place_ = LockPlace::none;
    std::source_location where_;
};

} // namespace platform
