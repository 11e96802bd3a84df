// The network interfaces on which broadcasts are sent and heard: the computer's two addresses, and the loopback.
//
// An interface may go and come back while the process runs. One that cannot be chosen gets error lines and is left out; it is
// tried again after two seconds. Any thread may use all of this.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "process/locks/locks.h"
#include "streams/sockets/socket.h"

namespace broadcast {

inline constexpr std::int32_t udp_port = 3119;
inline constexpr char local_group[] = "224.0.0.55";
inline constexpr char routable_group[] = "224.0.2.55";

class Interfaces {
public:
    // The first socket hears, the second sends; both must outlive this. An address that is empty, the loopback's or the one
    // before it is no interface of its own.
    Interfaces(const commsocket::TSOCKET& multicast, const commsocket::TSOCKET& client, const std::string& address1,
               const std::string& address2);

    // At the start: joins both groups everywhere.
    void join();
    // Joins them again where they were lost.
    void refresh();

    // Hears of each datagram, under the lock; without a result for an interface that was left out.
    using Trace = std::function<void(const std::string& interface, std::optional<bool> success)>;
    // To both groups, everywhere.
    void send(std::span<const std::uint8_t> datagram, const Trace& trace);

private:
    struct Slot {
        std::string Address;
        bool Ready = true;   // it could be chosen for sending
        bool Joined = false; // the groups are heard on it
        std::chrono::steady_clock::time_point Last_Try{};
        std::uint32_t number = 0; // of the interface on which it has joined; 0: not known
    };

    bool Refresh_Interface(Slot& slot);
    bool add(const char* group, const Slot& slot) const;
    bool drop(const char* group, const Slot& slot) const;
    bool join_again(const Slot& slot) const;
    void leave(Slot& slot) const;
    void follow_replacement(Slot& slot);

    const commsocket::TSOCKET& MulticastSocket_;
    const commsocket::TSOCKET& ClientSocket_;

    // Guards the slots, and the sending socket's choice of an interface.
    synchro::TCRITICALSECTION lock_{synchro::LockPlace::broadcast_interfaces};
    std::vector<Slot> slots_; // the loopback is the last
};

} // namespace broadcast
