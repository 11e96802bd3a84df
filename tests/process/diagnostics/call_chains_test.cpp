#include "process/diagnostics/call_chains.h"

#include <gtest/gtest.h>

namespace {

[[gnu::noinline]] tbutils::TCALLCHAIN asks_for_a_chain(std::size_t skip) {
    const tbutils::TCALLCHAIN chain = tbutils::Call_Chain(skip);
    asm volatile("");
    return chain;
}

// Whether the address is within the first 2000 bytes of the function.
bool is_inside(std::uintptr_t address, auto* function) {
    const auto start = reinterpret_cast<std::uintptr_t>(function);
    return address > start && address < start + 2000;
}

} // namespace

TEST(CallChain, StartsWithTheFunctionThatMakesIt) {
    const tbutils::TCALLCHAIN chain = asks_for_a_chain(0);
    EXPECT_TRUE(is_inside(chain[0], &tbutils::Call_Chain));
    EXPECT_TRUE(is_inside(chain[1], &asks_for_a_chain));
    EXPECT_NE(chain[2], 0u);
    EXPECT_EQ(chain.back(), 0u);

    const tbutils::TCALLCHAIN shorter = asks_for_a_chain(1);
    EXPECT_EQ(shorter[0], chain[1]);
    EXPECT_EQ(asks_for_a_chain(500), tbutils::TCALLCHAIN{});
}

TEST(CallChain, ImageLeavesOutEmptyEntries) {
    EXPECT_EQ(tbutils::Image({0x1234, 0, 0xABCDEF}), "0x0000000000001234 0x0000000000ABCDEF");
    EXPECT_EQ(tbutils::Image({}), "");
}
