// Arrays whose elements are shared by copies of a value, and the operations on values of kind `ARR`.
//
// value.h includes this header. Records also store their elements in such an array (record.h).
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

// An array is a handle to a block of elements with a reference count. Copies of the handle share the block. An operation that
// changes elements first copies the block if other handles share it. So several threads can use the same block at the same
// time, each through its own handle. Indices start at 1. An index outside the array throws a range error before anything
// changes.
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
    // The array then has `length` elements, all `NAN`. The old contents are lost.
    void Set_Length(std::int32_t length);
    // Changes the length and keeps the contents. New elements are `NAN`.
    void Resize(std::int32_t length);

    const TUNIVALELEM& Constant_Element(std::int32_t index) const;
    // An element that the caller can change. If other handles share the block, this handle first gets its own copy. The
    // reference is valid until the handle is copied or resized.
    TUNIVALELEM& Element(std::int32_t index);
    void Set_Element(std::int32_t index, TUNIVALELEM element);

    // All elements: `elements` for reading, like `Constant_Element`, and `own_elements` for changing them, like `Element`.
    std::span<const TUNIVALELEM> elements() const;
    std::span<TUNIVALELEM> own_elements();

    // Replaces the elements from `first` to `last` with the same number of elements of the source, starting at `source_first`.
    void Replace(std::int32_t first, std::int32_t last, const TARR& source, std::int32_t source_first);
    // Inserts all elements of the source before `position`. To append them, `position` is the length plus one.
    void Insert(std::int32_t position, const TARR& source);
    // Adds one element at the end.
    void Append(TUNIVALELEM element);
    // Allocates memory for this number of elements, so that `Append` does not have to move the elements before.
    void Reserve(std::int32_t length);

    // Two handles to the same block are equal; their elements are not compared.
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
// An element cannot contain an array. So a value or an element of kind `ARR` or `REC` throws a program error. `without_array`
// instead returns a `NAN` element with the header of such a value.

TUNIVAL Element_To_Value(const TUNIVALELEM& element); // throws a range error for a kind outside the list
TUNIVALELEM Value_To_Element(TUNIVAL value);
TUNIVALELEM without_array(TUNIVAL value);
void Set_Array_Element(TARR& array, std::int32_t index, TUNIVAL value);

// --- values of kind `ARR`
// These operations throw ARRAY_TYPE_ERROR for a value of another kind, and ARRAY_INDEX_ERROR for an index outside the array.
// The value is then unchanged.

// All elements become `NAN`. A length below 1 throws ARRAY_INDEX_ERROR, whatever the kind of the value is.
void Arr_Set_Length(TUNIVAL& value, std::int32_t length);
std::int32_t Arr_Length(const TUNIVAL& value);
TUNIVAL Arr_Get_Element(const TUNIVAL& value, std::int32_t index);
// If the element is an array or a record, only its header is stored.
void Arr_Set_Element(TUNIVAL& value, TUNIVAL element, std::int32_t index);

} // namespace global
