// What every TCP transport does with its sockets: listening, connecting, and moving whole buffers.
//
// False is a failure that the socket layer has reported; one of opening leaves no open socket behind.
#pragma once

#include <atomic>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "streams/sockets/socket.h"

namespace dico_commsock {

// Listens on all addresses of this computer and gives the port: the one that the system has chosen for port 0. The port can be
// listened on again while connections of an earlier listener still live.
std::optional<std::int32_t> CreateListenSocket(commsocket::TSOCKET& socket, std::int32_t port);

bool OpenAndConnectSocket(std::string_view host, commsocket::TSOCKET& socket, std::int32_t port);
// Its second half, for an open socket that another thread may shut down to end the wait. The socket stays open.
bool ConnectSocket(std::string_view host, commsocket::TSOCKET& socket, std::int32_t port);

// Without a delay each write leaves at once; all connections between processes are switched so.
bool Set_No_Delay(const commsocket::TSOCKET& socket, bool enabled);

// All bytes or a failure, however long the peer takes.
bool Send_All(const commsocket::TSOCKET& socket, std::span<const std::uint8_t> bytes,
              const commsocket::Error_Sink& sink = nullptr);
bool Receive_Exact(const commsocket::TSOCKET& socket, std::span<std::uint8_t> buffer);

// The same, until another thread sets the flag: then they fail within a second, even if data are waiting.
bool Receive_Exact_Abortable(const commsocket::TSOCKET& socket, const std::atomic<bool>& stop, std::span<std::uint8_t> buffer);
// What one receive gives; 0 for a failure.
std::size_t Receive_Some_Abortable(const commsocket::TSOCKET& socket, const std::atomic<bool>& stop,
                                   std::span<std::uint8_t> buffer);

} // namespace dico_commsock
