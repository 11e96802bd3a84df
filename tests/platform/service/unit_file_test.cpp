#include "platform/service/unit_file.h"

#include <gtest/gtest.h>

using namespace platform::unit_file;

TEST(UnitFile, HoldsTextsAsTexts) {
    EXPECT_EQ(make({"100% sure", R"("\opt\my 5%\bin\quillon" /X4 "a b" $HOME c\d ;)", "norda"}), R"([Unit]
Description=100%% sure

[Service]
Type=notify
ExecStart="/opt/my 5%%/bin/quillon" "/X4" "a b" "$$HOME" "c\\d" ";"
WorkingDirectory=/opt/my 5%%/bin
User=norda

[Install]
WantedBy=multi-user.target
)");
    EXPECT_NE(make({"", "/opt/norda/bin/..//lib/quillon"})->find("\nWorkingDirectory=/opt/norda/lib\n"), std::string::npos);
    const Service refused[] = {
        {"two\nExecStartPre=/bin/lines", "/bin/x"},
        {"goes on \\ ", "/bin/x"},
        {"", "/bin/x\r"},
        {"", ""},
        {"", "+/bin/x"},
        {"", "/bin/x", "a b"},
        {"", "/bin/x", "-a"},
    };
    for (const Service& service : refused) EXPECT_EQ(make(service), std::nullopt) << &service - refused;
}

TEST(UnitFile, KeepsWhatAnOperatorHasAdded) {
    EXPECT_EQ(change("[Service]\n# mine \\\n ExecStart = /old \\\n  more\nExecStartPre=/first\nUser=norda", {"New", "/new"}),
              "[Service]\nType=notify\nExecStart=\"/new\"\nWorkingDirectory=/\n# mine \\\nExecStartPre=/first\nUser=norda\n"
              "\n[Unit]\nDescription=New\n");
}

TEST(UnitFile, MovesOnlyAWorkingDirectoryThatWasTheProgramsOwn) {
    EXPECT_EQ(change(make({"", "\"/old 5%/quillon\" /X1"}).value(), {"", "/new/quillon"}), make({"", "/new/quillon"}));
    EXPECT_EQ(change("[Unit]\n[Service]\nExecStart=/old/quillon /X1\nWorkingDirectory=/var/lib/norda\n", {"", "/new/quillon"}),
              "[Unit]\nDescription=\n[Service]\nType=notify\nExecStart=\"/new/quillon\"\nWorkingDirectory=/var/lib/norda\n");
}
