#include "values/global/value_array.h"

#include <algorithm>
#include <atomic>
#include <concepts>
#include <iterator>
#include <memory>
#include <vector>

#include "base/checked.h"
#include "values/global/value.h"

namespace global {

struct TARR::Block {
    std::atomic<std::int32_t> holders = 1;
    std::vector<TUNIVALELEM> elements;
};

namespace {

void check_index(bool inside) {
    if (!inside) throw errors::RANGE_ERROR("index outside an array");
}

[[noreturn]] void refuse_array() { throw errors::PROGRAM_ERROR("an element of an array cannot be an array"); }

std::ptrdiff_t offset(std::int32_t position) { return std::ptrdiff_t{position} - 1; }

} // namespace

TARR::TARR(const TARR& other) noexcept : block_(other.block_) {
    if (block_) block_->holders.fetch_add(1, std::memory_order_relaxed);
}

TARR::~TARR() {
    if (block_ && block_->holders.fetch_sub(1, std::memory_order_acq_rel) == 1) delete block_;
}

// The memory order `acquire` ensures that other threads have finished reading the block before this thread writes to it.
bool TARR::is_only_holder() const { return block_->holders.load(std::memory_order_acquire) == 1; }

void TARR::Make_Unique() {
    if (block_ && is_only_holder()) return;
    auto own = std::make_unique<Block>();
    if (block_) own->elements = block_->elements;
    *this = TARR(own.release());
}

std::int32_t TARR::Length() const { return block_ ? static_cast<std::int32_t>(block_->elements.size()) : 0; }

void TARR::Set_Length(std::int32_t length) {
    check_index(length >= 0);
    const auto size = static_cast<std::size_t>(length);
    if (size == 0) {
        *this = TARR();
    } else if (block_ && is_only_holder() && block_->elements.size() == size) {
        std::ranges::fill(block_->elements, TUNIVALELEM());
    } else {
        auto fresh = std::make_unique<Block>();
        fresh->elements.resize(size);
        *this = TARR(fresh.release());
    }
}

void TARR::Resize(std::int32_t length) {
    check_index(length >= 0);
    const auto size = static_cast<std::size_t>(length);
    if (length == Length()) return;
    if (length == 0) {
        *this = TARR();
    } else if (block_ && is_only_holder()) {
        block_->elements.resize(size);
    } else {
        auto fresh = std::make_unique<Block>();
        fresh->elements.reserve(size);
        std::ranges::copy(elements().first(std::min(size, elements().size())), std::back_inserter(fresh->elements));
        fresh->elements.resize(size);
        *this = TARR(fresh.release());
    }
}

std::span<const TUNIVALELEM> TARR::elements() const {
    if (!block_) return {};
    return block_->elements;
}

std::span<TUNIVALELEM> TARR::own_elements() {
    Make_Unique();
    return block_->elements;
}

const TUNIVALELEM& TARR::Constant_Element(std::int32_t index) const {
    check_index(index >= 1 && index <= Length());
    return block_->elements[static_cast<std::size_t>(index) - 1];
}

TUNIVALELEM& TARR::Element(std::int32_t index) {
    check_index(index >= 1 && index <= Length());
    Make_Unique();
    return block_->elements[static_cast<std::size_t>(index) - 1];
}

void TARR::Set_Element(std::int32_t index, TUNIVALELEM element) { Element(index) = std::move(element); }

void TARR::Replace(std::int32_t first, std::int32_t last, const TARR& source, std::int32_t source_first) {
    if (last < first) return;
    const std::int32_t source_last = checked::add(source_first, checked::subtract(last, first));
    check_index(first >= 1 && last <= Length() && source_first >= 1 && source_last <= source.Length());
    const TARR held = source; // the source may be this array itself
    Make_Unique();
    const auto begin = held.block_->elements.begin();
    std::copy(begin + offset(source_first), begin + source_last, block_->elements.begin() + offset(first));
}

void TARR::Insert(std::int32_t position, const TARR& source) {
    if (source.Length() == 0) return;
    check_index(position >= 1 && position <= std::int64_t{Length()} + 1);
    checked::add(Length(), source.Length());
    const TARR held = source;
    if (!block_) {
        *this = held;
        return;
    }
    Make_Unique();
    const auto& added = held.block_->elements;
    block_->elements.insert(block_->elements.begin() + offset(position), added.begin(), added.end());
}

void TARR::Append(TUNIVALELEM element) {
    checked::add(Length(), 1);
    Make_Unique();
    block_->elements.push_back(std::move(element));
}

void TARR::Reserve(std::int32_t length) {
    check_index(length >= 0);
    Make_Unique();
    block_->elements.reserve(static_cast<std::size_t>(length));
}

bool TARR::operator==(const TARR& other) const {
    if (block_ == other.block_) return true;
    if (Length() != other.Length()) return false;
    return Length() == 0 || block_->elements == other.block_->elements;
}

TUNIVAL Element_To_Value(const TUNIVALELEM& element) {
    if (element.kind() == TUNIVALKIND::ARR || element.kind() == TUNIVALKIND::REC) refuse_array();
    auto payload = std::visit([](const auto& part) -> Payload { return part; }, element.payload());
    return TUNIVAL(element.kind(), std::move(payload), element);
}

TUNIVALELEM Value_To_Element(TUNIVAL value) {
    return std::visit(
        [&value]<class Part>(Part&& part) {
            if constexpr (std::constructible_from<PlainPayload, Part>) {
                return TUNIVALELEM(value.kind(), std::forward<Part>(part), value);
            } else {
                refuse_array();
                return TUNIVALELEM();
            }
        },
        std::move(value).payload());
}

TUNIVALELEM without_array(TUNIVAL value) {
    if (value.kind() == TUNIVALKIND::ARR || value.kind() == TUNIVALKIND::REC) {
        return TUNIVALELEM(TUNIVALKIND::NAN_, {}, value);
    }
    return Value_To_Element(std::move(value));
}

void Set_Array_Element(TARR& array, std::int32_t index, TUNIVAL value) {
    array.Set_Element(index, Value_To_Element(std::move(value)));
}

namespace {

const TARR& array_of(const TUNIVAL& value) {
    if (value.kind() != TUNIVALKIND::ARR) throw ARRAY_TYPE_ERROR();
    return value.array();
}

const TARR& array_with(const TUNIVAL& value, std::int32_t index) {
    const TARR& array = array_of(value);
    if (index < 1 || index > array.Length()) throw ARRAY_INDEX_ERROR();
    return array;
}

} // namespace

void Arr_Set_Length(TUNIVAL& value, std::int32_t length) {
    if (length < 1) throw ARRAY_INDEX_ERROR();
    array_of(value);
    value.array().Set_Length(length);
}

std::int32_t Arr_Length(const TUNIVAL& value) { return array_of(value).Length(); }

TUNIVAL Arr_Get_Element(const TUNIVAL& value, std::int32_t index) {
    return Element_To_Value(array_with(value, index).Constant_Element(index));
}

void Arr_Set_Element(TUNIVAL& value, TUNIVAL element, std::int32_t index) {
    array_with(value, index);
    value.array().Set_Element(index, without_array(std::move(element)));
}

} // namespace global
