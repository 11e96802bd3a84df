// A doubly linked list with positions. The names of its exceptions contain the name of the unit that uses the list.
//
//     using PKGTASKPOOL = dlist::DLIST<std::shared_ptr<TTASK>, "WORKERTASK.PKGTASKPOOL">;
//
// A position is an optional iterator: without a value, it refers to no element. It stays valid as long as its element is in the
// list. The list has no lock.
#pragma once

#include <cstdint>
#include <iterator>
#include <list>
#include <optional>
#include <utility>

#include "base/checked.h"
#include "base/errors.h"

namespace dlist {

template <class T, errors::Literal Unit>
class DLIST {
public:
    using E_INVALID_POS = errors::Named<errors::qualified<Unit, "E_INVALID_POS">()>;
    using E_LIST_IS_EMPTY = errors::Named<errors::qualified<Unit, "E_LIST_IS_EMPTY">()>;
    using E_FORBIDDEN_MODIFICATION = errors::Named<errors::qualified<Unit, "E_FORBIDDEN_MODIFICATION">()>;

    using Position = std::optional<typename std::list<T>::iterator>;

    Position First() { return at(elements_.begin()); }
    Position Last() { return elements_.empty() ? Position() : Position(std::prev(elements_.end())); }
    Position Next(Position position) { return at(std::next(valid(position))); }
    Position Previous(Position position) {
        const auto place = valid(position);
        return place == elements_.begin() ? Position() : Position(std::prev(place));
    }
    static bool Has_Element(Position position) { return position.has_value(); }

    T& Element(Position position) { return *valid(position); }
    void Replace_Element(Position position, T element) { *valid(position) = std::move(element); }

    void Prepend(T element) { elements_.push_front(std::move(element)); }
    void Append(T element) { elements_.push_back(std::move(element)); }
    // If the position has no value, `Insert_Before` inserts at the front and `Insert_After` at the end.
    void Insert_Before(Position position, T element) {
        elements_.insert(position.value_or(elements_.begin()), std::move(element));
    }
    void Insert_After(Position position, T element) {
        elements_.insert(position ? std::next(*position) : elements_.end(), std::move(element));
    }

    T& First_Element() { return not_empty().front(); }
    T& Last_Element() { return not_empty().back(); }
    T Remove_First() {
        T element = std::move(First_Element());
        elements_.pop_front();
        return element;
    }
    T Remove_Last() {
        T element = std::move(Last_Element());
        elements_.pop_back();
        return element;
    }
    // Deletes the element and resets the position. In a loop, get the next position first.
    void Delete(Position& position) {
        elements_.erase(valid(position));
        position.reset();
    }
    void Clear() { elements_.clear(); }

    bool Is_Empty() const { return elements_.empty(); }
    std::int32_t Length() const { return checked::to<std::int32_t>(elements_.size()); }

    // For loops that need no position.
    auto begin() { return elements_.begin(); }
    auto end() { return elements_.end(); }
    auto begin() const { return elements_.begin(); }
    auto end() const { return elements_.end(); }

private:
    Position at(typename std::list<T>::iterator place) { return place == elements_.end() ? Position() : Position(place); }
    typename std::list<T>::iterator valid(Position position) {
        if (!position) throw E_INVALID_POS("no position");
        return *position;
    }
    std::list<T>& not_empty() {
        if (elements_.empty()) throw E_LIST_IS_EMPTY("the list is empty");
        return elements_;
    }

    std::list<T> elements_;
};

} // namespace dlist
