// For tests that send datagrams. Nothing that sends them may be a member of a fixture, which is made before this can skip.
#pragma once

#include <gtest/gtest.h>

#include "tests/kernel/announcer.h"

class InOwnNetwork : public testing::Test {
protected:
    void SetUp() override {
        if (!stand_in::has_own_network()) GTEST_SKIP() << "this system gives no network namespace";
    }
};
