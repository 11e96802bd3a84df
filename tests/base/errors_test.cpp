#include "base/errors.h"

#include <gtest/gtest.h>

#include <new>
#include <vector>

namespace {

using E_BROKEN = errors::Named<"UNIT.E_BROKEN", errors::RANGE_ERROR>;

errors::Description describe(void (*raise)()) {
    try {
        raise();
    } catch (...) {
        return errors::describe_current();
    }
    return {};
}

} // namespace

TEST(Errors, EveryExceptionHasAName) {
    const struct {
        void (*raise)();
        const char* name;
        const char* message;
    } cases[] = {
        {[] { throw E_BROKEN("why"); }, "UNIT.E_BROKEN", "why"},
        {[] { throw errors::PATTERN_ERROR(); }, "PATTERN_ERROR", ""},
        {[] { throw std::bad_alloc(); }, "STORAGE_ERROR", "std::bad_alloc"},
        {[] { throw std::bad_exception(); }, "std::bad_exception", "std::bad_exception"},
        {[] { throw 1; }, "int", ""},
    };
    for (const auto& row : cases) {
        const errors::Description described = describe(row.raise);
        EXPECT_EQ(described.name, row.name);
        EXPECT_EQ(described.message, row.message);
    }
}

TEST(Errors, IsCaughtAsItsKindAndKnowsItsCallers) {
    try {
        throw E_BROKEN("why");
    } catch (const errors::RANGE_ERROR& failure) {
        const errors::Failure copy = failure;
        EXPECT_EQ(copy.name(), "UNIT.E_BROKEN");
        EXPECT_GT(copy.call_chain().addresses().size(), 2u);
    }
}
