// What every TCP transport does with its sockets: listen, connect, and send or receive whole buffers.
//
// A function that returns false or nothing has failed, and the socket layer has reported the reason. If it was to open a
// socket, none stays open.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "streams/sockets/socket.h"

namespace dico_commsock {

// Listens on all addresses of this computer and returns the port. For port 0, the system chooses one. A process can listen on
// the port again while connections of an earlier listener are still open.
std::optional<std::int32_t> CreateListenSocket(commsocket::TSOCKET& socket, std::int32_t port);

bool OpenAndConnectSocket(std::string_view host, commsocket::TSOCKET& socket, std::int32_t port);
// Connects a socket that is already open, so that another thread can shut it down to end the wait. The socket stays open after
// a failure.
bool ConnectSocket(std::string_view host, commsocket::TSOCKET& socket, std::int32_t port);

// If enabled, every write is sent at once. All connections between processes use this.
bool Set_No_Delay(const commsocket::TSOCKET& socket, bool enabled);

// If the peer's computer vanishes, the connection ends after about two hours, even if this side sends nothing meanwhile.
// Without this, it would never end, and neither would the thread that reads from it.
void notice_lost_peer(const commsocket::TSOCKET& socket);

// The socket takes over only about this many bytes more than the network can carry at present. Without this, it would take
// several megabytes. On a slow network, each later message would wait behind them, and nobody would know when a message is
// sent.
void keep_unsent_bytes_few(const commsocket::TSOCKET& socket, std::size_t bytes);

// These functions transfer all bytes or fail. They wait as long as the peer needs.
bool Send_All(const commsocket::TSOCKET& socket, std::span<const std::uint8_t> bytes,
              const commsocket::Error_Sink& sink = nullptr);
bool Receive_Exact(const commsocket::TSOCKET& socket, std::span<std::uint8_t> buffer);

// Like `Receive_Exact`, but another thread can end the wait: within a second after it sets `stop`, the function fails, even if
// data is waiting.
bool Receive_Exact_Abortable(const commsocket::TSOCKET& socket, const std::atomic<bool>& stop, std::span<std::uint8_t> buffer);
// Waits in the same way, but receives only once. Returns the number of bytes, or 0 for a failure or the end of the connection.
std::size_t Receive_Some_Abortable(const commsocket::TSOCKET& socket, const std::atomic<bool>& stop,
                                   std::span<std::uint8_t> buffer);

} // namespace dico_commsock
