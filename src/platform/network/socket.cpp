#include "platform/network/socket.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <limits>
#include <utility>
#include <vector>

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include "platform/descriptor.h"
#include "platform/network/socket_error.h"

namespace platform {

// The open descriptor, and the number of calls that are using it.
class Socket::State {
public:
    explicit State(Descriptor descriptor) : number(descriptor.number()), descriptor_(std::move(descriptor)) {}

    bool enter() {
        std::uint32_t word = word_.load();
        do {
            if (word & closed) return false;
        } while (!word_.compare_exchange_weak(word, word + one_call));
        return true;
    }

    void leave() {
        if (word_.fetch_sub(one_call) == (closed | one_call)) descriptor_.close();
    }

    bool close() {
        if (!enter()) return false;
        const std::uint32_t before = word_.fetch_or(closed);
        // Shutting down the connection wakes the other threads that wait in a call. The descriptor is still open here, because
        // this call counts as a user, too.
        if (!(before & closed) && before > one_call) ::shutdown(number, SHUT_RDWR);
        leave();
        return !(before & closed);
    }

    const int number;

private:
    static constexpr std::uint32_t closed = 1;
    static constexpr std::uint32_t one_call = 2;

    std::atomic<std::uint32_t> word_ = 0;
    Descriptor descriptor_;
};

// Registers a call as a user of the socket for as long as this object lives.
class Socket::Use {
public:
    explicit Use(const Socket& socket) : state_(socket.state_ && socket.state_->enter() ? socket.state_.get() : nullptr) {}
    Use(Use&& other) noexcept : state_(std::exchange(other.state_, nullptr)) {}
    Use& operator=(Use&&) = delete;
    ~Use() {
        if (state_) state_->leave();
    }

