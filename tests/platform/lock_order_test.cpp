#include "platform/lock_order.h"

#include <gtest/gtest.h>

#ifndef NDEBUG

using platform::LockPlace;
using namespace platform::lock_order;

namespace {

const auto here = [](const std::source_location& where = std::source_location::current()) { return where; };
const int databases = 0, other_databases = 0, slot = 0, hub = 0, leaf = 0;

} // namespace

TEST(LockOrderDeathTest, NamesBothPlacesOfAWrongEntry) {
    testing::GTEST_FLAG(death_test_style) = "threadsafe";
    const auto against_the_order = [] {
        entering(LockPlace::connection_slot, &slot, here());
        entering(LockPlace::databases, &databases, here());
    };
    EXPECT_DEATH(against_the_order(),
                 "\"databases\" is entered at .*lock_order_test.cpp:[0-9]+ while \"connection slot\" is held "
                 "since .*lock_order_test.cpp:[0-9]+");
    const auto two_of_one_place = [] {
        entering(LockPlace::databases, &databases, here());
        entering(LockPlace::databases, &other_databases, here());
    };
    EXPECT_DEATH(two_of_one_place(), "\"databases\" is entered .* while \"databases\" is held");
    const auto after_a_try = [] {
        entering(LockPlace::connection_slot, &slot, here());
        entered(LockPlace::databases, &databases, here());
        left(LockPlace::connection_slot, &slot);
        entering(LockPlace::databases, &other_databases, here());
    };
    EXPECT_DEATH(after_a_try(), "\"databases\" is entered .* while \"databases\" is held");
    const auto with_guards = [] {
        platform::OrderedMutex outer(LockPlace::connect), inner(LockPlace::trigger);
        const std::scoped_lock in_order(outer);
        { const std::lock_guard guard(inner), again(outer); }
        const std::lock_guard guard(inner);
        platform::OrderedMutex between(LockPlace::transactions);
        const std::lock_guard wrong(between);
    };
    EXPECT_DEATH(with_guards(), "\"transactions\" is entered at .*lock_order_test.cpp.* while \"trigger\" is held");
}

TEST(LockOrder, AllowsWhatCannotBlockTwoThreads) {
    entering(LockPlace::databases, &databases, here());
    entering(LockPlace::none, &leaf, here());
    entering(LockPlace::console_hub, &hub, here());
    entering(LockPlace::databases, &databases, here()); // held already
    entered(LockPlace::connection_slot, &slot, here()); // without waiting
    left(LockPlace::databases, &databases);
    left(LockPlace::console_hub, &hub);
    left(LockPlace::connection_slot, &slot);
    left(LockPlace::none, &leaf);
    left(LockPlace::databases, &databases);
    entering(LockPlace::connect, &leaf, here()); // no lock is held any more
    left(LockPlace::connect, &leaf);
}

#endif
