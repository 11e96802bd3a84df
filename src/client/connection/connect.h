// Connects the process to a kernel, as one of the kernel's clients.
//
//     if (client::Connect("QLN", false, true) == ipc::TCONNECTRESULT::CROK) ...
//
// The start arguments name the kernel. After CROK, the process is connected, but the kernel has not answered the connect
// request yet. The answer arrives like every other message (see receive.h). If a name is too long for the connect request, a
// LENGTH_ERROR is thrown.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "client/connection/kernel_stream.h"
#include "client/redundancy/redundancy.h"
#include "streams/sockets/transport_choice.h"

namespace client {

// What a process tells the kernel about itself when it connects.
struct ClientIdentity {
    std::string_view process_code; // exactly three characters, else a LENGTH_ERROR
    bool unique_name = false;      // the name was generated for this process
    std::int32_t watchdog_period = 0;
    std::int32_t header_word_2 = 0;
    std::uint8_t slot = 0;
    std::string_view name{}; // empty: the name from the start arguments
    std::string_view second_text{};
    std::string_view computer_name{}; // empty: the name of this computer
};

// With `unique_name`, a process without a name gets one that is made from the name of its computer.
TCONNECTRESULT Connect(std::string_view process_code, bool unique_name, bool register_locally);

// Connects to a kernel of the redundancy group. Depending on the start arguments, this is the hot kernel, or the first one in
// the settings' list that accepts the connection.
TCONNECTRESULT Connect_Group_Member(const ClientIdentity& identity);

// Connects to one kernel, over one or both networks. If the slot still has a connection, that one is ended first. A failed
// attempt is repeated every second until the timeout from the start arguments has passed.
TCONNECTRESULT Connect_Kernel(const ClientIdentity& identity, const ServerAddresses& server,
                              const ipc::TTRANSPORTFLAGS& transport);
inline TCONNECTRESULT Connect_Single_Server(const ClientIdentity& identity, const std::string& server,
                                            const ipc::TTRANSPORTFLAGS& transport) {
    return Connect_Kernel(identity, {server, ""}, transport);
}

} // namespace client