    int number() const { return state_ ? state_->number : -1; }

private:
    State* state_;
};

namespace {

template <class Call>
Transferred result_of(Call call) {
    ssize_t result = 0;
    do {
        result = call();
    } while (result < 0 && errno == EINTR);
    if (result < 0) return {0, socket_error::of_system(errno)};
    return {static_cast<std::size_t>(result), 0};
}

const sockaddr* system_form(const EndPoint& end) { return reinterpret_cast<const sockaddr*>(end.bytes().data()); }
sockaddr* system_form(EndPoint& end) { return reinterpret_cast<sockaddr*>(end.bytes().data()); }
constexpr socklen_t end_size = sizeof(EndPoint::Bytes);

short events_of(WaitFor what) {
    switch (what) {
    case WaitFor::CHECKREAD: return POLLIN;
    case WaitFor::CHECKWRITE: return POLLOUT;
    case WaitFor::CHECKEXCEPTION: break;
    }
    return POLLPRI;
}

} // namespace

template <class Call>
Transferred Socket::run(Call call) const {
    const Use use(*this);
    if (use.number() < 0) return {0, socket_error::not_a_socket};
    return result_of([&] { return static_cast<ssize_t>(call(use.number())); });
}

int Socket::open(SocketKind kind) {
    state_.reset();
    Descriptor descriptor(::socket(AF_INET, (kind == SocketKind::STREAM ? SOCK_STREAM : SOCK_DGRAM) | SOCK_CLOEXEC, 0));
    if (!descriptor) return socket_error::of_system(errno);
    state_ = std::make_shared<State>(std::move(descriptor));
    return 0;
}

int Socket::close() const { return state_ && state_->close() ? 0 : socket_error::not_a_socket; }

int Socket::connect(const EndPoint& peer) const {
    // When the peer drops the packets, the system would by default try for more than two minutes. For datagram sockets, the
    // option fails, which does not matter.
    constexpr int repetitions = 3;
    set_option(IPPROTO_TCP, TCP_SYNCNT, std::as_bytes(std::span(&repetitions, 1)));
    return run([&](int number) { return ::connect(number, system_form(peer), end_size); }).error;
}

int Socket::bind(const EndPoint& own) const {
    return run([&](int number) { return ::bind(number, system_form(own), end_size); }).error;
}

int Socket::listen(int backlog) const {
    return run([&](int number) { return ::listen(number, backlog); }).error;
}

int Socket::accept(Socket& client, EndPoint& peer) const {
    client.state_.reset();
    const Transferred accepted = run([&](int number) {
        socklen_t size = end_size;
        return ::accept4(number, system_form(peer), &size, SOCK_CLOEXEC);
    });
    if (accepted.error) return accepted.error;
    client.state_ = std::make_shared<State>(Descriptor(static_cast<int>(accepted.count)));
    return 0;
}

int Socket::shutdown(ShutdownMode mode) const {
    const int how = mode == ShutdownMode::SH_IN ? SHUT_RD : mode == ShutdownMode::SH_OUT ? SHUT_WR : SHUT_RDWR;
    return run([&](int number) { return ::shutdown(number, how); }).error;
}

Transferred Socket::receive(std::span<std::uint8_t> buffer) const {
    return run([&](int number) { return ::recv(number, buffer.data(), buffer.size(), 0); });
}

Transferred Socket::receive_from(std::span<std::uint8_t> buffer, EndPoint& sender) const {
    socklen_t size = 0;
    const Transferred received = run([&](int number) {
        size = end_size;
        return ::recvfrom(number, buffer.data(), buffer.size(), 0, system_form(sender), &size);
    });
    // If there is no sender, this is not an empty datagram: the socket has been shut down.
    if (!received.error && size == 0) return {0, socket_error::interrupted};
    return received;
}

Transferred Socket::send(std::span<const std::uint8_t> bytes) const {
    return run([&](int number) { return ::send(number, bytes.data(), bytes.size(), MSG_NOSIGNAL); });
}

Transferred Socket::send_at_once(std::span<const std::uint8_t> bytes) const {
    return run([&](int number) { return ::send(number, bytes.data(), bytes.size(), MSG_NOSIGNAL | MSG_DONTWAIT); });
}

int Socket::send_to(std::span<const std::uint8_t> datagram, const EndPoint& receiver) const {
    return run([&](int number) {
               return ::sendto(number, datagram.data(), datagram.size(), MSG_NOSIGNAL, system_form(receiver), end_size);
           })
        .error;
}

int Socket::own_end(EndPoint& end) const {
    socklen_t size = end_size;
    return run([&](int number) { return ::getsockname(number, system_form(end), &size); }).error;
}

int Socket::peer_end(EndPoint& end) const {
    socklen_t size = end_size;
    return run([&](int number) { return ::getpeername(number, system_form(end), &size); }).error;
}

int Socket::set_option(int level, int option, std::span<const std::byte> value) const {
    const auto size = static_cast<socklen_t>(value.size());
    return run([&](int number) { return ::setsockopt(number, level, option, value.data(), size); }).error;
}

int Socket::get_option(int level, int option, std::span<std::byte> value) const {
    auto size = static_cast<socklen_t>(value.size());
    return run([&](int number) { return ::getsockopt(number, level, option, value.data(), &size); }).error;
}

int Socket::control(unsigned long request, int& argument) const {
    return run([&](int number) { return ::ioctl(number, request, &argument); }).error;
}

std::uint32_t Socket::number() const { return state_ ? static_cast<std::uint32_t>(state_->number) : no_number; }

Transferred wait_for(std::span<SocketWait> waits, std::chrono::milliseconds limit) {
    using std::chrono::steady_clock;
    std::vector<Socket::Use> uses;
    std::vector<pollfd> entries;
    uses.reserve(waits.size());
    entries.reserve(waits.size());
    for (const SocketWait& wait : waits) {
        entries.push_back({uses.emplace_back(wait.socket).number(), events_of(wait.what), 0});
        if (entries.back().fd < 0) return {0, socket_error::not_a_socket};
    }
    const auto deadline = steady_clock::now() + limit;
    const Transferred result = result_of([&] {
        const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - steady_clock::now()).count();
        const auto timeout = static_cast<int>(std::clamp<std::int64_t>(left, 0, std::numeric_limits<int>::max()));
        return static_cast<ssize_t>(::poll(entries.data(), entries.size(), timeout));
    });
    for (std::size_t i = 0; i < waits.size(); ++i) waits[i].ready = entries[i].revents != 0;
    return result;
}

} // namespace platform
