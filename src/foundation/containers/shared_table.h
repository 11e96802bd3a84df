// The ordered table that threads share: each operation runs under the table's own lock.
//
// The lock is re-entrant, so a call from inside `Iterate` may ask the same table; it must not remove elements. What
// is called there is short: it neither sends, sleeps nor waits, and copies what a longer work needs. Elements that are removed
// or overwritten end after the lock has been left, whatever their destructors do.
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
    // For a table under whose lock other locks are taken.
    explicit TPROTECTEDTREE(platform::LockPlace place, const std::source_location& where = std::source_location::current())
        : lock_(place, where) {}

    // Stores the element; one with an equal key is overwritten.
    void Insert(T element) {
        const std::lock_guard guard(lock_);
        if (T* stored = tree_.Get(element.key())) {
            std::swap(*stored, element);
        } else {
            tree_.Insert(std::move(element));
        }
    }

    // A copy of the element with this key.
    std::optional<T> Find(KeyArgument key) const {
        const std::lock_guard guard(lock_);
        return tree_.Find(key);
    }

    // The element that was removed; of several threads that remove one key, one gets it.
    std::optional<T> Remove(KeyArgument key) {
        const std::lock_guard guard(lock_);
        return tree_.Remove(key);
    }

    // Calls `visit(element)` for all stored elements in ascending order, in one hold of the lock.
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
