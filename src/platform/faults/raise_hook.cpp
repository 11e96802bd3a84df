#include "platform/faults/raise_hook.h"

#include <atomic>

#include <dlfcn.h>

namespace platform {

namespace {

using Throw = void (*)(void*, std::type_info*, void (*)(void*));

constinit std::atomic<Throw> next_throw = nullptr;
constinit std::atomic<RaiseHook> raise_hook = nullptr;

struct Note {
    const std::exception* exception = nullptr;
    errors::CallChain chain;
};
constinit thread_local Note last_raise;

Throw library_throw() noexcept {
    Throw found = next_throw.load(std::memory_order_relaxed);
    if (!found) {
        found = reinterpret_cast<Throw>(dlsym(RTLD_NEXT, "__cxa_throw"));
        next_throw.store(found, std::memory_order_relaxed);
    }
    return found;
}

// Converts the thrown object to one of its base classes. Returns null when it does not have this base class. The runtime uses
// the same function to find the handler of an exception.
template <class Base>
const Base* as(void* object, const std::type_info& type) noexcept {
    return typeid(Base).__do_catch(&type, &object, 1) ? static_cast<const Base*>(object) : nullptr;
}

} // namespace

void set_raise_hook(RaiseHook hook) {
    library_throw();
    raise_hook.store(hook, std::memory_order_release);
}

errors::CallChain raise_chain(const std::exception* exception) noexcept {
    if (const auto* failure = dynamic_cast<const errors::Failure*>(exception)) return failure->call_chain();
    return exception == last_raise.exception ? last_raise.chain : errors::CallChain{};
}

} // namespace platform

// The type information is a `void*` here, because the compiler's built-in declaration of this function has this type.
extern "C" void __cxa_throw(void* object, void* type_information, void (*destroy)(void*)) {
    using namespace platform;
    auto* const type = static_cast<std::type_info*>(type_information);
    const auto* const exception = as<std::exception>(object, *type);
    // During stack unwinding, a destructor may throw and catch an exception of its own. That exception must not replace the
    // remembered one.
    if (!as<errors::Failure>(object, *type) && std::uncaught_exceptions() == 0) {
        last_raise = {exception, errors::CallChain::here()};
    }
    if (const RaiseHook hook = raise_hook.load(std::memory_order_acquire)) hook(*type, exception);
    library_throw()(object, type, destroy);
    __builtin_unreachable();
}
