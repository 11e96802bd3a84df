// The way into the system: makes the process a client of a kernel.
//
//     if (client::Connect("QLN", false, true) == ipc::TCONNECTRESULT::CROK) ...
//
// The start arguments say which kernel. It is connected to when this returns, and its answer is still to come: it arrives like
// every other message (see receive.h). A name that is too long for the connect request is a LENGTH_ERROR.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "client/connection/kernel_stream.h"
#include "client/redundancy/redundancy.h"
#include "streams/sockets/transport_choice.h"

namespace client {

// As what a process connects.
struct ClientIdentity {
    std::string_view process_code; // exactly three characters, else a LENGTH_ERROR
    bool unique_name = false;      // the name was made up for this process
    std::int32_t watchdog_period = 0;
    std::int32_t header_word_2 = 0;
    std::uint8_t slot = 0;
    std::string_view name{}; // empty: as the start arguments say
    std::string_view second_text{};
    std::string_view computer_name{}; // empty: this one's own
};

// With `unique_name`, a process without a name takes that of its computer.
TCONNECTRESULT Connect(std::string_view process_code, bool unique_name, bool register_locally);

// To the kernel of the redundancy group that accepts or is hot, as the start arguments say.
TCONNECTRESULT Connect_Group_Member(const ClientIdentity& identity);

// To one kernel, on one or both networks. Tries again every second until the start argument's time-out is over; a connection
// that the slot still has ends first.
TCONNECTRESULT Connect_Kernel(const ClientIdentity& identity, const ServerAddresses& server,
                              const ipc::TTRANSPORTFLAGS& transport);
inline TCONNECTRESULT Connect_Single_Server(const ClientIdentity& identity, const std::string& server,
                                            const ipc::TTRANSPORTFLAGS& transport) {
    return Connect_Kernel(identity, {server, ""}, transport);
}

} // namespace client
