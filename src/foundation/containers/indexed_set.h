// The indexed set gives each element an index, which stays valid until the element is deleted.
//
// Peers also use these indices to name objects, so their order must not change. The first index is the one that the constructor
// gets; the next ones count up. An index that was freed is used again before a new one, and the one that was freed last is used
// first. `Iterate` visits the elements in the order in which they were added, except that the last element takes the place of a
// deleted one.
//
//     using PKGENTRIES = fastset::FASTSET<std::shared_ptr<TENTRY>, std::int32_t, "DEBUGINFO.PKGENTRIES">;
//     PKGENTRIES entries(1);
//
// The third template argument is part of the names of the exceptions. The set has no lock.
#pragma once

#include <algorithm>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

#include "base/errors.h"

namespace fastset {

template <class Element, std::integral Index, errors::Literal Instance>
requires(sizeof(Index) <= sizeof(std::int32_t)) class FASTSET {
public:
    using E_FASTSET_NOT_FOUND = errors::Named<errors::qualified<Instance, "E_FASTSET_NOT_FOUND">()>;
    using E_FASTSET_NO_MORE_SPACE = errors::Named<errors::qualified<Instance, "E_FASTSET_NO_MORE_SPACE">()>;

    explicit FASTSET(Index first) : first_(first) {}

    // Adds an element and returns its index. Throws E_FASTSET_NO_MORE_SPACE when all indices of the type are in use.
    Index Add(Element element) {
        if (count_ == slots_.size()) {
            if (index_at(count_) > std::numeric_limits<Index>::max()) throw E_FASTSET_NO_MORE_SPACE();
            slots_.push_back({.element = {}, .place = count_, .order = count_});
        }
        const std::size_t slot = slots_[count_].order;
        slots_[slot].element.emplace(std::move(element));
        ++count_;
        return static_cast<Index>(index_at(slot));
    }

    // Returns the element with this index, or null. The pointer is valid until the next `Add`.
    Element* Find(Index index) {
        const std::int64_t slot = std::int64_t{index} - first_;
        if (slot < 0 || slot >= std::ssize(slots_)) return nullptr;
        std::optional<Element>& element = slots_[static_cast<std::size_t>(slot)].element;
        return element ? &*element : nullptr;
    }
    const Element* Find(Index index) const { return const_cast<FASTSET*>(this)->Find(index); }

    // Returns a reference to the element with this index. Throws E_FASTSET_NOT_FOUND when there is none.
    Element& Get(Index index) {
        if (Element* element = Find(index)) return *element;
        throw E_FASTSET_NOT_FOUND();
    }
    const Element& Get(Index index) const { return const_cast<FASTSET*>(this)->Get(index); }

    Element Get_Or_Default(Index index, Element otherwise) const {
        const Element* element = Find(index);
        return element ? *element : std::move(otherwise);
    }

    // Frees the index and returns its element. Throws E_FASTSET_NOT_FOUND when there is none.
    Element Delete(Index index) {
        Element deleted = std::move(Get(index));
        const auto slot = static_cast<std::size_t>(std::int64_t{index} - first_);
        slots_[slot].element.reset();
        --count_;
        const std::size_t last = slots_[count_].order;
        set_place(last, slots_[slot].place);
        set_place(slot, count_);
        return deleted;
    }

    // Calls `visit(index, element)` for every element. `visit` must not add or delete elements.
    void Iterate(auto&& visit) {
        for (std::size_t place = 0; place < count_; ++place) {
            const std::size_t slot = slots_[place].order;
            visit(static_cast<Index>(index_at(slot)), *slots_[slot].element);
        }
    }
    void Iterate(auto&& visit) const {
        const_cast<FASTSET*>(this)->Iterate([&](Index index, const Element& element) { visit(index, element); });
    }

    std::size_t Count() const { return count_; }

    // Deletes all elements. The next index is the first one again.
    void Clear() {
        slots_.clear();
        count_ = 0;
    }

private:
    // The `order` members of all slots together form a list of slot numbers: first the slots with elements, in the order of
    // `Iterate`, then the free slots, in the order in which they will be used. Therefore, the `order` of a slot usually names
    // another slot. `place` is the position of this slot in that list.
    struct Slot {
        std::optional<Element> element;
        std::size_t place;
        std::size_t order;
    };

    std::int64_t index_at(std::size_t slot) const { return std::int64_t{first_} + static_cast<std::int64_t>(slot); }

    void set_place(std::size_t slot, std::size_t place) {
        slots_[slot].place = place;
        slots_[place].order = slot;
    }

    Index first_;
    std::vector<Slot> slots_;
    std::size_t count_ = 0;
};

} // namespace fastset
