// A table of elements, sorted by their keys.
//
// The table has no lock. If several threads share a table, use `TPROTECTEDTREE`, or a lock of the owner.
#pragma once

#include <cstddef>
#include <functional>
#include <iterator>
#include <map>
#include <optional>

#include "foundation/containers/element.h"

namespace table::tree {

template <Keyed T>
class TTREE {
public:
    using Key = table::Key<T>;
    using KeyArgument = table::KeyArgument<T>;

    // Stores the element and returns a reference to the stored one. If there is an element with the same key, it gets the new
    // content in the same place, so references to it stay valid.
    T& Insert(T element) {
        Key key(element.key());
        return elements_.insert_or_assign(std::move(key), std::move(element)).first->second;
    }

    // Returns a pointer to the stored element with this key, or null. The caller may change everything except the key.
    T* Get(KeyArgument key) {
        const auto found = elements_.find(key);
        return found == elements_.end() ? nullptr : &found->second;
    }
    const T* Get(KeyArgument key) const { return const_cast<TTREE*>(this)->Get(key); }

    // Returns a copy of the element with this key.
    std::optional<T> Find(KeyArgument key) const { return copy(elements_.find(key)); }

    // Removes the element with this key and returns it. Returns nothing when there is none.
    std::optional<T> Remove(KeyArgument key) {
        const auto found = elements_.find(key);
        if (found == elements_.end()) return std::nullopt;
        std::optional<T> removed(std::move(found->second));
        elements_.erase(found);
        return removed;
    }

    // Return copies of the elements with the smallest and the greatest key.
    std::optional<T> First() const { return copy(elements_.begin()); }
    std::optional<T> Last() const { return elements_.empty() ? std::nullopt : copy(std::prev(elements_.end())); }

    // Return a copy of the element with this key. If there is none, `Next` returns the element with the next greater key and
    // `Previous` the one with the next smaller key.
    std::optional<T> Next(KeyArgument key) const { return copy(elements_.lower_bound(key)); }
    std::optional<T> Previous(KeyArgument key) const {
        const auto after = elements_.upper_bound(key);
        return after == elements_.begin() ? std::nullopt : copy(std::prev(after));
    }

    // Returns copies of the elements whose keys are from `lower` to `upper`, both included.
    TTREE Copy_Range(KeyArgument lower, KeyArgument upper) const {
        TTREE range;
        for (auto each = elements_.lower_bound(lower); each != elements_.end() && !(upper < each->first); ++each) {
            range.elements_.insert(range.elements_.end(), *each);
        }
        return range;
    }

    // Calls `visit(element)` for the stored elements in ascending order. `visit` may change everything except the key. It must
    // not remove elements.
    void Iterate(auto&& visit) {
        for (auto& [key, element] : elements_) visit(element);
    }
    void Iterate(auto&& visit) const {
        for (const auto& [key, element] : elements_) visit(element);
    }

    std::size_t Count() const { return elements_.size(); }
    bool Is_Empty() const { return elements_.empty(); }
    void Clear() { elements_.clear(); }

    bool operator==(const TTREE&) const = default;

private:
    using Elements = std::map<Key, T, std::less<>>;

    std::optional<T> copy(typename Elements::const_iterator place) const {
        if (place == elements_.end()) return std::nullopt;
        return place->second;
    }

    Elements elements_;
};

} // namespace table::tree
