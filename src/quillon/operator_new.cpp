// Passes every `new` and `delete` of the program, and of the libraries in it, to the allocator.
//
// All twenty forms are defined here. With the address sanitizer, a missing form would not call the others. Then a block could
// be allocated on one heap and freed on another.
#include <cstddef>
#include <new>

#include "foundation/memory/allocator.h"

using allocator::Alloc;
using allocator::alloc_aligned;
using allocator::Free;
using allocator::free_aligned;
using std::align_val_t;
using std::nothrow_t;
using std::size_t;

namespace {

void* or_null(auto take) noexcept {
    try {
        return take();
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

} // namespace

void* operator new(size_t size) { return Alloc(size); }
void* operator new[](size_t size) { return Alloc(size); }
void* operator new(size_t size, const nothrow_t&) noexcept {
    return or_null([=] { return Alloc(size); });
}
void* operator new[](size_t size, const nothrow_t& tag) noexcept { return operator new(size, tag); }

void operator delete(void* address) noexcept { Free(address); }
void operator delete[](void* address) noexcept { Free(address); }
void operator delete(void* address, size_t) noexcept { Free(address); }
void operator delete[](void* address, size_t) noexcept { Free(address); }
void operator delete(void* address, const nothrow_t&) noexcept { Free(address); }
void operator delete[](void* address, const nothrow_t&) noexcept { Free(address); }

void* operator new(size_t size, align_val_t alignment) { return alloc_aligned(size, alignment); }
void* operator new[](size_t size, align_val_t alignment) { return alloc_aligned(size, alignment); }
void* operator new(size_t size, align_val_t alignment, const nothrow_t&) noexcept {
    return or_null([=] { return alloc_aligned(size, alignment); });
}
void* operator new[](size_t size, align_val_t alignment, const nothrow_t& tag) noexcept {
    return operator new(size, alignment, tag);
}

void operator delete(void* address, align_val_t) noexcept { free_aligned(address); }
void operator delete[](void* address, align_val_t) noexcept { free_aligned(address); }
void operator delete(void* address, size_t, align_val_t) noexcept { free_aligned(address); }
void operator delete[](void* address, size_t, align_val_t) noexcept { free_aligned(address); }
void operator delete(void* address, align_val_t, const nothrow_t&) noexcept { free_aligned(address); }
void operator delete[](void* address, align_val_t, const nothrow_t&) noexcept { free_aligned(address); }
