// The ordered table: a registry's elements by their keys.
//
// It has no lock: a table that several threads share is a `TPROTECTEDTREE`, or its owner guards it.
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

    // Stores the element and gives it as stored. An element with an equal key takes the new content where it stands, so
    // references to it stay valid.
    T& Insert(T element) {
        Key key(element.key());
        return elements_.insert_or_assign(std::move(key), std::move(element)).first->second;
    }

    // The element with this key, as it was stored, or null. All but its key may be changed in place.
    T* Get(KeyArgument key) {
        const auto found = elements_.find(key);
        return found == elements_.end() ? nullptr : &found->second;
    }
    const T* Get(KeyArgument key) const { return const_cast<TTREE*>(this)->Get(key); }

    // A copy of the element with this key.
    std::optional<T> Find(KeyArgument key) const { return copy(elements_.find(key)); }

    // The element that was removed; nothing when there was none with this key.
    std::optional<T> Remove(KeyArgument key) {
        const auto found = elements_.find(key);
        if (found == elements_.end()) return std::nullopt;
        std::optional<T> removed(std::move(found->second));
        elements_.erase(found);
        return removed;
    }

    // Copies of the smallest and of the greatest element.
    std::optional<T> First() const { return copy(elements_.begin()); }
    std::optional<T> Last() const { return elements_.empty() ? std::nullopt : copy(std::prev(elements_.end())); }

    // A copy of the element with this key, else of the nearest one after it (`Next`) or before it (`Previous`).
    std::optional<T> Next(KeyArgument key) const { return copy(elements_.lower_bound(key)); }
    std::optional<T> Previous(KeyArgument key) const {
        const auto after = elements_.upper_bound(key);
        return after == elements_.begin() ? std::nullopt : copy(std::prev(after));
    }

    // Copies of the elements from the lower to the upper key, both included.
    TTREE Copy_Range(KeyArgument lower, KeyArgument upper) const {
        TTREE range;
        for (auto each = elements_.lower_bound(lower); each != elements_.end() && !(upper < each->first); ++each) {
            range.elements_.insert(range.elements_.end(), *each);
        }
        return range;
    }

    // Calls `visit(element)` for the stored elements in ascending order. The call may change all but the key; it must not
    // remove elements.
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
