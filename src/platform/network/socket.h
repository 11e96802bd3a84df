// IPv4 sockets.
//
// All copies of a `Socket` use the same connection. `close` ends it for all copies: threads that wait in a call return, and
// every later call returns `not_a_socket`. The descriptor is closed only after the last running call has returned. Therefore,
// no call can use the descriptor after the system has given its number to another file or connection. The socket is also closed
// when its last copy is destroyed.
//
// The calls return 0 or an error code of `socket_error.h`. Signals do not interrupt them.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>

#include "platform/network/host_address.h"

namespace platform {

enum class SocketKind : std::uint8_t { DATAGRAM, STREAM };
enum class ShutdownMode : std::uint8_t { SH_IN, SH_OUT, SH_BOTH };
enum class WaitFor : std::uint8_t { CHECKREAD, CHECKWRITE, CHECKEXCEPTION };

struct Transferred {
    std::size_t count = 0;
    int error = 0;
};

struct SocketWait;

class Socket {
public:
    // The number that reports show when there is no socket.
    static constexpr std::uint32_t no_number = 0xFFFFFFFF;

    Socket() = default; // no socket

    // Opens a new socket in place of the old one. After an error, this object has no socket.
    int open(SocketKind kind);
    int close() const;

    int connect(const EndPoint& peer) const;
    int bind(const EndPoint& own) const;
    int listen(int backlog) const;
    // Waits for a connection.
    int accept(Socket& client, EndPoint& peer) const;
    int shutdown(ShutdownMode mode) const;

    // A result of 0 bytes without an error means that the peer will send no more data.
    Transferred receive(std::span<std::uint8_t> buffer) const;
    Transferred receive_from(std::span<std::uint8_t> buffer, EndPoint& sender) const;
    // May send only a part of the bytes.
    Transferred send(std::span<const std::uint8_t> bytes) const;
    // Never waits. Returns `would_block` when the socket cannot take any byte now.
    Transferred send_at_once(std::span<const std::uint8_t> bytes) const;
    int send_to(std::span<const std::uint8_t> datagram, const EndPoint& receiver) const;

    int own_end(EndPoint& end) const;
    int peer_end(EndPoint& end) const;

    // Options and requests in the operating system's own format. `socket_options.h` offers them by name.
    int set_option(int level, int option, std::span<const std::byte> value) const;
    int get_option(int level, int option, std::span<std::byte> value) const;
    int control(unsigned long request, int& argument) const;

    // The descriptor's number. It does not change when the connection ends.
    std::uint32_t number() const;

private:
    class State;
    class Use;
    template <class Call>
    Transferred run(Call call) const;

    std::shared_ptr<State> state_;

    friend Transferred wait_for(std::span<SocketWait> waits, std::chrono::milliseconds limit);
};

struct SocketWait {
    const Socket& socket;
    WaitFor what;
    bool ready = false;
};

// Waits until at least one of the sockets is ready, closed or has an error. Returns the number of these sockets, or 0 when the
// time is over.
Transferred wait_for(std::span<SocketWait> waits, std::chrono::milliseconds limit);

} // namespace platform
