// A stand-in for the multicast side of a kernel in a redundancy group: answers the requests for information that processes send
// by multicast, and announces changes of its state. Works on the loopback interface, and only in a program that was started
// with tests/own_network.
//
//     Kernel kernel({}, "127.0.0.2", port);
//     Announcer voice("B", "PLANT", "127.0.0.2", TRDSTATE::RS_SBS);   // answers every request from here on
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

// Whether this process was started with tests/own_network.
bool has_own_network();

m::bcast::CBCINFO_1_1_REDUNDKRNL announcement(std::string_view name, std::string_view group, std::string_view address,
                                              mess32::TRDSTATE state);

class Announcer {
public:
    // Throws std::logic_error when the process was not started with tests/own_network.
    Announcer(std::string_view name, std::string_view group, std::string_view address, mess32::TRDSTATE state);
    ~Announcer();

    // Sets the state that all later answers name.
    void set_state(mess32::TRDSTATE state);
    // Sets the state "hot" for all later answers, and announces it by multicast.
    void become_hot();

    // Sends a datagram to one of the two multicast groups.
    void send(std::span<const std::uint8_t> datagram) const;
    // Sends a request for information, and returns the first answer from a process that is not a kernel. Throws
    // std::runtime_error when no such answer comes.
    std::vector<std::uint8_t> ask() const;

    // The number of requests received so far. A process sends each request twice, once to each group.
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
