#include "base/errors.h"

#include <cstdint>
#include <new>
#include <stdexcept>
#include <typeinfo>

#include <cxxabi.h>
#include <unwind.h>

#include "base/readable_name.h"

namespace errors {

namespace {

struct Walk {
    std::span<void*> found;
    std::size_t skipped;
    std::size_t length;
};

_Unwind_Reason_Code note_frame(_Unwind_Context* context, void* argument) {
    auto& walk = *static_cast<Walk*>(argument);
    if (walk.skipped > 0) {
        --walk.skipped;
        return _URC_NO_REASON;
    }
    if (walk.length == walk.found.size()) return _URC_END_OF_STACK;
    const std::uintptr_t address = _Unwind_GetIP(context);
    if (address == 0) return _URC_END_OF_STACK;
    walk.found[walk.length++] = reinterpret_cast<void*>(address);
    return _URC_NO_REASON;
}

} // namespace

[[gnu::noinline]] CallChain CallChain::here(std::size_t skipped) noexcept {
    CallChain chain;
    // The first two frames are this function itself and its caller.
    Walk walk{chain.addresses_, skipped + 2, 0};
    _Unwind_Backtrace(&note_frame, &walk);
    chain.length_ = walk.length;
    return chain;
}

Failure::Failure(std::string_view name, std::string message)
    : detail_(std::make_shared<const Detail>(Detail{name, std::move(message), CallChain::here()})) {}

std::string name_of(const std::exception& exception) {
    if (const auto* failure = dynamic_cast<const Failure*>(&exception)) return std::string(failure->name());
    if (dynamic_cast<const std::bad_alloc*>(&exception)) return "STORAGE_ERROR";
    if (dynamic_cast<const std::length_error*>(&exception) || dynamic_cast<const std::out_of_range*>(&exception)) {
        return "RANGE_ERROR";
    }
    return readable_name(typeid(exception).name());
}

Description describe_current() {
    if (!std::current_exception()) return {};
    try {
        throw;
    } catch (const std::exception& exception) {
        return {name_of(exception), exception.what()};
    } catch (...) {
        const std::type_info* type = abi::__cxa_current_exception_type();
        return {type ? readable_name(type->name()) : "unknown exception", {}};
    }
}

} // namespace errors
