// The order in which a thread may take the locks of the process, and a check of this order. It prevents deadlocks.
//
// Every lock that can be held while another one is taken has a place in this order. A thread that holds such a lock may only
// take locks with a later place. A thread never holds two locks with the same place. Locks under which no other lock is taken
// need no place. Builds with assertions check each use of a lock. A violation ends the process with a report that names both
// places, even if no deadlock has occurred. Builds without assertions check nothing.
#pragma once

#include <cstdint>
#include <mutex>
#include <source_location>

namespace platform {

// From the outermost lock to the innermost one.
enum class LockPlace : std::uint8_t {
    none,
    large_answer, // a worker that holds it may wait for the network
    // SQL may run while one of the next two locks is held. Therefore, a thread must not hold the lock of a registry when it
    // takes them.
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

// To be called before the calling thread waits for `lock`. A thread may always take a lock again that it already holds.
void entering(LockPlace place, const void* lock, const std::source_location& where) noexcept;
// To be called after a lock was taken without waiting. Such a call cannot cause a deadlock, so it is not checked
// itself. Locks that the thread takes later are checked against this one.
void entered(LockPlace place, const void* lock, const std::source_location& where) noexcept;
// To be called once for each entry.
void left(LockPlace place, const void* lock) noexcept;

#endif

} // namespace lock_order

// A recursive mutex with a place in the lock order, for `std::lock_guard`. A report names the line where the mutex was created.
class OrderedMutex {
public:
    OrderedMutex() = default;
    explicit OrderedMutex(LockPlace place, const std::source_location& where = std::source_location::current())
        : place_(place), where_(where) {}

    void lock() {
        lock_order::entering(place_, this, where_);
        mutex_.lock();
    }
    bool try_lock() {
        if (!mutex_.try_lock()) return false;
        lock_order::entering(place_, this, where_);
        return true;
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
