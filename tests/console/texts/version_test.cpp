#include "console/texts/version.h"

#include <gtest/gtest.h>

#include "process/arguments/arguments.h"
#include "process/identity/process_kind.h"

namespace {

struct VersionInfo : testing::Test {
    VersionInfo() { prockind::Own_Kind = prockind::TPROCESSKIND::QUILLON; }
    ~VersionInfo() override {
        arguments::Server_Name = "";
        arguments::Workstation_Number = 0;
        arguments::Redundancy_Group = "";
        arguments::Group_Multicast = true;
        arguments::Kernel_Instance_Names[0] = "";
        arguments::Server_Port = 3119;
        arguments::Use_TCP = false;
        arguments::Use_TCP_Packed = false;
    }
};

TEST_F(VersionInfo, ShowsWhatDiffersFromADefaultStart) {
    EXPECT_EQ(version_info::Full_Version(), "V12.00.060.s280");
    EXPECT_EQ(version_info::Banner("PC1", "", 0, -1), "Norda@QUILLON (w32) - PC1");

    arguments::Server_Name = "srv";
    arguments::Workstation_Number = 2;
    arguments::Redundancy_Group = "grp";
    arguments::Kernel_Instance_Names[0] = "k2";
    arguments::Server_Port = 3;
    arguments::Use_TCP = true;
    arguments::Use_TCP_Packed = true;
    EXPECT_EQ(version_info::Banner("PC1", "app", 0, 1),
              "Norda@QUILLON (w32) - app, \\\\srv - PC1[2] Passive /RDgrp HS /DMk2 /P:3 /TP (pack)");
    arguments::Group_Multicast = false;
    EXPECT_EQ(version_info::Banner("PC1", "app", 0, 2),
              "Norda@QUILLON (w32) - app, \\\\srv - PC1[2] /RFgrp HS /DMk2 /P:3 /TP (pack)");
    EXPECT_EQ(version_info::Short_Banner("PC1"), "Norda@QUILLON (w32) - PC1 /DMk2");
}

TEST_F(VersionInfo, ShowsTheRedundancyStateOnceThereWasOne) {
    const auto state = [](int number) { return version_info::Banner("", "", number, -1).substr(19); };
    EXPECT_EQ(state(0), "");
    EXPECT_EQ(state(100), " HS");
    EXPECT_EQ(state(0), " HS");
    EXPECT_EQ(state(5), " TS");
    EXPECT_EQ(state(9), " 9");
    EXPECT_EQ(state(-1), "-1");
}

} // namespace
