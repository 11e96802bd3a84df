// Controlling services on another computer. The tests check the arguments with which `systemctl` is called.
#include <gtest/gtest.h>

#include "console/service/service_control.h"
#include "platform/process_figures.h"
#include "tests/support/stand_in_program.h"
#include "tests/support/written_lines.h"

using namespace mainservice;
using Lines = std::vector<std::string>;

TEST(OtherComputers, HaveTheirServicesOpenedStartedAndStopped) {
    const WrittenLines written;
    const StandInProgram systemctl("systemctl", R"(
for word; do
  [ "$word" != start ] || echo active >"$own/state"
  [ "$word" != stop ] || echo inactive >"$own/state"
done
state=inactive
[ ! -e "$own/state" ] || read -r state <"$own/state"
echo "LoadState=loaded"
echo "ActiveState=$state"
)");
    const std::string shown = "<show><-p><LoadState,ActiveState,SubState,Job,Description><--><norda.service>\n";
    const std::string there = "<--no-ask-password><--system><--host=pc2>";

    const ServiceHandle service = Open_Service("pc2", "norda");
    EXPECT_EQ(systemctl.calls(), there + shown);
    EXPECT_TRUE(Start_Service_And_Wait(service));
    EXPECT_EQ(systemctl.calls(), there + shown + there + "<start><--no-block><--><norda.service>\n" + there + shown);
    Stop_Service("pc2", "norda");
    EXPECT_EQ(systemctl.calls(),
              there + shown + there + shown + there + "<stop><--no-block><--><norda.service>\n" + there + shown);
    EXPECT_TRUE(Open_Service(platform::host_name(), "norda"));
    EXPECT_EQ(systemctl.calls(), "<--no-ask-password><--system>" + shown);
    EXPECT_EQ(written.take(), Lines{});

    Delete_Service("pc2", "norda");
    EXPECT_EQ(systemctl.calls(), there + shown);
    for (const char* computer : {"-oProxyCommand=x", "a b", "pc2\n"}) EXPECT_FALSE(Open_Service(computer, "norda"));
    EXPECT_FALSE(systemctl.was_called());
    EXPECT_EQ(
        written.take(),
        (Lines{"E DeleteService(norda) Error: 38 Function not implemented", "E OpenService(norda) Error: 22 Invalid argument",
               "E OpenService(norda) Error: 22 Invalid argument", "E OpenService(norda) Error: 22 Invalid argument"}));
}

TEST(OtherComputers, GetNoNewServices) {
    const WrittenLines written;
    const StandInProgram systemctl("systemctl", "echo LoadState=not-found");
    EXPECT_FALSE(Install_Service({"norda", "Norda", "/bin/true"}, "pc2"));
    EXPECT_EQ(written.take(), Lines{"E CreateService(norda) Error: 38 Function not implemented"});
}
