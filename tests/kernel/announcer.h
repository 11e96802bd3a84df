// What a kernel of a redundancy group says by multicast, on the loopback. Only under tests/own_network.
//
//     Kernel kernel({}, "127.0.0.2", port);
//     Announcer voice("B", "PLANT", "127.0.0.2", TRDSTATE::RS_SBS);   // answers every request from now on
//     voice.become_hot();
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <span>
#include <string_view>
#include <thread>
#include <vector>

#include "messages/m-bcast/broadcasts.h"
#include "streams/sockets/socket.h"

namespace stand_in {

// Whether the process runs under tests/own_network.
bool has_own_network();

m::bcast::CBCINFO_1_1_REDUNDKRNL announcement(std::string_view name, std::string_view group, std::string_view address,
                                              mess32::TRDSTATE state);

class Announcer {
public:
    // A std::logic_error in any other network.
    Announcer(std::string_view name, std::string_view group, std::string_view address, mess32::TRDSTATE state);
    ~Announcer();

    // For the answers from now on.
    void set_state(mess32::TRDSTATE state);
    // The same, and tells everybody.
    void become_hot();

    // To one of the two groups.
    void send(std::span<const std::uint8_t> datagram) const;
    // Sends a request, and waits for the answer of a process that is no kernel. A std::runtime_error when none comes.
    std::vector<std::uint8_t> ask() const;

    // The datagrams with a request that it has heard. A process sends one to each group.
    int requests() const { return requests_; }

private:
    void answer_requests();

    commsocket::TSOCKET hearing_;
    commsocket::TSOCKET sending_;
    std::atomic<int> requests_ = 0;
    std::mutex lock_; // guards what follows
    m::bcast::CBCINFO_1_1_REDUNDKRNL info_;
    std::jthread answering_;
};

} // namespace stand_in
