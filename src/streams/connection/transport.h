// Connects this process to a kernel, up to the point where messages can be exchanged.
//
//     client -> kernel   service:16 bytes        over TCP/IP, before anything is scrambled
//     both               the stream's header     see stream_header.h
//     client -> kernel   protocol version:u32
//     kernel -> client   protocol version:u32    both must be equal
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <string>

#include "base/enumeration.h"
#include "streams/core/stream_chain.h"
#include "streams/sockets/transport_choice.h"
#include "streams/tls/tls_settings.h"

namespace ipc {

ENUMERATION(TCONNECTRESULT, std::uint8_t, CROK, CRCONNECTERROR, CRINCOMPATIBLEVERSION)

struct KernelAddress {
    TTRANSPORT_KIND transport = TTRANSPORT_KIND::IPC_TCPIP;
    std::string host1; // empty: this computer
    std::string host2; // on the second network
    std::int32_t port = 0;
    std::int32_t port2 = 0; // on the second network; 0: the same as `port`
};

// Opens only the transport. Returns null when the kernel cannot be reached. Not every transport reports this.
std::unique_ptr<t3streamchain::Stream_Chain> open_transport(const KernelAddress& address);

struct KernelConnection {
    TCONNECTRESULT result = TCONNECTRESULT::CRCONNECTERROR;
    std::unique_ptr<t3streamchain::Stream_Chain> chain; // only for CROK
};
// Waits until the kernel has answered or disconnected, but no longer than `limit` after the transport is open.
KernelConnection connect_to_kernel(const KernelAddress& address, bool compression, const tls_params::TTLSPARAMS& tls,
                                   const std::string& own_description, std::chrono::seconds limit = std::chrono::minutes(2));

} // namespace ipc
