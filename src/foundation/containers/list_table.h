// A list of elements, either in the order in which they were added or sorted by their keys.
//
// A loop may remove elements:
//
//     for (auto cursor = list.begin(); cursor != list.end();) {
//         cursor = is_done(*cursor) ? list.Remove_Current(cursor) : std::next(cursor);
//     }
//
// An iterator stays valid until its own element is removed. The list has no lock. Elements need a key only for the operations
// that use one.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <list>
#include <optional>
#include <utility>

#include "base/checked.h"
#include "foundation/containers/element.h"

namespace table::linlist {

// The place at which an element is added.
enum class TPOSITION : std::uint8_t {
    AT_FRONT,
    AT_END,
    SORTED, // before the first element with a greater key; elements without keys go to the end
};

template <class T>
class TLINTABLE {
public:
    using Cursor = typename std::list<T>::iterator;

    Cursor begin() { return elements_.begin(); }
    Cursor end() { return elements_.end(); }
    auto begin() const { return elements_.begin(); }
    auto end() const { return elements_.end(); }

    // `Head` returns the first element, `Tail` the last one. Both return null when the list is empty.
    T* Head() { return Is_Empty() ? nullptr : &elements_.front(); }
    T* Tail() { return Is_Empty() ? nullptr : &elements_.back(); }
    const T* Head() const { return Is_Empty() ? nullptr : &elements_.front(); }
    const T* Tail() const { return Is_Empty() ? nullptr : &elements_.back(); }

    void Add(T element, TPOSITION place = TPOSITION::AT_END) {
        const Cursor next = next_of(element, place);
        elements_.insert(next, std::move(element));
    }

    // Inserts the element before the first one with this key, or at the end when there is none.
    template <Keyed E = T>
    void Insert_Before(T element, KeyArgument<E> key) {
        elements_.insert(match(key), std::move(element));
    }

    // Returns a pointer to the first element with this key, or null.
    template <Keyed E = T>
    T* Search(KeyArgument<E> key) {
        const Cursor found = match(key);
        return found == end() ? nullptr : &*found;
    }
    template <Keyed E = T>
    const T* Search(KeyArgument<E> key) const {
        return const_cast<TLINTABLE*>(this)->Search(key);
    }

    // Returns a copy of the first element with this key.
    template <Keyed E = T>
    std::optional<T> Find(KeyArgument<E> key) const {
        const T* found = Search(key);
        return found ? std::optional<T>(*found) : std::nullopt;
    }

    // Replaces the first element that has the same key; the new element takes its place in the list. Returns False when there
    // is none.
    bool Replace(T element) requires Keyed<T> {
        T* const found = Search(element.key());
        if (found) *found = std::move(element);
        return found != nullptr;
    }

    // Removes the first element with this key, if there is one.
    template <Keyed E = T>
    void Remove(KeyArgument<E> key) {
        const Cursor found = match(key);
        if (found != end()) elements_.erase(found);
    }

    // Removes the first element with this key and all that follow it.
    template <Keyed E = T>
    void Remove_From(KeyArgument<E> key) {
        elements_.erase(match(key), end());
    }

    // Removes the first element and returns it.
    std::optional<T> Remove_First() {
        if (Is_Empty()) return std::nullopt;
        std::optional<T> first(std::move(elements_.front()));
        elements_.pop_front();
        return first;
    }

    // Removes the element at the cursor and returns the cursor of the next one.
    Cursor Remove_Current(Cursor cursor) { return elements_.erase(cursor); }

    // Removes every element for which `keep(element)` is False.
    void Purge(auto&& keep) {
        elements_.remove_if([&](T& element) { return !keep(element); });
    }

    // Moves up to `count` elements to another list. They are taken one by one, from the end of this list if `from_end` is True,
    // otherwise from its front.
    void Move_To(std::size_t count, bool from_end, TLINTABLE& target, TPOSITION place) {
        for (; count > 0 && !Is_Empty(); --count) {
            const Cursor moved = from_end ? std::prev(end()) : begin();
            target.elements_.splice(target.next_of(*moved, place), elements_, moved);
        }
    }

    std::size_t Count() const { return elements_.size(); }
    bool Is_Empty() const { return elements_.empty(); }
    void Clear() { elements_.clear(); }

    bool operator==(const TLINTABLE&) const = default;

private:
    Cursor match(const auto& key) {
        return std::ranges::find_if(elements_, [&](const T& element) { return element.key() == key; });
    }

    // Returns the position before which a new element is inserted.
    Cursor next_of(const T& element, TPOSITION place) {
        switch (place) {
        case TPOSITION::AT_FRONT: return begin();
        case TPOSITION::AT_END: return end();
        case TPOSITION::SORTED:
            if constexpr (Keyed<T>) {
                return std::ranges::find_if(elements_, [&](const T& other) { return element.key() < other.key(); });
            } else {
                return end();
            }
        }
        checked::fail("place in a list outside its values");
    }

    std::list<T> elements_;
};

} // namespace table::linlist
