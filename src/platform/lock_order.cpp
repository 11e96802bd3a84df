#include "platform/lock_order.h"

#ifndef NDEBUG

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdio>
#include <cstdlib>
#include <span>

namespace platform::lock_order {

namespace {

constexpr std::array names = {
    "no place",         "large answer",         "table catalogue",      "connect",   "transactions", "trigger",
    "BLOB transfer",    "client contexts",      "performance variable", "databases", "one database", "connection slot",
    "redundancy state", "broadcast interfaces", "transaction store",    "recorder",  "console hub",  "send queue",
};
static_assert(names.size() == static_cast<std::size_t>(LockPlace::send_queue) + 1);

const char* name(LockPlace place) { return names[static_cast<std::size_t>(place)]; }

struct Held {
    LockPlace place;
    const void* lock;
    std::source_location where;
    std::size_t entries;
};

// The locks that a thread holds. This is plain memory without a destructor, so it can be used until the very end of the thread.
struct HeldLocks {
    std::array<Held, 64> slots;
    std::size_t count;

    std::span<Held> all() { return {slots.data(), count}; }

    bool enter_again(const void* lock) {
        for (Held& held : all()) {
            if (held.lock != lock) continue;
            ++held.entries;
            return true;
        }
        return false;
    }

    void add(const Held& held) {
        if (count == slots.size()) {
            std::fputs("Lock order: one thread holds too many locks\n", stderr);
            std::abort();
        }
        slots[count++] = held;
    }
};
thread_local constinit HeldLocks held_locks{};

void check(LockPlace place, const std::source_location& where) {
    for (const Held& held : held_locks.all()) {
        if (held.place < place) continue;
        std::fprintf(stderr, "Lock order: \"%s\" is entered at %s:%u while \"%s\" is held since %s:%u\n", name(place),
                     where.file_name(), where.line(), name(held.place), held.where.file_name(), held.where.line());
        std::abort();
    }
}

} // namespace

void entering(LockPlace place, const void* lock, const std::source_location& where) noexcept {
    if (place == LockPlace::none || held_locks.enter_again(lock)) return;
    check(place, where);
    held_locks.add({place, lock, where, 1});
}

void entered(LockPlace place, const void* lock, const std::source_location& where) noexcept {
    if (place == LockPlace::none || held_locks.enter_again(lock)) return;
    held_locks.add({place, lock, where, 1});
}

void left(LockPlace place, const void* lock) noexcept {
    if (place == LockPlace::none) return;
    const std::span<Held> all = held_locks.all();
    const auto held = std::ranges::find(all, lock, &Held::lock);
    if (held == all.end() || --held->entries > 0) return;
    *held = all.back();
    --held_locks.count;
}

} // namespace platform::lock_order

#endif
