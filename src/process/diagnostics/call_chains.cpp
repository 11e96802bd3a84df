#include "process/diagnostics/call_chains.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "base/errors.h"

namespace tbutils {

namespace {

// This function has its own stack frame, so that the chain starts with its caller.
[[gnu::noinline]] errors::CallChain stack_walk(std::size_t skip) {
    const errors::CallChain chain = errors::CallChain::here(skip);
    asm volatile(""); // prevents a tail call, which would remove this stack frame
    return chain;
}

} // namespace

[[gnu::noinline]] TCALLCHAIN Call_Chain(std::size_t skip) {
    TCALLCHAIN chain{};
    const errors::CallChain found = stack_walk(skip);
    // The stack frame of `stack_walk` and the skipped calls also count as entries of the chain.
    const std::size_t room = chain.size() - 1 - std::min(skip, chain.size() - 1);
    const std::span addresses = found.addresses().first(std::min(found.addresses().size(), room));
    // A return address comes after its call instruction. The result must be an address inside the instruction.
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
