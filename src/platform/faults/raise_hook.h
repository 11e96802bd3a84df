// The moment in which an exception is raised, before any handler runs.
//
// The executable's own `__cxa_throw` stands before that of the C++ library and passes on to it, so the exceptions that the
// library raises come by here as well. Raising again with `throw;` is no new exception.
#pragma once

#include <exception>
#include <typeinfo>

#include "base/errors.h"

namespace platform {

// Called in the raising thread, whatever locks that holds: it must neither raise nor allocate, and block for a moment at most.
// `exception` is null for what is no `std::exception`.
using RaiseHook = void (*)(const std::type_info& type, const std::exception* exception) noexcept;
void set_raise_hook(RaiseHook hook);

// The calls that led to the raise of an exception that the calling thread has raised and not yet let go. Failures of the
// program know theirs; of the others the thread remembers the last one.
errors::CallChain raise_chain(const std::exception* exception) noexcept;

} // namespace platform
