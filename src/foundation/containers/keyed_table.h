// A table of elements with unique keys, sorted by key. The names of its exceptions contain the name of the unit that uses the
// table.
//
//     using PKGLST = gavltree::TTREE<std::string, TPROPERTY, "PROPDATA2.PKGLST">;
//
// Elements are values: they are copied when they are stored and returned. The table has no lock.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>

#include "base/checked.h"
#include "base/errors.h"

namespace gavltree {

template <class Key, class T, errors::Literal Unit, class Less = std::less<Key>>
class TTREE {
public:
    using E_ITEM_NOT_FOUND = errors::Named<errors::qualified<Unit, "E_ITEM_NOT_FOUND">()>;
    using E_FORBIDDEN_MODIFICATION = errors::Named<errors::qualified<Unit, "E_FORBIDDEN_MODIFICATION">()>;

    // Stores the element. If it replaces another one, `duplicate` is first called with the old element.
    void Insert(const Key& key, T element, const std::function<void(T&)>& duplicate = {}) {
        const auto found = elements_.find(key);
        if (found == elements_.end()) {
            elements_.emplace(key, std::move(element));
            return;
        }
        if (duplicate) duplicate(found->second);
        found->second = std::move(element);
    }

    // Deletes the element with this key, if there is one. `deleted` is called with the element before that.
    void Delete(const Key& key, const std::function<void(T&)>& deleted = {}) {
        const auto found = elements_.find(key);
        if (found == elements_.end()) return;
        if (deleted) deleted(found->second);
        elements_.erase(found);
    }

    bool Contains(const Key& key) const { return elements_.contains(key); }
    T Element(const Key& key) const {
        const auto found = elements_.find(key);
        if (found == elements_.end()) throw E_ITEM_NOT_FOUND("no element has this key");
        return found->second;
    }
    std::optional<T> Find(const Key& key) const {
        const auto found = elements_.find(key);
        return found == elements_.end() ? std::optional<T>() : found->second;
    }
    T Element_Or_Default(const Key& key, T otherwise) const { return Find(key).value_or(std::move(otherwise)); }

    // Calls `found` with the stored element, which may be changed in place.
    void Process(const Key& key, const std::function<void(T&)>& found, const std::function<void()>& not_found = {}) {
        const auto place = elements_.find(key);
        if (place != elements_.end())
            found(place->second);
        else if (not_found)
            not_found();
    }

    T First() const { return not_empty().begin()->second; }
    T Last() const { return not_empty().rbegin()->second; }
    void Clear() { elements_.clear(); }
    std::int32_t Count() const { return checked::to<std::int32_t>(elements_.size()); }

    // Pairs of key and element, in key order.
    auto begin() const { return elements_.begin(); }
    auto end() const { return elements_.end(); }

private:
    const std::map<Key, T, Less>& not_empty() const {
        if (elements_.empty()) throw E_ITEM_NOT_FOUND("the tree is empty");
        return elements_;
    }

    std::map<Key, T, Less> elements_;
};

} // namespace gavltree
