// Calls a hook whenever an exception is thrown, before any handler runs.
//
// The executable defines its own `__cxa_throw`, which calls the hook and then the `__cxa_throw` of the C++ library. Therefore,
// the hook also sees the exceptions that libraries throw. Rethrowing with `throw;` does not call the hook.
#pragma once

#include <exception>
#include <typeinfo>

#include "base/errors.h"

namespace platform {

// The hook runs in the throwing thread, which may hold any lock. Therefore, the hook must not throw or allocate memory, and
// must not block for more than a moment. `exception` is null when the thrown object is not a `std::exception`.
using RaiseHook = void (*)(const std::type_info& type, const std::exception* exception) noexcept;
void set_raise_hook(RaiseHook hook);

// Returns the calls that led to the throwing of an exception. The calling thread must have thrown the exception and still be
// handling it. A `Failure` contains its own call chain. For other exceptions, the thread remembers only the chain of the last
// one.
errors::CallChain raise_chain(const std::exception* exception) noexcept;

} // namespace platform
