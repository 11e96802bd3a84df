#include "client/redundancy/hot_server.h"

#include <gtest/gtest.h>

#include "tests/support/written_lines.h"

using client::LocalNetwork;
using client::ServerAddresses;

TEST(HotServer, IsReachedOnTheOwnNetwork) {
    const ServerAddresses kernel{"10.1.1.5", "192.168.7.5"};
    const LocalNetwork second{"192.168.7.20", "", "255.255.255.0"};
    struct Case {
        ServerAddresses kernel;
        LocalNetwork local;
        ServerAddresses chosen;
    };
    for (const auto& [given, local, chosen] : {
             Case{kernel, second, {"192.168.7.5", ""}},
             Case{kernel, {"", "10.1.1.20", "255.255.255.0"}, {"10.1.1.5", ""}},
             Case{kernel, {"172.16.0.1", "", "255.255.255.0"}, kernel},
             Case{kernel, {"192.168.7.20", "10.1.1.20", "255.255.255.0"}, kernel},
             Case{kernel, {"", "", "255.255.255.0"}, kernel},
             Case{kernel, {"192.168.7.20", "", ""}, kernel},
             Case{{"", "10.1.1.5"}, second, {"10.1.1.5", ""}},
             Case{{"10.1.1.5", ""}, second, {"10.1.1.5", ""}},
         }) {
        EXPECT_EQ(client::Choose_Server_Addresses(given, local), chosen)
            << given.first << "," << given.second << " from " << local.address1 << "," << local.address2;
    }
}

TEST(HotServer, IsAskedForUntilTheTriesAreOver) {
    struct Group final : client::Redundancy {
        int requests = 0;
        bool ready = false;
        std::optional<ServerAddresses> Get_Hot_Addresses() const override { return ServerAddresses{"10.1.1.5", ""}; }
        bool Is_Hot_Ready() const override { return ready; }
        void Send_BCReqInfo() override { ++requests; }
    };
    static Group group;
    client::set_redundancy(group);
    const WrittenLines lines;

    EXPECT_EQ(client::FindHS(2), std::nullopt);
    EXPECT_EQ(group.requests, 1);
    EXPECT_EQ(lines.take(), std::vector<std::string>{"I FindHS waiting ...  2"});
    group.ready = true;
    EXPECT_EQ(client::FindHS(2)->first, "10.1.1.5");
    EXPECT_EQ(group.requests, 1);
}
