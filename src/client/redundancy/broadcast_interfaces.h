// The network interfaces on which broadcasts are sent and received: those of the computer's two addresses, and the loopback
// interface.
//
// An interface can disappear and come back while the process runs. If an interface cannot be selected for sending, error lines
// are written and the interface is skipped. After two seconds, it is tried again. Any thread may use this class.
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
    // `multicast` receives and `client` sends; both must outlive this object. An address is ignored if it is empty, the
    // loopback address, or the same as the first address.
    Interfaces(const commsocket::TSOCKET& multicast, const commsocket::TSOCKET& client, const std::string& address1,
               const std::string& address2);

    // Joins both multicast groups on all interfaces. Called at the start.
    void join();
    // Joins the groups again on the interfaces where the membership was lost.
    void refresh();

    // Called for each datagram, under the lock. `success` is empty if the interface was skipped.
    using Trace = std::function<void(const std::string& interface, std::optional<bool> success)>;
    // Sends the datagram to both groups, on all interfaces.
    void send(std::span<const std::uint8_t> datagram, const Trace& trace);

private:
    struct Slot {
        std::string Address;
        bool Ready = true;   // it could be selected for sending
        bool Joined = false; // the socket is a member of the groups on it
        std::chrono::steady_clock::time_point Last_Try{};
        std::uint32_t number = 0; // of the interface on which the groups were joined; 0: not known
    };

    bool Refresh_Interface(Slot& slot);
    bool add(const char* group, const Slot& slot) const;
    bool drop(const char* group, const Slot& slot) const;
    bool join_again(const Slot& slot) const;
    void leave(Slot& slot) const;
    void follow_replacement(Slot& slot);

    const commsocket::TSOCKET& MulticastSocket_;
    const commsocket::TSOCKET& ClientSocket_;

    // Guards the slots, and the interface that is selected for the sending socket.
    synchro::TCRITICALSECTION lock_{synchro::LockPlace::broadcast_interfaces};
    std::vector<Slot> slots_; // the loopback is the last
};

} // namespace broadcast
