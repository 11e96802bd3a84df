// A sorted table that several threads can share. Each operation holds the table's own lock.
//
// The lock is recursive, so a function that `Iterate` calls may read the same table, but it must not remove elements. Such a
// function must be short: it must not send, sleep or wait. If there is more to do, it copies the data that it needs. The
// destructors of removed or overwritten elements run after the lock has been released.
#pragma once

#include <cstddef>
#include <mutex>
#include <optional>
#include <utility>

#include "foundation/containers/ordered_table.h"
#include "platform/lock_order.h"

namespace table::tree {

template <Keyed T>
class TPROTECTEDTREE {
public:
    using KeyArgument = table::KeyArgument<T>;

    TPROTECTEDTREE() = default;
    // For a table under whose lock other locks are taken; `place` is its place in the lock order.
    explicit TPROTECTEDTREE(platform::LockPlace place, const std::source_location& where = std::source_location::current())
        : lock_(place, where) {}

    // Stores the element. An element with the same key is overwritten.
    void Insert(T element) {
        const std::lock_guard guard(lock_);
        if (T* stored = tree_.Get(element.key())) {
            std::swap(*stored, element);
        } else {
            tree_.Insert(std::move(element));
        }
    }

    // Returns a copy of the element with this key.
    std::optional<T> Find(KeyArgument key) const {
        const std::lock_guard guard(lock_);
        return tree_.Find(key);
    }

    // Removes the element with this key and returns it. If several threads remove the same key, only one of them gets the
    // element.
    std::optional<T> Remove(KeyArgument key) {
        const std::lock_guard guard(lock_);
        return tree_.Remove(key);
    }

    // Calls `visit(element)` for all stored elements in ascending order. The lock is held the whole time.
    void Iterate(auto&& visit) {
        const std::lock_guard guard(lock_);
        tree_.Iterate(visit);
    }
    void Iterate(auto&& visit) const {
        const std::lock_guard guard(lock_);
        tree_.Iterate(visit);
    }

    std::size_t Count() const {
        const std::lock_guard guard(lock_);
        return tree_.Count();
    }
    bool Is_Empty() const { return Count() == 0; }

    void Clear() {
        TTREE<T> removed;
        const std::lock_guard guard(lock_);
        std::swap(removed, tree_);
    }

private:
    mutable platform::OrderedMutex lock_;
    TTREE<T> tree_;
};

} // namespace table::tree
