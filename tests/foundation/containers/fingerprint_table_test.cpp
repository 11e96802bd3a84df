#include "foundation/containers/fingerprint_table.h"

#include <gtest/gtest.h>

TEST(FingerprintTable, KeepsTheLastFingerprintOfAKey) {
    const idfingerprint::TFINGERPRINT first{4'294'967'295, {1}};
    idfingerprint::TFINGERPRINT second = first;
    second.fingerprint.back() = 1;
    idfingerprint::TFINGERPRINTTABLE table;
    EXPECT_FALSE(table.Matches({}));
    table.Insert(first);
    table.Insert(second);
    table.Remove(1);
    EXPECT_EQ(table.Count(), 1U);
    EXPECT_FALSE(table.Matches(first));
    EXPECT_TRUE(table.Matches(second));
    table.Remove(first.key);
    EXPECT_FALSE(table.Contains(first.key));
}
