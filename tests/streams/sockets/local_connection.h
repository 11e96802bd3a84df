// A TCP connection with both ends in the test's process.
#pragma once

#include <gtest/gtest.h>

#include "streams/sockets/tcp_sockets.h"

struct LocalConnection {
    commsocket::TSOCKET listener;
    commsocket::TSOCKET connecting;
    commsocket::TSOCKET accepted;

    explicit LocalConnection(std::uint32_t ObjId = 0) {
        listener.ObjId = connecting.ObjId = ObjId;
        const auto port = dico_commsock::CreateListenSocket(listener, 0);
        EXPECT_TRUE(port && dico_commsock::OpenAndConnectSocket("127.0.0.1", connecting, *port));
        EXPECT_TRUE(commsocket::WaitForClient(listener, accepted));
    }
};
