#include "process/diagnostics/call_chains.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "base/errors.h"

namespace tbutils {

namespace {

// A frame of its own, so that the chain starts with the function that calls it.
[[gnu::noinline]] errors::CallChain stack_walk(std::size_t skip) {
    const errors::CallChain chain = errors::CallChain::here(skip);
    asm volatile(""); // keeps the call above from taking this frame's place
    return chain;
}

} // namespace

[[gnu::noinline]] TCALLCHAIN Call_Chain(std::size_t skip) {
    TCALLCHAIN chain{};
    const errors::CallChain found = stack_walk(skip);
    // The walk's own frame counts among the entries that a chain has room for.
    const std::size_t room = chain.size() - 1 - std::min(skip, chain.size() - 1);
    const std::span addresses = found.addresses().first(std::min(found.addresses().size(), room));
    // A return address follows its call instruction.
    std::ranges::transform(addresses, chain.begin(),
                           [](void* address) { return reinterpret_cast<std::uintptr_t>(address) - 2; });
    return chain;
}

std::string Image(const TCALLCHAIN& chain) {
    std::string text;
    for (const std::uintptr_t address : chain) {
        if (address == 0) continue;
        char digits[20];
        std::snprintf(digits, sizeof digits, "%s0x%016lX", text.empty() ? "" : " ", address);
        text += digits;
    }
    return text;
}

} // namespace tbutils
