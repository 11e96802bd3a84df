// Test fixture for tests that send datagrams. Objects that send them must not be members of a fixture, because members are
// constructed before `SetUp` can skip the test.
#pragma once

#include <gtest/gtest.h>

#include "tests/kernel/announcer.h"

class InOwnNetwork : public testing::Test {
protected:
    void SetUp() override {
        if (!stand_in::has_own_network()) GTEST_SKIP() << "this system gives no network namespace";
    }
};
