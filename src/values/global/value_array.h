// Arrays of elements that values share, and the operations on values of kind `ARR`.
//
// value.h includes this header. The elements of records, too, are such an array; see record.h.
#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "base/errors.h"

namespace root_stream {
class ROOT_STREAM;
}

namespace global {

class TUNIVAL;
class TUNIVALELEM;

using ARRAY_TYPE_ERROR = errors::Named<"GLOBAL.ARRAY_TYPE_ERROR">;
using ARRAY_INDEX_ERROR = errors::Named<"GLOBAL.ARRAY_INDEX_ERROR">;

// A handle to a counted block of elements. Copies share the block; an operation that changes elements works in place only while
// its handle is the only holder, and on a copy of its own otherwise. So threads may copy, change and drop handles to one block,
// each its own. Indices count from 1; one outside the array is a range error, raised before anything changes.
class TARR {
public:
    TARR() = default; // no elements, no block
    TARR(const TARR& other) noexcept;
    TARR(TARR&& other) noexcept : block_(std::exchange(other.block_, nullptr)) {}
    TARR& operator=(TARR other) noexcept {
        std::swap(block_, other.block_);
        return *this;
    }
    ~TARR();

    std::int32_t Length() const;
    // `length` elements, all `NAN`: old contents are not kept.
    void Set_Length(std::int32_t length);
    // Keeps the first elements and adds `NAN` ones.
    void Resize(std::int32_t length);

    const TUNIVALELEM& Constant_Element(std::int32_t index) const;
    // An element to change in place; the block is the handle's own afterwards. Valid until the handle is copied or resized.
    TUNIVALELEM& Element(std::int32_t index);
    void Set_Element(std::int32_t index, TUNIVALELEM element);

    // All elements, for reading and for changing in place, with the promises of `Constant_Element` and `Element`.
    std::span<const TUNIVALELEM> elements() const;
    std::span<TUNIVALELEM> own_elements();

    // Elements `first` to `last` become copies of as many elements of the source, from `source_first` on.
    void Replace(std::int32_t first, std::int32_t last, const TARR& source, std::int32_t source_first);
    // Puts all elements of the source before `position`, which may be one behind the last.
    void Insert(std::int32_t position, const TARR& source);
    // Adds one element at the end.
    void Append(TUNIVALELEM element);
    // Makes room for so many elements, so that `Append` need not move those before.
    void Reserve(std::int32_t length);

    // Handles to the same block are equal without a look at the elements.
    bool operator==(const TARR& other) const;

    void put(root_stream::ROOT_STREAM& stream) const;
    void get(root_stream::ROOT_STREAM& stream);

private:
    struct Block;
    explicit TARR(Block* block) : block_(block) {}
    bool is_only_holder() const;
    void Make_Unique();

    Block* block_ = nullptr;
};

// --- values and elements
// An element has no room for an array. A program error refuses a value or element of kind `ARR` or `REC`; `without_array` keeps
// the header of such a value in a `NAN` element instead.

TUNIVAL Element_To_Value(const TUNIVALELEM& element); // a range error for a kind outside the list
TUNIVALELEM Value_To_Element(TUNIVAL value);
TUNIVALELEM without_array(TUNIVAL value);
void Set_Array_Element(TARR& array, std::int32_t index, TUNIVAL value);

// --- values of kind `ARR`
// ARRAY_TYPE_ERROR for a value of another kind, ARRAY_INDEX_ERROR for an index outside the array; the value is then unchanged.

// All elements become `NAN`. Less than one element is an ARRAY_INDEX_ERROR, whatever the value's kind.
void Arr_Set_Length(TUNIVAL& value, std::int32_t length);
std::int32_t Arr_Length(const TUNIVAL& value);
TUNIVAL Arr_Get_Element(const TUNIVAL& value, std::int32_t index);
// An element that is itself an array or a record leaves only its header.
void Arr_Set_Element(TUNIVAL& value, TUNIVAL element, std::int32_t index);

} // namespace global
