#include "streams/sockets/transport_choice.h"

#include <gtest/gtest.h>

#include "foundation/text/task_name.h"
#include "process/arguments/arguments.h"
#include "process/diagnostics/debug_categories.h"
#include "streams/sockets/socket.h"
#include "tests/support/test_settings.h"
#include "tests/support/written_lines.h"

using enum ipc::TTRANSPORT_KIND;

TEST(Ipc, TransportFlags) {
    struct Case {
        bool tcp, packed;
        const char *server, *second;
        ipc::TTRANSPORT_KIND kind;
    };
    for (const Case& c : {
             Case{false, false, "", "", IPC_SHAREDMEMORY2},
             Case{true, false, "", "", IPC_TCPIP},
             Case{false, true, "", "", IPC_TCPIP},
             Case{false, false, "a", "", IPC_TCPIP},
             Case{false, true, "a", "b", IPC_DUALTCPIP},
         }) {
        arguments::Use_TCP = c.tcp;
        arguments::Use_TCP_Packed = c.packed;
        arguments::Server_Name = c.server;
        arguments::Second_Server_Name = c.second;
        const auto flags = ipc::Transport_Flags();
        EXPECT_EQ(enumeration::image(flags.kind), enumeration::image(c.kind)) << c.server << " " << c.second;
        EXPECT_EQ(flags.packed, c.packed);
    }
}

TEST(Ipc, PreferredNetwork) {
    const std::string head(TestSettings::installation);
    struct Case {
        std::string settings;
        std::int32_t expected;
    };
    for (const Case& c : {
             Case{"", 2}, Case{"PreferredNetNr=1\n", 0}, Case{"PreferredNetNr=2\n", 1},
             Case{"PreferredNetNr=1\nIPMask=\"255.255.255.0\"\nPreferredNetAddr=\"10.1.2.3\"\n", 1},
             Case{"PreferredNetNr=2\nIPMask=\"255.255.255.0\"\nPreferredNetAddr=\"10.9.0.3\"\n", 0},
             Case{"PreferredNetNr=1\nIPMask=\"255.0.0.0\"\nPreferredNetAddr=\"10.1.2.3\"\n", 0}, // both are in this network
             Case{"PreferredNetNr=1\nPreferredNetAddr=\"10.1.2.3\"\n", 0},                       // no mask: both match
         }) {
        SCOPED_TRACE(c.settings);
        const TestSettings settings(head + c.settings);
        EXPECT_EQ(ipc::Load_Socket_Settings("10.9.0.1", "10.1.2.40"), c.expected);
    }

    const TestSettings settings(head);
    ipc::Load_Socket_Settings("", "");
    EXPECT_EQ(settings.text(), head + "PreferredNetNr=0\nPreferredNetAddr=\"\"\n") << "what people may want to set";
}

TEST(Ipc, ReportsSocketFailures) {
    const WrittenLines lines;
    ipc::Unit_Start();
    commsocket::Report_Error("call - ", 10061, 1);
    EXPECT_EQ(WrittenLines::take(),
              std::vector<std::string>{"I SOCKET - call - WSA_ECONNREFUSED [ 10061] Task: " + taskname::Get()});
    debuginfo::Set_By_Pattern("DBG.SOCKET", false, true);
    commsocket::Report_Error("call - ", 10061, 1);
    EXPECT_EQ(WrittenLines::take(), std::vector<std::string>{});
    commsocket::Error_Hook = nullptr;
}
