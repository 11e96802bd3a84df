// IPv4 sockets.
//
// Copies of a socket share one connection, which `close` ends for all of them: threads that wait in a call on it return, and
// every later call gives `not_a_socket`. The operating system gets the socket's number back when the last running call has left
// it, so no call here can ever meet the file or connection that has the number next. A socket without a holder is closed.
//
// Calls give 0 or a number of `socket_error.h`. Signals do not interrupt them.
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
    // What reports show for a socket that does not exist.
    static constexpr std::uint32_t no_number = 0xFFFFFFFF;

    Socket() = default; // none

    // Replaces the socket, by none when it fails.
    int open(SocketKind kind);
    int close() const;

    int connect(const EndPoint& peer) const;
    int bind(const EndPoint& own) const;
    int listen(int backlog) const;
    // Waits for a connection.
    int accept(Socket& client, EndPoint& peer) const;
    int shutdown(ShutdownMode mode) const;

    // 0 bytes without an error: the peer sends no more.
    Transferred receive(std::span<std::uint8_t> buffer) const;
    Transferred receive_from(std::span<std::uint8_t> buffer, EndPoint& sender) const;
    // May take a part of the bytes.
    Transferred send(std::span<const std::uint8_t> bytes) const;
    // Never waits: `would_block` when there is no room for any of them.
    Transferred send_at_once(std::span<const std::uint8_t> bytes) const;
    int send_to(std::span<const std::uint8_t> datagram, const EndPoint& receiver) const;

    int own_end(EndPoint& end) const;
    int peer_end(EndPoint& end) const;

    // Options and requests in the operating system's own form; `socket_options.h` has them by name.
    int set_option(int level, int option, std::span<const std::byte> value) const;
    int get_option(int level, int option, std::span<std::byte> value) const;
    int control(unsigned long request, int& argument) const;

    // Stays the same after the end of the connection.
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

// Waits until one of the sockets is ready, closed or broken, and gives the number of those that are. 0: the time is over.
Transferred wait_for(std::span<SocketWait> waits, std::chrono::milliseconds limit);

} // namespace platform
